/*
 * Checks that a file stream notices bytes added after it has reached the end, and that folders and
 * missing paths are refused. Both ways of opening are tried: Open, which gives null on failure,
 * and the constructor, which leaves an object that must still answer calls.
 */
#include "playcore/sources/file_stream.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <fstream>

#include "platform/base/file_path.h"

namespace playcore {
namespace {

TEST(FileStream, FollowsAFileThatGrows) {
  base::FilePath path =
      base::FilePath::FromUTF8(getenv("XDG_RUNTIME_DIR")).Append(L"\u97F3\u4E50.wav");
  std::ofstream file(path.AsUTF8(), std::ios::binary);
  // Without the flush the bytes could still be in the ofstream's buffer when the stream looks at
  // the file.
  file << "first" << std::flush;
  scoped_refptr<FileStream> stream = FileStream::Open(path);
  ASSERT_TRUE(stream);
  char bytes[16] = {};
  uint32_t count = 0;
  // Takes all 5 bytes, so the stream stands at the end before the file grows.
  EXPECT_EQ(stream->Read(bytes, 5, nullptr), S_OK);
  bool eof = false;
  EXPECT_EQ(stream->IsEOF(&eof), S_OK);
  EXPECT_TRUE(eof);

  file << " second" << std::flush;
  int64_t size = 0;
  EXPECT_EQ(stream->GetSize(&size), S_OK);
  // The 5 bytes of the first write and the 7 of the second.
  EXPECT_EQ(size, 12);
  EXPECT_EQ(stream->Read(bytes, 7, &count), S_OK);
  // The array was zeroed and only 7 of its 16 bytes have been written, so the text is terminated.
  EXPECT_STREQ(bytes, " second");
  EXPECT_TRUE(zenmo::Query<ISourceStream>(stream->own_unknown()));
}

TEST(FileStream, RefusesWhatIsNoFile) {
  base::FilePath folder = base::FilePath::FromUTF8(getenv("XDG_RUNTIME_DIR"));
  EXPECT_FALSE(FileStream::Open(folder));
  EXPECT_FALSE(FileStream::Open(folder.Append(L"missing")));
  HRESULT result = S_OK;
  auto stream = zenmo::Make<FileStream>(folder, nullptr, &result);
  EXPECT_EQ(result, E_FAIL);
  // Starts at -1 to show that GetSize really writes the 0.
  int64_t size = -1;
  EXPECT_EQ(stream->GetSize(&size), S_OK);
  EXPECT_EQ(size, 0);
  char byte;
  EXPECT_EQ(stream->Read(&byte, 1, nullptr), E_FAIL);
}

}  // namespace
}  // namespace playcore

// The streams, as the player reads them.
#include <sys/stat.h>

#include <fstream>

#include "common/unknown.h"
#include "platform/base/encodings.h"
#include "tests/nettrans/file_transport/transfer_objects.h"
#include "tests/support/media.h"

namespace nettrans_testing {
namespace {

// Returns the stream even where a failure is expected, because the factory hands one out in that
// case too. Each path is also checked to be taken for an unencrypted file.
scoped_refptr<ISourceStream> Open(const std::string& path, HRESULT expected = S_OK) {
  const std::wstring wide = base::UTF8ToWide(path);
  EXPECT_FALSE(NETTRANS_EXPORT(IsEncryptionedStream)(wide.c_str(), nullptr));
  scoped_refptr<ISourceStream> stream;
  EXPECT_EQ(NETTRANS_EXPORT(CreateISourceStream)(wide.c_str(), nullptr, stream.Receive()),
            expected);
  return stream;
}

// The result, and the bytes that were counted.
using Delivery = std::pair<HRESULT, std::string>;
Delivery Read(ISourceStream& stream, uint32_t length) {
  std::string bytes(length, '?');
  // Starts at the full length over a buffer of question marks, so a stream that fails without
  // setting the count gives itself away.
  uint32_t count = length;
  const HRESULT result = stream.Read(bytes.data(), length, &count);
  return {result, bytes.substr(0, count)};
}

// Position and size, and whether it stands at the end.
using Place = std::tuple<int64_t, int64_t, bool>;
Place PlaceOf(ISourceStream& stream) {
  // The results of the calls are ignored, and the starting values are ones that no stream should
  // report, so an out left unwritten shows up in the comparison.
  int64_t position = -1, size = -1;
  bool eof = false;
  stream.GetPosition(&position);
  stream.GetSize(&size);
  stream.IsEOF(&eof);
  return {position, size, eof};
}

TEST(FileSourceStream, DeliversTheBytesBeforeTheEnd) {
  std::string bytes;
  // A period of 251 doesn't divide the usual block sizes, so a block read from the wrong place
  // differs from the right one.
  for (int i = 0; i < 1'000'000; ++i) bytes += static_cast<char>(i % 251);
  const auto stream = Open(test::WriteFile("\u97F3\u4E50.bin", bytes));
  EXPECT_EQ(zenmo::Query<ISourceStream>(stream), stream);
  // Compared inside EXPECT_TRUE, which keeps a failure from printing 300,000 bytes.
  EXPECT_TRUE(Read(*stream, 300'000) == Delivery(S_OK, bytes.substr(0, 300'000)));
  EXPECT_EQ(stream->Seek(-1), E_FAIL);
  EXPECT_EQ(PlaceOf(*stream), Place(300'000, 1'000'000, false));

  EXPECT_EQ(stream->Seek(999'990), S_OK);
  // Ten bytes are left, and 999,990 % 251 is 6, so they run from 6 to 15. A short read fails but
  // still delivers and counts what there was.
  EXPECT_EQ(Read(*stream, 100), Delivery(E_FAIL, "\x06\x07\x08\x09\x0A\x0B\x0C\x0D\x0E\x0F"));
  EXPECT_EQ(PlaceOf(*stream), Place(1'000'000, 1'000'000, true));
  // A seek past the end is accepted and the read after it finds nothing. Adding the 100 to this
  // position would overflow an int64_t.
  EXPECT_EQ(stream->Seek(INT64_MAX), S_OK);
  EXPECT_EQ(Read(*stream, 100), Delivery(E_FAIL, ""));

  EXPECT_EQ(stream->GetSize(nullptr), E_POINTER);
  EXPECT_EQ(stream->GetPosition(nullptr), E_POINTER);
  EXPECT_EQ(stream->IsEOF(nullptr), E_POINTER);
}

TEST(FileSourceStream, FollowsAFileThatGrowsAndRestsWhileAborted) {
  const std::string path = test::WriteFile("growing", "first");
  const auto stream = Open(path);
  char first[5];
  EXPECT_EQ(stream->Read(first, sizeof(first), nullptr), S_OK);
  EXPECT_EQ(PlaceOf(*stream), Place(5, 5, true));
  std::ofstream(path, std::ios::app) << "second";
  // The size is looked up afresh: 5 + 6 = 11 bytes, so a stream that stood at its end no longer
  // does.
  EXPECT_EQ(PlaceOf(*stream), Place(5, 11, false));

  stream->Abort();
  // An aborted read returns S_FALSE and leaves the position alone, as the read after ClearAbort()
  // still gets the whole of "second".
  EXPECT_EQ(Read(*stream, 6), Delivery(S_FALSE, ""));
  stream->ClearAbort();
  EXPECT_EQ(Read(*stream, 6), Delivery(S_OK, "second"));
}

TEST(FileSourceStream, HasNoBytesForWhatIsNoFile) {
  const std::string pipe = test::PathForMedia("pipe");
  // Opening a pipe that has no writer would normally block, so a stream that did so would hang the
  // test here.
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  const std::string paths[] = {test::PathForMedia("missing"), test::PathForMedia("."), pipe,
                               "/dev/zero", ""};
  for (const std::string& path : paths) {
    SCOPED_TRACE(path);
    const auto stream = Open(path, E_FAIL);
    // Creation has failed, yet there is an object, and it has to answer calls like an empty file
    // at its end.
    ASSERT_TRUE(stream);
    EXPECT_EQ(stream->Seek(1), E_FAIL);
    EXPECT_EQ(Read(*stream, 1), Delivery(E_FAIL, ""));
    EXPECT_EQ(PlaceOf(*stream), Place(0, 0, true));
  }
}

TEST(P2PDataStream, HasNoBytesAndHoldsItsObserver) {
  IUnknown* const observer = zenmo::Make<zenmo::Implements<IUnknown>>().Detach();
  const P2POpenRequest request{{1, 2, 3, 4}};
  scoped_refptr<IP2PDataStream> stream;
  ASSERT_EQ(NETTRANS_EXPORT(CreateP2PDataStream)(&request, observer, stream.Receive()), S_OK);
  // One reference remains after the test gives up its own, so the stream has taken one for itself.
  EXPECT_EQ(observer->Release(), 1u);
  EXPECT_EQ(zenmo::Query<ISourceStream>(stream), stream);

  int64_t size;
  EXPECT_EQ(stream->GetSize(&size), E_FAIL);
  EXPECT_EQ(stream->Seek(0), E_FAIL);
  EXPECT_EQ(Read(*stream, 100), Delivery(E_FAIL, ""));
  // GetSize() fails here but still writes 0, or the -1 set by PlaceOf() would remain.
  EXPECT_EQ(PlaceOf(*stream), Place(0, 0, true));
}

}  // namespace
}  // namespace nettrans_testing

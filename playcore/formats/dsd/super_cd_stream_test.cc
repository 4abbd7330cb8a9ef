/*
 * Writes small files to disk and opens them by path, as a SuperCDStream or through
 * GetCDTrackInfo(). The tests check how the kind of a source is told, that the stream returns the
 * file's bytes, that the chosen track reaches the container, and what is listed for one or several
 * tracks. Times are in units of 100 ns, so 10'000'000 is a second.
 */
#include "playcore/formats/dsd/super_cd_stream.h"

#include <gtest/gtest.h>

#include <fstream>

#include "platform/graph/base_pin.h"
#include "playcore/formats/dsd/super_cd_container.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/include/cd_track_info.h"
#include "playcore/sources/media_source.h"

namespace playcore {
namespace {

base::FilePath WriteFile(const std::wstring& name, const std::string& content) {
  base::FilePath path = base::FilePath::FromUTF8(getenv("XDG_RUNTIME_DIR")).Append(name);
  // The temporary is destroyed at the end of the statement, which closes the file before anyone
  // opens it.
  std::ofstream(path.AsUTF8(), std::ios::binary) << content;
  return path;
}

DsdSound Silence(double seconds) {
  // Only whole frames: 0.1 seconds is 7.5 frames, which becomes 7, or 65,856 bytes.
  return {2, 2822400, std::vector<uint8_t>(static_cast<size_t>(seconds * 75) * 9408, 0xAA)};
}

// Three tracks, of 1, 2 and 1 seconds.
std::string ThreeTracks() {
  // The marks stand at 0, 1 and 3 seconds of a sound of 4; a track lasts until the next mark, the
  // last one until the end.
  return MakeDsdiff({DsdiffProperties(2, 2822400), DsdiffSound(Silence(4)),
                     MakeChunk("DIIN", DsdiffMark(0, 0, 0, 0) + DsdiffMark(0, 0, 0, 1) +
                                           DsdiffMark(0, 0, 0, 3))});
}

TEST(SuperCDStream, TellsTheKindOfItsSource) {
  // DSF and DSDIFF are told by their content, whatever the name; ISO and DAT by the name in any
  // case of letters, even when the file is empty.
  const struct {
    std::wstring name;
    std::string content;
    SuperCDMediaKind kind;
  } cases[] = {
      {L"song.dsf", MakeDsf(Silence(0.1)), kDsfMedia},
      {L"named wrongly.wav", MakeDsf(Silence(0.1)), kDsfMedia},
      {L"\u97F3\u4E50.dff", ThreeTracks(), kDsdiffMedia},
      {L"image.Iso", "anything", kSacdMedia},
      {L"TRACK.DAT", "", kSacdMedia},
      {L"song.mp3", "ID3 and more than twelve bytes", kNoSuperCDMedia},
      {L"short.dsf", "DSD ", kNoSuperCDMedia},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.name);
    // Neither S_OK nor E_FAIL, so the constructor must set it in every case.
    HRESULT result = 1;
    auto stream = zenmo::Make<SuperCDStream>(WriteFile(c.name, c.content), 2, nullptr, &result);
    EXPECT_EQ(result, c.kind == kNoSuperCDMedia ? E_FAIL : S_OK);
    EXPECT_EQ(stream->GetMediaKind(), c.kind);
    EXPECT_EQ(stream->GetTrackIndex(), 2);
    if (result != S_OK) continue;
    EXPECT_TRUE(zenmo::Query<ISourceStream>(stream->own_unknown()));
    std::string content(c.content.size(), '\0');
    uint32_t read = 0;
    EXPECT_EQ(stream->Read(content.data(), content.size(), &read), S_OK);
    EXPECT_TRUE(content == c.content);
  }
  HRESULT result = S_OK;
  base::FilePath folder = WriteFile(L"x", "").DirName();
  EXPECT_EQ(zenmo::Make<SuperCDStream>(folder, 0, nullptr, &result)->GetMediaKind(), 0);
  EXPECT_EQ(result, E_FAIL);
}

TEST(SuperCDStream, ChoosesTheTrackThatIsPlayed) {
  HRESULT result = S_OK;
  const base::FilePath path = WriteFile(L"three.dff", ThreeTracks());
  auto stream = zenmo::Make<SuperCDStream>(path, 1, nullptr, &result);
  // As it reaches the splitter when a host hands it in.
  auto source = CreateMediaSourceFromStream(stream.get());
  // The container sees only the source's pin, so the track index has to come through it. Track 1
  // is the one of 2 seconds; the whole file would give 40'000'000.
  SuperCDContainer container(zenmo::Query<ISourceStream>(source->GetPin(0)).get());
  ASSERT_TRUE(container.Open());
  EXPECT_EQ(container.duration, 20'000'000);
}

struct TrackList : zenmo::Implements<ICDTrackInfoSink> {
  void OnTrack(int32_t index, int64_t duration, const wchar_t* title, const wchar_t* album,
               const wchar_t* artist) override {
    tracks.push_back({index, duration, title, album, artist});
  }
  std::vector<std::tuple<int, int64_t, std::wstring, std::wstring, std::wstring>> tracks;
};

TEST(GetCDTrackInfo, ListsTheTracksOfAFile) {
  // The length is given because the text holds zero bytes, which would end it early. The 0x10
  // counts what follows the tag's ten-byte head: ten bytes of frame head and six of content.
  const std::string tag = std::string("ID3\x03\0\0\0\0\0\x10TIT2\0\0\0\x06\0\0\0", 21) +
                          "\xD2\xF4\xC0\xD6" + '\0';  // of code page 936
  auto list = zenmo::Make<TrackList>();
  const base::FilePath song = WriteFile(L"song.dsf", MakeDsf(Silence(10), {.tag = tag}));
  EXPECT_TRUE(GetCDTrackInfo(song.value().c_str(), list.get()));
  const base::FilePath three = WriteFile(L"three.dff", ThreeTracks());
  // Adds to the same list; the indices of each file start from 0 again.
  EXPECT_TRUE(GetCDTrackInfo(three.value().c_str(), list.get()));
  EXPECT_TRUE(GetCDTrackInfo(three.value().c_str(), nullptr));
  const decltype(list->tracks) expected = {{0, 100'000'000, L"\u97F3\u4E50", L"", L""},
                                           {0, 10'000'000, L"", L"", L""},
                                           {1, 20'000'000, L"", L"", L""},
                                           {2, 10'000'000, L"", L"", L""}};
  EXPECT_EQ(list->tracks, expected);
  EXPECT_FALSE(GetCDTrackInfo(WriteFile(L"song.txt", "text").value().c_str(), list.get()));
  EXPECT_FALSE(GetCDTrackInfo(L"/missing.iso", list.get()));
  // The two failed calls must not have reported a track.
  EXPECT_EQ(list->tracks, expected);
}

}  // namespace
}  // namespace playcore

#include "playcore/sources/protocols/playlist.h"

#include <gmock/gmock.h>

namespace playcore {
namespace {

TEST(Playlist, IsKnownByItsName) {
  for (const char* url : {"http://h/a.ASX?b=1", "http://h/a.smil", "http://h/metafile"}) {
    EXPECT_TRUE(IsPlaylistUrl(url)) << url;
  }
  for (const char* url : {"http://h/a.mp3", "http://h/a.asx/b.ogg", "http://h/meta/a", "", "a."}) {
    EXPECT_FALSE(IsPlaylistUrl(url)) << url;
  }
}

TEST(Playlist, GivesItsMmsAndRtspEntriesFirstAndThenTheOthersFromTheEnd) {
  std::vector<std::string> urls = CollectPlaylistUrls(
      "<a href=\"http://h/1\"/><ref href=\"mms://h/2\"/>\r\n\r\nhttp://h/folder/\n"
      "File1=rtsp://h/3?a=b\nftp://h/4");
  std::vector<std::string> picked;
  while (!urls.empty()) picked.push_back(PickStreamUrl(&urls));
  EXPECT_THAT(picked,
              testing::ElementsAre("mms://h/2", "rtsp://h/3?a=b", "ftp://h/4", "http://h/1"));
}

}  // namespace
}  // namespace playcore

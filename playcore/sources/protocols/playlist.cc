#include "playcore/sources/protocols/playlist.h"

#include <algorithm>
#include <cctype>

#include "platform/base/strings.h"
#include "playcore/sources/protocols/stream_url.h"

namespace playcore {
namespace {

bool FollowsLast(std::string_view text, char separator, std::string_view word) {
  const size_t at = text.rfind(separator);
  return at != text.npos && base::EqualsIgnoreCase(text.substr(at + 1, word.size()), word);
}

bool IsLetter(char c) { return IsUrlCharacter(c) && std::isalpha(c); }

}  // namespace

bool IsPlaylistUrl(std::string_view url) {
  for (const char* extension : {"asx", "wvx", "wax", "ram", "rpm", "smi"}) {
    if (FollowsLast(url, '.', extension)) return true;
  }
  return FollowsLast(url, '/', "meta");
}

std::vector<std::string> CollectPlaylistUrls(std::string_view text) {
  std::vector<std::string> urls;
  size_t end = 0;
  for (size_t begin; (begin = text.find("://", end)) != text.npos;) {
    end = begin;
    while (begin > 0 && IsLetter(text[begin - 1])) --begin;
    while (end < text.size() && IsUrlCharacter(text[end])) ++end;
    if (text[end - 1] != '/') urls.emplace_back(text.substr(begin, end - begin));
  }
  return urls;
}

std::string PickStreamUrl(std::vector<std::string>* urls) {
  auto picked = std::ranges::find_if(*urls, [](const std::string& url) {
    return url.starts_with("mms") || url.starts_with("rtsp");
  });
  if (picked == urls->end()) --picked;
  std::string url = std::move(*picked);
  urls->erase(picked);
  return url;
}

}  // namespace playcore

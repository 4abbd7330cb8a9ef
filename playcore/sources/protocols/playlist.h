// Playlists that lead to a stream. Whatever their format, only their addresses are read.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace playcore {

// By the name alone, so a song called "metal.mp3" is one too.
bool IsPlaylistUrl(std::string_view url);

// In the order of the text, without those that end in "/".
std::vector<std::string> CollectPlaylistUrls(std::string_view text);

// Takes the first MMS or RTSP address out of a list that isn't empty, else the last one.
std::string PickStreamUrl(std::vector<std::string>* urls);

}  // namespace playcore

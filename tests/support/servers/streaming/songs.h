// Files that ffmpeg has made, taken apart for our MMS and RTSP servers.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace test {

struct AsfSong {
  // Fields of the file properties, from the object's beginning.
  enum Field { kFileSize = 40, kFlags = 88, kPacketSize = 96 };

  explicit AsfSong(const std::string& file);
  // Writes four bytes.
  AsfSong& Set(Field field, uint32_t value);
  // What a client should make of it.
  std::string Padded() const;

  std::string header;  // up to the first packet
  size_t packet_size;
  std::vector<std::string> packets;  // they tell their own length, and have no padding
};

struct RealSong {
  struct Packet {
    uint32_t time;
    std::string payload;
    int stream = 0;
    bool is_key = true;
  };

  RealSong() = default;
  // Of one stream, whose rule 1 matches a fast line and has the file's codec data.
  explicit RealSong(const std::string& file);

  std::string sdp;
  std::vector<Packet> packets;
};

}  // namespace test

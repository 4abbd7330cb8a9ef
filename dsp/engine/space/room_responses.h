// Impulse responses of a listening room with two speakers in front of the
// listener, made by formula.
#pragma once

#include <vector>

namespace dsp {

inline constexpr int kRoomResponseLength = 4096;

enum class Room { kStudio = 1, kHall = 2 };

// From one speaker to the ear on its own side and to the one on the other side.
// The room is symmetric, so the other speaker's are the same two. The rate is
// 44100 or 48000.
struct RoomResponses {
  std::vector<float> near_ear;
  std::vector<float> far_ear;
};

RoomResponses MakeRoomResponses(Room room, int rate);

}  // namespace dsp

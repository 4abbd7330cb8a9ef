// An endpoint for the tests of exclusive outputs, and sound to play on it.
#pragma once

#include <cstring>
#include <string>
#include <vector>

#include "platform/sound/testing/find_endpoint.h"
#include "platform/sound/testing/memory_device.h"
#include "platform/sound/testing/test_device.h"

namespace playcore {

struct TestEndpoint {
  const std::shared_ptr<sound::MemoryDevice> memory = std::make_shared<sound::MemoryDevice>();
  const std::shared_ptr<sound::TestDevice> device =
      std::make_shared<sound::TestDevice>(memory, L"Card");
  const std::shared_ptr<void> plugged = sound::AddPcmDevice(device);
  const int index = sound::FindEndpoint(device.get());
  sound::Endpoint* const endpoint = sound::GetEndpoints()[index];
};

// Little-endian, `size` bytes each.
inline std::string Samples(const std::vector<int32_t>& values, int size) {
  std::string bytes;
  for (const int32_t& value : values) bytes.append(reinterpret_cast<const char*>(&value), size);
  return bytes;
}

// Bytes that don't repeat soon, and of which none is silence of PCM or one-bit audio.
inline std::string Noise(size_t bytes) {
  std::string noise(bytes, 0);
  uint32_t state = 1;
  for (char& byte : noise) {
    state = state * 1664525 + 1013904223;
    byte = static_cast<char>(1 + (state >> 16) % 120);
  }
  return noise;
}

// A busy machine may let an ASIO driver run dry, which then plays silence.
inline std::string Without(char silence, std::string sound) {
  std::erase(sound, silence);
  return sound;
}

}  // namespace playcore

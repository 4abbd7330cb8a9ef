// The sound server of a desktop, without a card: it has a stereo sink and one of 5.1.
//
//   SKIP_WITHOUT_PIPEWIRE();
//   PipeWire server;
//   setenv("ZENMO_SOUND", ("alsa:" + server.Device(PipeWire::kStereo)).c_str(), 1);
#pragma once

#include <gtest/gtest.h>

#include <cstdint>

#include "tests/support/servers/server_process.h"

#define SKIP_WITHOUT_PIPEWIRE() \
  if (!::test::PipeWire::IsInstalled()) GTEST_SKIP() << "pipewire-alsa isn't installed"

namespace test {

class PipeWire {
 public:
  static constexpr int kRate = 48'000;
  enum Sink { kStereo = 2, kSurround = 6 };  // the count of its channels

  // Not beside PulseAudio.
  static bool IsInstalled();

  PipeWire() { Start(); }

  // What ALSA calls the sink, also while the server is stopped.
  std::string Device(Sink sink) const;

  // The sink's samples since the server has started, in the order of WAVE files. It plays
  // silence when nobody plays on it.
  std::vector<int16_t> Heard(Sink sink) const;

  // It forgets what was heard.
  void Start();
  // All who play on it lose their stream.
  void Stop() { process_.Stop(); }

 private:
  ServerProcess process_;
};

}  // namespace test

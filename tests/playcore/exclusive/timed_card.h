// An ALSA PCM plug-in, type "timed": a card that behaves as hardware does.
//
// It takes stereo of 16 bits, or of one-bit audio in words of 32.
// It serves one stream in each direction, starts only when ALSA tells it to, keeps real time
// from then on, wakes its stream once a period, and has underruns and overruns.
#pragma once

#include <atomic>
#include <mutex>
#include <string>

struct TimedCard {
  static constexpr char kCapturedByte = 'm';

  // The bytes that have left the card's buffer.
  std::string heard() {
    std::lock_guard hold(mutex);
    return played;
  }

  std::atomic<bool> unplugged{false};
  std::atomic<bool> xrun_due{false};  // the card clears it with an underrun or overrun

  std::mutex mutex;
  std::string played;
};

// Exported as `GetTimedCard`.
using GetTimedCardFunction = TimedCard*();

// A host of the built player core that notes down all it hears.
#pragma once

#include <condition_variable>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "common/unknown.h"
#include "platform/base/native_library.h"
#include "platform/base/time.h"
#include "playcore/include/core_player.h"
#include "playcore/include/exception_sink.h"

namespace test {

// The library, loaded once. The test device writes what is heard into a file.
const base::ScopedNativeLibrary& PlayCore();

// The 16-bit stereo frames of a WAVE file, one number for both channels.
std::vector<uint32_t> ReadFrames(const std::string& path);
// The file into which the device has played last. It begins another one when a
// song starts while the one before still fades.
std::string HeardFile();
// What has been played since the host began to listen.
class Ear {
 public:
  Ear();
  std::vector<uint32_t> Heard() const;

 private:
  std::map<std::string, size_t> before_;  // the frames in each file
};
// Where these frames stand in a song, in seconds; -1 when they don't.
double PlaceIn(const std::vector<uint32_t>& song, const uint32_t* frames, size_t count);

class Sink : public zenmo::Implements<ICorePlayer2Sink> {
 public:
  struct Event {
    std::string name;  // "opened 1": with the cookie
    base::TimeTicks time;
  };

  // False when it hasn't come within ten seconds. Each event serves one wait.
  bool WaitFor(const std::string& name, int seconds = 10);
  std::vector<std::string> EventNames() const;
  std::vector<Event> events() const;
  std::vector<int64_t> positions() const;
  uint32_t last_error() const;

  void OnOpening(intptr_t cookie) override { Note("opening", cookie); }
  void OnOpened(intptr_t cookie) override { Note("opened", cookie); }
  void OnPaused(intptr_t cookie) override { Note("paused", cookie); }
  void OnPlaying(intptr_t cookie) override { Note("playing", cookie); }
  void OnStopped(intptr_t cookie) override { Note("stopped", cookie); }
  void OnEnded(intptr_t cookie) override { Note("ended", cookie); }
  void Reserved9() override {}
  void OnPlaybackState8(intptr_t) override {}
  void OnBufferingProgress(intptr_t, int64_t) override {}
  void OnBufferingDone(intptr_t cookie) override { Note("buffering done", cookie); }
  void OnPosition(intptr_t cookie, int64_t position) override;
  void OnDuration(intptr_t, int64_t) override {}
  void OnGeneralError(intptr_t cookie, uint32_t result, int value) override;
  void OnNoAudioDevice() override {}
  void OnUnrecognizedMedia(intptr_t cookie) override { Note("unrecognized", cookie); }
  void OnSpectrum(intptr_t, const float**, int, int) override {}
  void Reserved19() override {}
  void OnVolumeChanged(int volume) override { Note("volume", volume); }
  void OnMuteChanged(int mute) override { Note("mute", mute); }
  void OnSystemVolumeChanged(int64_t) override {}

 private:
  void Note(const char* what, intptr_t cookie);

  mutable std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<Event> events_;
  size_t waited_ = 0;
  std::vector<int64_t> positions_;
  uint32_t last_error_ = 0;
};

scoped_refptr<ICorePlayer2> CreatePlayer(ICorePlayer2Sink* sink);

// A file's bytes as a host's stream.
scoped_refptr<ISourceStream> OpenFile(const std::string& path);

class Excerpt : public zenmo::Implements<IOpenOptions> {
 public:
  Excerpt(int64_t start, int64_t end) : start_(start), end_(end) {}
  int64_t GetStartPosition() override { return start_; }
  int64_t GetEndPosition() override { return end_; }
  int GetTrackMode() override { return 0; }
  int GetDiscTrackIndex() override { return 0; }
  uint8_t GetPitchFilterFlag() override { return 0; }

 private:
  const int64_t start_;
  const int64_t end_;
};

}  // namespace test

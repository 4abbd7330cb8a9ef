#include "tests/playcore/player_host.h"

#include <fcntl.h>
#include <stdlib.h>

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "host/descriptor_stream.h"
#include "tests/support/media.h"

namespace test {
namespace {

constexpr size_t kHeaderSize = 44;

std::string HeardPath() { return PathForMedia("heard.wav"); }

}  // namespace

const base::ScopedNativeLibrary& PlayCore() {
  static const base::ScopedNativeLibrary* const library = [] {
    setenv("ZENMO_SOUND", ("file:" + HeardPath()).c_str(), 1);
    return new base::ScopedNativeLibrary(base::OwnModuleFolder().Append(L"playcore.so"));
  }();
  return *library;
}

std::vector<uint32_t> ReadFrames(const std::string& path) {
  const std::string file = ReadFile(path);
  std::vector<uint32_t> frames(file.size() > kHeaderSize ? (file.size() - kHeaderSize) / 4 : 0);
  memcpy(frames.data(), file.data() + kHeaderSize, frames.size() * 4);
  return frames;
}

Ear::Ear()
    : before_(std::filesystem::exists(HeardPath()) ? ReadFrames(HeardPath()).size() : 0) {}

std::vector<uint32_t> Ear::Heard() const {
  std::vector<uint32_t> all = ReadFrames(HeardPath());
  return {all.begin() + before_, all.end()};
}

double PlaceIn(const std::vector<uint32_t>& song, const uint32_t* frames, size_t count) {
  auto place = std::search(song.begin(), song.end(), frames, frames + count);
  return place == song.end() ? -1 : (place - song.begin()) / 44100.0;
}

bool Sink::WaitFor(const std::string& name, int seconds) {
  std::unique_lock hold(mutex_);
  auto here = [&] {
    while (waited_ < events_.size()) {
      if (events_[waited_++].name == name) return true;
    }
    return false;
  };
  return changed_.wait_for(hold, std::chrono::seconds(seconds), here);
}

std::vector<std::string> Sink::EventNames() const {
  std::vector<std::string> names;
  for (const Event& event : events()) names.push_back(event.name);
  return names;
}

std::vector<Sink::Event> Sink::events() const {
  std::lock_guard hold(mutex_);
  return events_;
}

std::vector<int64_t> Sink::positions() const {
  std::lock_guard hold(mutex_);
  return positions_;
}

uint32_t Sink::last_error() const {
  std::lock_guard hold(mutex_);
  return last_error_;
}

void Sink::OnPosition(intptr_t, int64_t position) {
  std::lock_guard hold(mutex_);
  positions_.push_back(position);
}

void Sink::OnGeneralError(intptr_t cookie, uint32_t result, int) {
  {
    std::lock_guard hold(mutex_);
    last_error_ = result;
  }
  Note("error", cookie);
}

void Sink::Note(const char* what, intptr_t cookie) {
  std::lock_guard hold(mutex_);
  events_.push_back({what + (" " + std::to_string(cookie)), base::TimeTicks::Now()});
  changed_.notify_all();
}

scoped_refptr<ICorePlayer2> CreatePlayer(ICorePlayer2Sink* sink) {
  scoped_refptr<ICorePlayer2> player;
  PlayCore().Get<decltype(CreatePlayer2)>("CreatePlayer2")(player.Receive(), sink, nullptr);
  return player;
}

scoped_refptr<ISourceStream> OpenFile(const std::string& path) {
  return zenmo::Make<DescriptorStream>(base::ScopedFD(open(path.c_str(), O_RDONLY)));
}

}  // namespace test

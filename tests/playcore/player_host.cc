/*
 * Runs the player library with its sound going into WAVE files, and reads those files back so that
 * a test can compare them with the song. An Ear notes how long the files are when it is made, so
 * it has to exist before the playing starts; Heard then gives the frames added since. Sink gathers
 * the player's callbacks under one mutex, and WaitFor goes through them in their order.
 */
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

// "heard.wav", "heard-2.wav" and so on, as far as they exist.
std::vector<std::string> HeardFiles() {
  std::vector<std::string> files;
  std::string path = PathForMedia("heard.wav");
  while (std::filesystem::exists(path)) {
    files.push_back(path);
    path = PathForMedia("heard-" + std::to_string(files.size() + 1) + ".wav");
  }
  return files;
}

}  // namespace

const base::ScopedNativeLibrary& PlayCore() {
  static const base::ScopedNativeLibrary* const library = [] {
    // Set before the load, so that the library finds it from the start. The object is never
    // deleted, so no destructor unloads the library at exit.
    setenv("ZENMO_SOUND", ("file:" + PathForMedia("heard.wav")).c_str(), 1);
    return new base::ScopedNativeLibrary(base::OwnModuleFolder().Append(L"playcore.so"));
  }();
  return *library;
}

std::vector<uint32_t> ReadFrames(const std::string& path) {
  const std::string file = ReadFile(path);
  // Without the check a file shorter than its header would make the subtraction wrap round. 54
  // bytes give (54 - 44) / 4 = 2 frames, and the rest is dropped.
  std::vector<uint32_t> frames(file.size() > kHeaderSize ? (file.size() - kHeaderSize) / 4 : 0);
  memcpy(frames.data(), file.data() + kHeaderSize, frames.size() * 4);
  return frames;
}

std::string HeardFile() {
  const std::vector<std::string> files = HeardFiles();
  return *std::max_element(files.begin(), files.end(), [](const auto& a, const auto& b) {
    return std::filesystem::last_write_time(a) < std::filesystem::last_write_time(b);
  });
}

Ear::Ear() {
  for (const std::string& file : HeardFiles()) before_[file] = ReadFrames(file).size();
}

std::vector<uint32_t> Ear::Heard() const {
  if (HeardFiles().empty()) return {};
  const std::string file = HeardFile();
  const std::vector<uint32_t> all = ReadFrames(file);
  const auto before = before_.find(file);
  // A file that was not there when the Ear was made counts from its first frame.
  return {all.begin() + (before == before_.end() ? 0 : before->second), all.end()};
}

double PlaceIn(const std::vector<uint32_t>& song, const uint32_t* frames, size_t count) {
  auto place = std::search(song.begin(), song.end(), frames, frames + count);
  return place == song.end() ? -1 : (place - song.begin()) / 44100.0;
}

bool Sink::WaitFor(const std::string& name, int seconds) {
  std::unique_lock hold(mutex_);
  auto here = [&] {
    // Events that don't match are used up too, so waits must follow the order of the events: after
    // a wait for "opened 1", "opening 1" is no longer found.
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
    // Note locks the same mutex, so this lock must end first. The result is stored before the
    // event, so that whoever waits for the event finds it.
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

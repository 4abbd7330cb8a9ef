/*
 * Plays songs that arrive slowly and notes what becomes of them. GatedServer sends a song of
 * steady noise as far as the test has allowed, and AddressPlayer plays it from an address and
 * turns its window's messages into calls of a sink. These messages come while the thread serves
 * them, as in ServeUntil. WaitingSink keeps its notes under a mutex; after the song, leads() sets
 * the noted positions against the frames in the device's file.
 */
#include "tests/playcore/streaming/streaming_host.h"

#include <algorithm>
#include <filesystem>
#include <thread>

#include "platform/base/encodings.h"
#include "tests/support/media.h"

namespace test {
namespace {

constexpr base::TimeDelta kPatience = base::TimeDelta::FromSeconds(60);

void TellState(Sink* sink, WPARAM state) {
  switch (state) {
    case 1: return sink->OnPlaying(0);
    case 2: return sink->OnStopped(0);
    case 4: return sink->OnOpened(0);
    case 5: return sink->OnEnded(0);
    case 6: return sink->OnGeneralError(0, 0, 0);
  }
}

}  // namespace

// Noise of amplitude 0.1, shifted by 0.4, stays between 0.3 and 0.5. So no sample is zero, and a
// zero frame in what the device played means a gap.
std::string MakeSteadySong(const std::string& name, int seconds, const std::string& options) {
  return MakeMedia(name, "-f lavfi -i anoisesrc=r=44100:a=0.1:seed=1:d=" + std::to_string(seconds) +
                             " -af dcshift=0.4,aformat=s16 -ac 2 " + options);
}

double SecondsOfSound(const Ear& ear) {
  const std::vector<uint32_t> heard = ear.Heard();
  return static_cast<double>(std::ssize(heard) - std::ranges::count(heard, 0u)) / 44100;
}

GatedServer::GatedServer(std::string song)
    : song_(std::move(song)), server_([this](const HttpRequest&, TcpConnection& client) {
        client.Send("HTTP/1.0 200 OK\r\nContent-Length: " + std::to_string(song_.size()) +
                    "\r\n\r\n");
        for (size_t sent = 0; sent < song_.size();) {
          // Read before allowed_: after Allow(0.5) and Break(), a round that sees the break also
          // sees the half, and sends it before it ends. The other way round, it could miss what
          // was allowed just before the break.
          const bool is_last = breaks_;
          const size_t count = allowed_ - sent;
          if (!client.Send(std::string_view(song_).substr(sent, count)) || is_last) break;
          sent += count;
          std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        return ScriptedServer::kClose;
      }) {}

// Ends the sending loop, which would otherwise go round for as long as a part of the song isn't
// allowed.
GatedServer::~GatedServer() { Break(); }

bool WaitingSink::ServeUntil(const std::string& event) {
  bool came = false;
  return ServeMessagesUntil([&] { return came = came || WaitFor(event, 0); }, kPatience);
}

bool WaitingSink::ServeUntilPosition(double from, double to) {
  const auto is_there = [&] {
    const std::vector<int64_t> told = positions();
    // Positions count 100 ns: 2.5 seconds are 25,000,000.
    return !told.empty() && told.back() >= from * 1e7 && told.back() <= to * 1e7;
  };
  return ServeMessagesUntil(is_there, kPatience);
}

std::vector<WaitingSink::Wait> WaitingSink::waits() const {
  std::lock_guard hold(mutex_);
  return waits_;
}

std::vector<double> WaitingSink::leads() const {
  const std::string file = HeardFile();
  const std::vector<uint32_t> frames = ReadFrames(file);
  const auto header_size = std::filesystem::file_size(file) - 4 * frames.size();
  // Starts behind what the file held before this ear. With a header of 44 bytes and a size of
  // 176,444, 44,100 frames had been played; if all of them sound, a position of 15,000,000 is
  // ahead by 0.5 seconds.
  size_t counted = frames.size() - ear.Heard().size();
  int64_t sounding = 0;
  std::vector<double> leads;
  std::lock_guard hold(mutex_);
  for (const Moment& moment : moments_) {
    const size_t played = moment.file == file ? moment.file_size : 0;
    while (header_size + 4 * counted < played) sounding += frames[counted++] != 0;
    leads.push_back(moment.position / 1e7 - sounding / 44100.0);
  }
  return leads;
}

void WaitingSink::OnBufferingProgress(intptr_t, int64_t percent) {
  const std::vector<int64_t> told = positions();
  std::lock_guard hold(mutex_);
  // A percentage opens a new wait if the last one has ended, and otherwise joins it.
  if (waits_.empty() || !waits_.back().end.is_null()) {
    waits_.push_back({told.empty() ? 0 : told.back() / 1e7, {}, base::TimeTicks::Now()});
  }
  waits_.back().percentages.push_back(percent);
}

void WaitingSink::OnPlaying(intptr_t cookie) {
  {
    std::lock_guard hold(mutex_);
    if (!waits_.empty() && waits_.back().end.is_null()) waits_.back().end = base::TimeTicks::Now();
  }
  Sink::OnPlaying(cookie);
}

void WaitingSink::OnPosition(intptr_t cookie, int64_t position) {
  if (position == 0) return;  // the older player's at the end
  Moment moment{position, "", 0};
  if (std::filesystem::exists(PathForMedia("heard.wav"))) {
    moment.file = HeardFile();
    moment.file_size = std::filesystem::file_size(moment.file);
  }
  {
    std::lock_guard hold(mutex_);
    moments_.push_back(std::move(moment));
  }
  Sink::OnPosition(cookie, position);
}

// The sink must outlive this object, since the handler keeps its bare pointer. The handler is set
// before the player gets the window, so that it misses no message.
AddressPlayer::AddressPlayer(Sink* sink) {
  window_.set_handler([sink](const MSG& message) {
    if (message.message == kPlayerState) TellState(sink, message.wParam);
    if (message.message == kPlayerBuffering) sink->OnBufferingProgress(0, message.wParam);
    if (message.message == kPlayerPosition) {
      sink->OnPosition(0, PlayerMessageTime(message.wParam, message.lParam));
    }
    return LRESULT{0};
  });
  PlayCore().Get<decltype(CreateCorePlayer)>(3)(player_.Receive(), window_.handle());
}

void AddressPlayer::Play(const std::string& url, IOpenOptions* options) {
  player_->OpenPath(base::UTF8ToWide(url).c_str(), options);
  player_->Play();
}

}  // namespace test

// What the tests of arriving songs share: songs, a server that holds them back, and hosts.
#pragma once

#include <atomic>

#include "platform/shared/testing/test_window.h"
#include "playcore/include/older_player.h"
#include "tests/playcore/player_host.h"
#include "tests/support/servers/scripted_server.h"

namespace test {

// The path of a song at 44.1 kHz whose bytes are spread evenly, and of which no frame is
// silent. The name chooses the format.
std::string MakeSteadySong(const std::string& name, int seconds, const std::string& options = "");

// Of what the device has played, without its gaps.
double SecondsOfSound(const Ear& ear);

// Serves one song with its length, as far as the test has allowed.
class GatedServer {
 public:
  explicit GatedServer(std::string song);
  ~GatedServer();

  std::string Url() const { return server_.Url("/song"); }
  // From 0 to 1.
  void Allow(double share) { allowed_ = static_cast<size_t>(share * song_.size()); }
  // Closes the connection when what is allowed has been sent.
  void Break() { breaks_ = true; }

 private:
  const std::string song_;
  std::atomic<size_t> allowed_{0};
  std::atomic<bool> breaks_{false};
  ScriptedServer server_;
};

// Also notes the waits for data, and how the positions stand to what is heard.
class WaitingSink : public Sink {
 public:
  struct Wait {
    double position;  // seconds
    std::vector<int64_t> percentages;
    base::TimeTicks begin;
    base::TimeTicks end = {};  // null until "playing"
  };

  // Serves the thread's messages until the event has come; false after a minute.
  bool ServeUntil(const std::string& event);
  // The same, until the last position lies in this range of seconds.
  bool ServeUntilPosition(double from, double to = 1e9);

  std::vector<Wait> waits() const;
  // After the song: for each position, the seconds by which it was ahead of the device's file.
  std::vector<double> leads() const;

  void OnBufferingProgress(intptr_t cookie, int64_t percent) override;
  void OnPlaying(intptr_t cookie) override;
  void OnPosition(intptr_t cookie, int64_t position) override;

  const Ear ear;

 private:
  // Reading the device's file would take too long while the song plays.
  struct Moment {
    int64_t position;
    std::string file;
    size_t file_size;
  };

  mutable std::mutex mutex_;
  std::vector<Wait> waits_;
  std::vector<Moment> moments_;
};

// The older player, which opens addresses. What its window gets goes to a sink, with cookie 0.
class AddressPlayer {
 public:
  explicit AddressPlayer(Sink* sink);

  void Play(const std::string& url, IOpenOptions* options = nullptr);
  ICorePlayer* operator->() const { return player_.get(); }
  void Release() { player_ = nullptr; }

 private:
  TestWindow window_;
  scoped_refptr<ICorePlayer> player_;
};

// Seconds since it was made.
class Stopwatch {
 public:
  double seconds() const { return (base::TimeTicks::Now() - start_).InSecondsF(); }

 private:
  const base::TimeTicks start_ = base::TimeTicks::Now();
};

}  // namespace test

// A host for tests: it numbers its messages, and waits for the answers that it names.
//
//   host.Send(CC::kNatType, R"({"serialID":"5"})");
//   EXPECT_EQ(host.Await(CC::kReply).text, R"({"natType":3,"serialID":"5","type":74})");
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "peerhost/testing/host_channel.h"
#include "platform/base/values.h"

namespace transfer {

// How long a test waits for what has to come.
inline constexpr base::TimeDelta kLimit = base::TimeDelta::FromSeconds(90);

// For one thread.
class TestHost {
 public:
  struct Answer {
    // These throw for a member that is missing or of another kind.
    int Integer(std::string_view key) const;
    std::string String(std::string_view key) const;

    base::DictionaryValue json;
    std::string text;  // without "ipcSendId" and "stat_RecvTick"
    std::string body;
  };

  explicit TestHost(std::unique_ptr<HostChannel> channel) : channel_(std::move(channel)) {}

  // `members` is a JSON object, which gets "type" and "ipcSendId".
  void Send(MessageId id, const std::string& members = "{}", const std::string& body = {});
  // The first one of that "type"; the others stay. Throws when none comes.
  Answer Await(MessageId id);
  // Throws when none comes.
  TransportDownDetail AwaitDetail();
  // The texts of what nobody has taken, once the service has handled all that was sent and
  // all that this has posted to "listener". Without the reports of counters.
  std::vector<std::string> Rest();

  HostChannel& channel() { return *channel_; }
  // Without a word.
  void Leave() { channel_.reset(); }

 private:
  std::unique_ptr<HostChannel> channel_;
  int64_t sent_ = 0;
};

}  // namespace transfer

// The base of a group of commands that belong together, with their state.
//
// A new topic gets a line in topics.h and a block of rows in command_table.cc. Its
// handlers take a `const Request&`. It includes neither the session nor another topic.
#pragma once

#include "peerhost/commands/session_context.h"

namespace transfer {

// Between two reports that a host gets unasked.
inline constexpr base::TimeDelta kReportPeriod = base::TimeDelta::FromSeconds(2);

// Lives as long as its session, on the thread "listener".
class Topic {
 public:
  explicit Topic(SessionContext* session) : session_(session) {}
  Topic(const Topic&) = delete;
  Topic& operator=(const Topic&) = delete;

  // Once, when the host's hello has arrived; never in a session that nobody opens.
  virtual void Init() {}
  // Once, before the session goes, with or without Init. No callback of ToListener runs
  // from here on, and nothing is sent.
  virtual void Stop() {}

 protected:
  ~Topic() = default;

  SessionContext& session() const { return *session_; }
  const NetworkCore& core() const { return session_->core(); }
  // For handlers whose row asks for the object.
  INetwork& network() const { return *core().network; }
  IP2P& p2p() const { return *core().p2p; }

 private:
  SessionContext* const session_;
};

}  // namespace transfer

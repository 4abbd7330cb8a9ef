// Looks up IPv4 addresses of host names, each on a thread of its own.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/base/time.h"

namespace zenmo_network::detail {

// From any thread. Callbacks run on the look-up threads, one at a time and outside
// all locks; none runs once the object is gone, whose destructor waits for one under way.
//
// The system's look-up can't be interrupted: nobody waits for it, and its thread
// ends by itself.
class AsyncDns {
 public:
  // In network byte order, all ones for a name without an address.
  using Callback = std::function<void(uint32_t ip)>;
  using Addresses = std::vector<uint32_t>;
  using SystemLookup = std::function<Addresses(const std::string& host)>;

  static constexpr uint32_t kNoAddress = 0xFFFFFFFF;

  // What stands in for the system's look-up serves tests. Servers move, so an answer is
  // remembered for a while only.
  explicit AsyncDns(SystemLookup system_lookup = nullptr,
                    base::TimeDelta memory = base::TimeDelta::FromMinutes(5));
  AsyncDns(const AsyncDns&) = delete;
  AsyncDns& operator=(const AsyncDns&) = delete;
  ~AsyncDns();

  // True for a dotted address and for names whose answer is remembered: of several addresses
  // the first.
  bool Lookup(const std::string& host, uint32_t* ip) const;
  // For an address where nobody answers: the next one of the name, if there is one, takes its
  // place, and keeps it in later answers.
  void Forget(const std::string& host, uint32_t ip);
  // For one that may only be slow: it stays, behind the name's others. Those forgotten are back
  // when its request was sent after an earlier silence, and none has replied since.
  void PutLast(const std::string& host, uint32_t ip, base::TimeTicks sent);
  // For one that has replied: it is in use from now on. False when the name has it no more.
  bool PutFirst(const std::string& host, uint32_t ip);
  // Of the address in use. False for the others.
  bool HasRepliedSince(const std::string& host, uint32_t ip, base::TimeTicks time) const;

  // Sees to it that Lookup will know the name, if there is an answer at all.
  void Prefetch(const std::string& host);
  bool IsLookingUp(const std::string& host) const;

  // Calls back once: with `use_cache` perhaps before it returns. False when no
  // look-up can start; the callback has then got kNoAddress.
  bool Resolve(const std::string& host, Callback callback, bool use_cache);

 private:
  struct State;

  bool Start(const std::string& host, Callback callback);

  const std::shared_ptr<State> state_;
};

}  // namespace zenmo_network::detail

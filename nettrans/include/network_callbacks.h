// What the network core calls. Plain functions get the context that they were
// registered with.
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "nettrans/include/network_error.h"
#include "nettrans/include/recv_package.h"

namespace zenmo_network {

enum NetworkStatus : int32_t {
  kNetworkReady = 0,  // the server lists are there, or the network is back
  kNetworkLost = 1,
  kStartFailed = 2,
};
// From several of the core's threads.
using StatusChangedFn = void (*)(void* context, int32_t status);

// A message that answers no pending command, on the thread that received it and
// without any lock; valid for the call.
using CommandReceiverFn = void (*)(void* context, const RecvPackage& message);
using ReplyObserverFn = void (*)(void* context, int32_t command_id, uint64_t serial,
                                 zenmo::NetworkError result, const uint8_t* data, int32_t length);

// Completions run once, on a thread of the core and UNDER ITS LOCK: they copy
// what they need, post it elsewhere, and never call back into the core nor wait
// for a lock that somebody holds while calling it. What they have captured may be
// released under the lock, too. After INetwork::CancelCommand has returned, that
// command's completion doesn't run.
using CommandCompletion = std::function<void(uint64_t serial, zenmo::NetworkError result,
                                             const uint8_t* data, int32_t length)>;
// For the three "CUrl" requests it differs: it runs WITHOUT a lock and may start the
// next request, and its result is no NetworkError but 0, a CURLcode of the pool (23
// stopped, 28 timed out) or an error of the URL request stack (-3 stopped or a bad
// certificate, -7 timed out, -9 no HTTP URL, -105 unknown name, -2 any other).
using HttpCompletion = std::function<void(zenmo::NetworkError result, int32_t http_status,
                                          const uint8_t* data, int32_t length)>;

// An address in network byte order, all ones when the name has none.
using ResolveCompletion = std::function<void(uint32_t ip)>;

// How often a command is tried before it fails: 181 numbers, by command id.
using TryCountsCallback = std::function<void(bool, const std::vector<int32_t>& try_counts)>;

// Called with the URL that redirects ended at.
using UrlChangedFn = void (*)(void* context, const std::string& url);

// Headers, form fields: names and values.
using HttpPairs = std::vector<std::pair<std::string, std::string>>;

}  // namespace zenmo_network

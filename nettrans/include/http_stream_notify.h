// Receives a download while it arrives: see INetwork::HttpStreamDownload.
#pragma once

#include <cstdint>

#include "platform/win32/unknown.h"

namespace zenmo_network {

// Both are called on one thread of the core and without a lock; they may start and
// stop requests. A receiver that is slow slows its server down, and delays the others.
struct HttpStreamNotify : IUnknown {
  // The body of an answer with a status of 2xx, each byte once and in order; valid for
  // the call. `total_length` is the low 32 bits of what the server told, or -1.
  // `request_id` is for INetwork::StopRequest.
  virtual void OnData(int32_t total_length, const uint8_t* data, int32_t size,
                      uint64_t request_id) = 0;
  // Once, behind all data. The result is that of an HttpCompletion.
  virtual void OnFinished(int32_t result, int32_t http_status) = 0;

 protected:
  ~HttpStreamNotify() = default;
};

}  // namespace zenmo_network

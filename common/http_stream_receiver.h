// Takes the body of an HTTP answer piece by piece, and hears why a request failed.
// RequestOptions is a ready-made one.
#pragma once

#include <string>

#include "platform/win32/unknown.h"

namespace nettrans {

// The order of the operations is fixed; the numbers are their slots.
//
// The getters and the last two operations may be called under the network core's
// lock, and never call back into it. The others run on its HTTP thread, which all
// connections wait for meanwhile. A call that has begun there can outlast the
// completion of a request that timed out or was cancelled; no further one begins.
struct HttpStreamReceiver : IUnknown {
  // Above 0, all pieces but the last have exactly this size.
  virtual int32_t GetBlockSize() = 0;  // 3
  // True keeps OnResponseHeader from being called.
  virtual bool IsHeaderReported() = 0;
  // The range to ask for: a start of -1 is none, a length of -1 runs to the end. An
  // answer with another range fails.
  virtual int32_t GetRangeStart() = 0;
  virtual int32_t GetRangeLength() = 0;
  // "Bytes=" in place of "bytes=".
  virtual bool UseCapitalRangeUnit() = 0;

  // The body of a 2xx answer, as it was sent. Offsets count from 0, also for a range,
  // and again when a failed attempt is followed by the next. A length of 0 is the end,
  // a negative one a body that broke off. The total is the whole resource's, or -1.
  // The key names the connection: as a session id it asks for the same one again, and
  // INetwork::CancelCommand ends the request by it.
  virtual void OnData(int32_t offset, const uint8_t* data, int32_t length, int32_t total,
                      uint64_t key) = 0;
  // Once for each answer but a 3xx one. The length is -1 when the head tells none.
  virtual void OnResponseHeader(uint64_t key, int32_t zero, int32_t status,
                                int32_t content_length) = 0;
  virtual void OnConnectFailed() = 0;  // 10
  virtual void OnTimeout() = 0;
  virtual void OnReceiveError() = 0;

  // The failure of a request that has no completion and that nobody waits for: first
  // where it went, then its NetworkError.
  virtual void OnRequestFailed(int32_t error, int32_t status) = 0;
  virtual void OnFailedUrl(const std::string& url, const std::string& address,
                           int32_t status) = 0;  // 14

 protected:
  ~HttpStreamReceiver() = default;
};

}  // namespace nettrans

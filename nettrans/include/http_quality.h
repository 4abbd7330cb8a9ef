// How each attempt of an HTTP request went: see INetwork::SetHttpObserver.
#pragma once

#include <cstdint>
#include <string>

#include "platform/win32/unknown.h"

namespace zenmo_network {

// The numbers go into reports.
struct NetQualityStatData {
  enum ResultClass : int32_t {
    kSuccess = 0,  // a status of 200 to 399
    kNameNotResolved = 1,
    kNoResponse = 2,       // timed out before the response
    kResponseStalled = 5,  // timed out within it
    kOtherFailure = 7,
  };
  enum Scheme : int32_t { kOtherScheme = 0, kHttp = 1, kHttps = 2 };

  std::string host;  // that the request was meant for
  int32_t success = 0;
  ResultClass resultClass = kOtherFailure;
  std::string detail;   // "(result)(status)" of a failure
  int64_t elapsed = 0;  // milliseconds, of a success
  std::string remoteAddress;
  int64_t startTime = 0;  // base::Time::ToInternalValue
  Scheme scheme = kOtherScheme;
};

}  // namespace zenmo_network

struct IHttpQualityObserver : IUnknown {
  // On any thread of the core, also on several at once, and without a lock.
  virtual void OnRequestQuality(const zenmo_network::NetQualityStatData& quality) = 0;

 protected:
  ~IHttpQualityObserver() = default;
};

// What an HTTP request to a host that the caller names has beyond a command: a URL or a
// command of its own, redirects, and ears for its answer.
//
// It takes plain bodies, and doesn't wait out an attempt that has failed.
#pragma once

#include <optional>
#include <string>

#include "nettrans/own_http/outgoing_request.h"

namespace zenmo_network::detail {

struct UrlRequest {
  // The part that a redirect changes.
  struct Content {
    std::string url;     // empty for a command, and for the test of a proxy
    uint16_t port = 80;  // that goes with the name of the host
    HttpPairs parameters;
    HttpPairs headers;
    std::optional<HttpUpload> upload;
    uint64_t sessionID = 0;  // the connection to use again
    int32_t redirects = 0;
  };

  bool CarriesCommand() const { return askedFor.url.empty() && !testedProxy; }
  // Whether the own client may be calling the caller's functions.
  bool HasCallbacks() const { return observer || askedFor.upload; }

  // Goes on at the location of an answer. Refuses one redirect too many, and a location that
  // would forge lines.
  enum Redirect { kRefused, kWithinServer, kToOtherServer };
  Redirect FollowRedirect(const RecvPackage& answer);

  Content askedFor;                          // every attempt starts from it
  Content content;                           // of the attempt that runs
  std::optional<ProxySettings> testedProxy;  // in place of the one that the host has chosen

  // The first that is there hears of the end.
  HttpCompletion resultFn;
  scoped_refptr<nettrans::HttpStreamReceiver> observer;
};

}  // namespace zenmo_network::detail

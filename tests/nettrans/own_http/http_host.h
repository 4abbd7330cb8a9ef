// A started network object, with calls that wait for the end of an HTTP request.
#pragma once

#include <future>
#include <ostream>

#include "nettrans/include/http_upload.h"
#include "nettrans/testing/recording_receiver.h"
#include "nettrans/testing/text_bytes.h"
#include "tests/nettrans/network_host.h"
#include "tests/support/servers/scripted_server.h"

namespace nettrans_testing {

using test::HttpAnswer;
using test::HttpRequest;
using test::ScriptedServer;
using test::TcpConnection;
using zenmo::NetworkError;

// A command's payload, and the frames that it travels in.
inline const std::string kCommandPayload = TextFromHex("1A00010203");
inline const std::string kScrambledFrame = TextFromHex("010005000000CEDE70B9D4CFD1D3D1");
inline const std::string kCheckedFrame = TextFromHex("000005000000CEDE70B91A00010203");

// What a completion got. That of a command has no status.
struct HttpOutcome {
  int result = 0;
  int status = 0;
  std::string body = {};

  bool operator==(const HttpOutcome&) const = default;
  friend void PrintTo(const HttpOutcome& outcome, std::ostream* out) {
    *out << outcome.result << ", status " << outcome.status << ", " << outcome.body.size()
         << " bytes: " << outcome.body.substr(0, 40);
  }
};

// A second call of a completion throws.
class HttpCompleted {
 public:
  zenmo_network::HttpCompletion callback();
  zenmo_network::CommandCompletion command_callback();
  HttpOutcome Wait();

 private:
  const std::shared_ptr<std::promise<HttpOutcome>> promise_ =
      std::make_shared<std::promise<HttpOutcome>>();
};

struct HttpHost : NetworkHost {
  struct Request {
    bool get = true;
    bool keep_alive = false;
    INetwork::HttpPairs parameters = {};
    INetwork::HttpPairs headers = {};
    std::string body = {};
    std::optional<zenmo_network::HttpUpload> upload = {};
    int32_t timeout_ms = -1;
    scoped_refptr<nettrans::HttpStreamReceiver> receiver = {};
    uint64_t session_id = 0;
  };

  // Returns when proxy and lists are in force.
  explicit HttpHost(const ServiceLists& services = {}, const zenmo_network::TProxy& proxy = {});

  // With a completion; a refusal is the result.
  HttpOutcome Fetch(const std::string& url, const Request& request);
  HttpOutcome Get(const std::string& url) { return Fetch(url, Request()); }
  // By the call that waits, into a buffer of 2 MB.
  HttpOutcome FetchAndWait(const std::string& url, const Request& request);
  // Command 3 with kCommandPayload.
  HttpOutcome SendCommand();

  std::string changed_url;  // by the redirects of FetchAndWait
};

// Lists in which command 3 goes to these ports of 127.0.0.1.
ServiceLists CommandServerAt(uint16_t udp_port, uint16_t http_port);
// Lists that offer these ports of 127.0.0.1 for the host "127.0.0.9", before the host itself.
ServiceLists ServersForHost(const std::vector<uint16_t>& ports);

}  // namespace nettrans_testing

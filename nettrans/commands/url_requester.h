// Makes the HTTP requests that the engine carries through the own client: each with
// an attempt for every server that the lists know for its host.
#pragma once

#include <span>

#include "nettrans/commands/command_engine.h"
#include "nettrans/commands/command_planner.h"
#include "nettrans/commands/serial_source.h"

namespace zenmo_network::detail {

class CallCounter;

// From any thread. INetwork tells what the operations do.
class UrlRequester {
 public:
  using Bytes = std::span<const uint8_t>;

  struct Request {
    std::string url;
    bool get = true;
    bool keep_alive = false;
    HttpPairs parameters;
    HttpPairs headers;
    Bytes body;
    const HttpUpload* upload = nullptr;
    nettrans::HttpStreamReceiver* observer = nullptr;
    uint64_t session_id = 0;
    int32_t timeout_ms = -1;  // of each attempt
  };

  // A command in a frame, to a server that the caller names.
  struct Command {
    bool get = false;
    bool keep_alive = false;
    uint64_t serial = 0;
    Bytes data;
    int32_t timeout_ms = -1;
    CommandCompletion completion;
  };

  // None is owned.
  UrlRequester(CommandEngine* engine, const CommandPlanner* planner, Servers* servers,
               SerialSource* serials, CallCounter* calls)
      : engine_(engine), planner_(planner), servers_(servers), serials_(serials), calls_(calls) {}

  // The operation's name goes into the log.
  zenmo::NetworkError NonblockingHttpRequest(const char* operation, const Request& request,
                                             HttpCompletion completion);
  zenmo::NetworkError SendHttpRequest(const Request& request, int32_t* http_status, void* reply,
                                      int32_t* reply_length, UrlChangedFn url_changed,
                                      void* context);
  zenmo::NetworkError NonblockingHttpWithHostPort(const std::string& host, int32_t port,
                                                  Command command);
  zenmo::NetworkError NonblockingHttpByCommand(int32_t filter_id, int32_t command_id,
                                               Command command);

  // Whether "/" of LOGIN_HOST answers through the proxy, with a status below 400. Waits.
  bool ProbeProxy(const ProxySettings& proxy, int32_t timeout_ms);

 private:
  // Null for a request that can't be sent.
  std::shared_ptr<CommandPackage> NewUrlPackage(const Request& request);
  std::shared_ptr<CommandPackage> NewPackage(uint32_t content, bool get, bool keep_alive,
                                             int32_t timeout_ms) const;
  void InitHttpTimeoutControl(const std::string& url, CommandPackage* package) const;
  zenmo::NetworkError Enqueue(std::shared_ptr<CommandPackage> package);

  CommandEngine* const engine_;
  const CommandPlanner* const planner_;
  Servers* const servers_;
  SerialSource* const serials_;
  CallCounter* const calls_;
};

}  // namespace zenmo_network::detail

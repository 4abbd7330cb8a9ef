// URLs that the service fetches, posts to and streams for its host.
//
// A request without "serialID" or "url" is dropped. Every other one ends once, also when the
// core refuses it: by a kHttpReply or, as a stream, by a kHttpStream with "action" 1 behind
// its pieces. Pieces wait in the channel's queue for a host that is slower than its server.
#pragma once

#include <stop_token>

#include "peerhost/commands/network/core_answer.h"
#include "peerhost/commands/topic.h"

namespace transfer {

class HttpRequests final : public Topic {
 public:
  using Topic::Topic;

  // Ends each stream at its next piece; other requests run out in the core, unheard.
  void Stop() override { stop_.request_stop(); }

  // By the core's own client, which also uploads files. It needs "msTimeout", and with
  // "blockReply" it is a stream.
  void HttpRequest(const Request& request);

  // By the curl pool or the URL request stack.
  void CurlGet(const Request& request);
  void CurlPost(const Request& request);
  void CurlPostData(const Request& request);
  void HttpStreamDownload(const Request& request);
  // Ends the HttpStreamDownload whose pieces have told that "download_task_id".
  void StopHttpRequest(const Request& request);

 private:
  struct BlockStream;
  // Gets the URL and the completion, and tells whether the core took them.
  using StartFn =
      std::function<zenmo::NetworkError(const std::string&, zenmo_network::HttpCompletion)>;

  void StartAndAnswer(const Request& request, const StartFn& start);
  void StartBlockStream(const Request& request);
  zenmo::NetworkError StartHttpRequest(const Request& request,
                                       nettrans::HttpStreamReceiver* receiver,
                                       zenmo_network::HttpCompletion completion);

  void HttpReply(int64_t serial, int32_t status, const CoreAnswer& answer);
  void OnBlock(const std::shared_ptr<BlockStream>& stream, int32_t offset, CoreAnswer block);
  void OnHttpStreamRecevie(int64_t serial, int32_t total_length, uint64_t task_id,
                           const CoreAnswer& piece);
  void OnHttpStreamDownloadFinished(int64_t serial, int32_t status, const CoreAnswer& end);

  std::stop_source stop_;
};

}  // namespace transfer

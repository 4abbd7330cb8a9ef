#include "peerhost/commands/network/http_requests.h"

#include "common/request_options.h"
#include "nettrans/include/http_upload.h"
#include "peerhost/commands/network/request_callback_sink.h"
#include "peerhost/records/json_fields.h"

namespace transfer {
namespace {

using zenmo::NetworkError;
using zenmo_network::HttpCompletion;

// The "action" of a stream's message.
enum StreamAction { kPiece = 0, kEnd = 1 };

bool IsComplete(const Request& request) {
  return request.Serial() && !request.String("url").empty();
}

int BodyMode(const Request& request) { return request.Integer("TransmissionType"); }

// The members of an object, sorted by name. What is no text becomes an empty one.
zenmo_network::HttpPairs Pairs(const Request& request, std::string_view key) {
  zenmo_network::HttpPairs pairs;
  const base::DictionaryValue* members;
  if (!request.json.GetDictionary(key, &members)) return pairs;
  for (const auto& [name, value] : *members) {
    value.GetAsString(&pairs.emplace_back(name, "").second);
  }
  return pairs;
}

// `answer` takes the status and a CoreAnswer.
template <class Function>
HttpCompletion ToCompletion(Function answer) {
  return [answer](NetworkError result, int32_t status, const uint8_t* data, int32_t length) {
    answer(status, CoreAnswer::Copy(result, data, length));
  };
}

base::DictionaryValue NewStreamMessage(int64_t serial, StreamAction action) {
  base::DictionaryValue message = NewMessage(C::kHttpStream);
  SetInt64Field(&message, "serialID", serial);
  message.SetInteger("action", action);
  return message;
}

}  // namespace

// How far a request with "blockReply" has come. Belongs to "listener".
struct HttpRequests::BlockStream {
  const int64_t serial;
  int32_t total_length = -1;
  int64_t received = 0;  // in the attempt under way
  int64_t sent = 0;
  bool ended = false;
};

void HttpRequests::HttpRequest(const Request& request) {
  if (!request.Limit("msTimeout")) return;
  if (request.Boolean("blockReply")) return StartBlockStream(request);
  StartAndAnswer(request, [&](const std::string&, HttpCompletion completion) {
    return StartHttpRequest(request, nullptr, std::move(completion));
  });
}

void HttpRequests::CurlGet(const Request& request) {
  StartAndAnswer(request, [&](const std::string& url, HttpCompletion completion) {
    return network().NonblockingCUrlGet(url, BodyMode(request), Pairs(request, "headers"),
                                        std::move(completion));
  });
}

void HttpRequests::CurlPost(const Request& request) {
  StartAndAnswer(request, [&](const std::string& url, HttpCompletion completion) {
    return network().NonblockingCUrlPost(url, Pairs(request, "queries"), Pairs(request, "headers"),
                                         BodyMode(request), std::move(completion));
  });
}

void HttpRequests::CurlPostData(const Request& request) {
  StartAndAnswer(request, [&](const std::string& url, HttpCompletion completion) {
    return network().NonblockingCUrlPostData(url, Pairs(request, "headers"), request.body.data(),
                                             request.body_size(), BodyMode(request),
                                             std::move(completion));
  });
}

void HttpRequests::HttpStreamDownload(const Request& request) {
  if (!IsComplete(request)) return;
  const int64_t serial = *request.Serial();
  const auto piece =
      session().ToListener(base::Bind(&HttpRequests::OnHttpStreamRecevie, this, serial));
  const auto end =
      session().ToListener(base::Bind(&HttpRequests::OnHttpStreamDownloadFinished, this, serial));
  const auto sink = zenmo::Make<RequestCallbackSink>(
      [piece, network = &network(), stop = stop_.get_token()](
          int32_t total_length, const uint8_t* data, int32_t size, uint64_t task_id) {
        if (stop.stop_requested()) return network->StopRequest(task_id);
        piece(total_length, task_id, CoreAnswer::Copy(NetworkError::kOk, data, size));
      },
      [end](int32_t result, int32_t status) {
        end(status, CoreAnswer{static_cast<NetworkError>(result)});
      });
  const NetworkError refusal =
      network().HttpStreamDownload(request.String("url"), /*method=*/0, BodyMode(request),
                                   Pairs(request, "headers"), sink.get());
  if (refusal != NetworkError::kOk) OnHttpStreamDownloadFinished(serial, 0, {refusal});
}

void HttpRequests::StopHttpRequest(const Request& request) {
  if (const auto id = request.Int64("download_task_id")) network().StopRequest(*id);
}

void HttpRequests::StartAndAnswer(const Request& request, const StartFn& start) {
  if (!IsComplete(request)) return;
  const int64_t serial = *request.Serial();
  const auto reply = session().ToListener(base::Bind(&HttpRequests::HttpReply, this, serial));
  const NetworkError refusal = start(request.String("url"), ToCompletion(reply));
  if (refusal != NetworkError::kOk) HttpReply(serial, 0, {refusal});
}

void HttpRequests::StartBlockStream(const Request& request) {
  if (!IsComplete(request)) return;
  const auto stream = std::make_shared<BlockStream>(*request.Serial());
  const auto block = session().ToListener(base::Bind(&HttpRequests::OnBlock, this, stream));
  const auto options = zenmo::Make<zenmo::RequestOptions>();
  options->Copy({
      .on_data =
          [block, network = &network(), stop = stop_.get_token()](
              int32_t offset, const uint8_t* data, int32_t length, int32_t, uint64_t key) {
            if (stop.stop_requested()) return network->CancelCommand(key);
            if (length > 0) block(offset, CoreAnswer::Copy(NetworkError::kOk, data, length));
          },
      .on_header = session().ToListener(
          [stream](uint64_t, int32_t, int32_t length) { stream->total_length = length; }),
  });
  const auto end = session().ToListener([this, stream](int32_t status, const CoreAnswer& answer) {
    stream->ended = true;
    OnHttpStreamDownloadFinished(stream->serial, status, answer);
  });
  const NetworkError refusal = StartHttpRequest(request, options.get(), ToCompletion(end));
  if (refusal != NetworkError::kOk) OnHttpStreamDownloadFinished(stream->serial, 0, {refusal});
}

NetworkError HttpRequests::StartHttpRequest(const Request& request,
                                            nettrans::HttpStreamReceiver* receiver,
                                            HttpCompletion completion) {
  zenmo_network::HttpUpload upload;
  request.json.GetString("uploadFile", &upload.path);
  upload.contentType = request.String("uploadFileContentType");
  const bool uploads = !upload.path.empty();
  return network().NonblockingHttpRequest(
      request.String("url"), !uploads && request.Boolean("isGetMethod", true),
      request.Boolean("keepAlive"), Pairs(request, "queries"), Pairs(request, "headers"),
      request.body, uploads ? &upload : nullptr, request.Integer("msTimeout"), receiver,
      /*session_id=*/0, std::move(completion));
}

void HttpRequests::HttpReply(int64_t serial, int32_t status, const CoreAnswer& answer) {
  base::DictionaryValue message = NewMessage(C::kHttpReply);
  SetInt64Field(&message, "serialID", serial);
  message.SetInteger("result", static_cast<int>(answer.result));
  message.SetInteger("responseCode", status);
  session().SendCommunicate(std::move(message), answer.body, answer.received);
}

void HttpRequests::OnBlock(const std::shared_ptr<BlockStream>& stream, int32_t offset,
                           CoreAnswer block) {
  // A block can come behind the end of a request that has timed out.
  if (stream->ended) return;
  // After a failed attempt the core begins again. Its offsets have only 32 bits.
  if (offset != static_cast<int32_t>(stream->received)) stream->received = offset;
  const int64_t known = stream->sent - stream->received;
  stream->received += std::ssize(block.body);
  if (stream->received <= stream->sent) return;
  if (known > 0) block.body.erase(0, known);
  stream->sent = stream->received;
  // It has no id by which a host could stop it.
  OnHttpStreamRecevie(stream->serial, stream->total_length, /*task_id=*/0, block);
}

void HttpRequests::OnHttpStreamRecevie(int64_t serial, int32_t total_length, uint64_t task_id,
                                       const CoreAnswer& piece) {
  base::DictionaryValue message = NewStreamMessage(serial, kPiece);
  message.SetInteger("content_total_length", total_length);
  SetInt64Field(&message, "download_task_id", static_cast<int64_t>(task_id));
  session().SendCommunicate(std::move(message), piece.body, piece.received);
}

void HttpRequests::OnHttpStreamDownloadFinished(int64_t serial, int32_t status,
                                                const CoreAnswer& end) {
  base::DictionaryValue message = NewStreamMessage(serial, kEnd);
  message.SetInteger("error_code", static_cast<int>(end.result));
  message.SetInteger("status_code", status);
  session().SendCommunicate(std::move(message), {}, end.received);
}

}  // namespace transfer

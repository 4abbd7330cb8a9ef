#include <gmock/gmock.h>

#include "common/http_stream_receiver.h"
#include "nettrans/include/http_upload.h"
#include "peerhost/testing/call_log.h"
#include "peerhost/testing/scripted_nettrans/silent_network.h"
#include "peerhost/testing/test_session.h"
#include "platform/base/encodings.h"

namespace transfer {
namespace {

using testing::ElementsAre;
using zenmo::NetworkError;
using zenmo_network::HttpCompletion;

std::string Text(const zenmo_network::HttpPairs& pairs) {
  std::string text;
  for (const auto& [name, value] : pairs) text += name + "=" + value + ";";
  return "[" + text + "]";
}

// Refuses all with 12, unless it is told to hold the request of its own client.
struct Network : zenmo_network::SilentNetwork {
  NetworkError NonblockingHttpRequest(const std::string& url, bool get, bool keep_alive,
                                      const HttpPairs& queries, const HttpPairs& headers,
                                      const std::string& body,
                                      const zenmo_network::HttpUpload* upload, int32_t limit,
                                      nettrans::HttpStreamReceiver* its_receiver,
                                      uint64_t session_id, HttpCompletion its_completion) override {
    log.Add(its_receiver ? "blocks" : "own", url, get, keep_alive, Text(queries), Text(headers),
            body, upload ? base::WideToUTF8(upload->path) + ":" + upload->contentType : "-", limit,
            session_id);
    if (!holds) return NetworkError::kBadUrl;
    receiver = its_receiver;
    completion.set_value(its_completion);
    return NetworkError::kOk;
  }
  NetworkError NonblockingCUrlGet(const std::string& url, int32_t mode, const HttpPairs& headers,
                                  HttpCompletion) override {
    log.Add("get", url, mode, Text(headers));
    return NetworkError::kBadUrl;
  }
  NetworkError NonblockingCUrlPost(const std::string& url, const HttpPairs& fields,
                                   const HttpPairs& headers, int32_t mode,
                                   HttpCompletion) override {
    log.Add("form", url, mode, Text(fields), Text(headers));
    return NetworkError::kBadUrl;
  }
  NetworkError NonblockingCUrlPostData(const std::string& url, const HttpPairs& headers,
                                       const void* data, int32_t length, int32_t mode,
                                       HttpCompletion) override {
    log.Add("post", url, mode, Text(headers), std::string(static_cast<const char*>(data), length));
    return NetworkError::kBadUrl;
  }
  NetworkError HttpStreamDownload(const std::string& url, int32_t method, int32_t mode,
                                  const HttpPairs& headers,
                                  zenmo_network::HttpStreamNotify*) override {
    log.Add("stream", url, method, mode, Text(headers));
    return NetworkError::kBadUrl;
  }
  void StopRequest(uint64_t id) override { log.Add("stop", id); }

  CallLog log;
  bool holds = false;
  std::promise<HttpCompletion> completion;
  scoped_refptr<nettrans::HttpStreamReceiver> receiver;  // set before it
};

class HttpRequestsTest : public testing::Test {
 protected:
  // The completion of a request that the core has taken.
  HttpCompletion Start(const std::string& members) {
    session_.Run([&] { network_->holds = true; });
    host_.Send(C::kHttpRequest, members);
    return network_->completion.get_future().get();
  }

  const scoped_refptr<Network> network_ = zenmo::Make<Network>();
  TestSession session_{{network_}};
  TestHost& host_ = session_.host();
};

TEST_F(HttpRequestsTest, PassTheirMembersOnAndEndWhenRefused) {
  const std::string refused = R"({"responseCode":0,"result":12,"serialID":"5","type":69})";
  const std::string end =
      R"({"action":1,"error_code":12,"serialID":"5","status_code":0,"type":79})";
  ExpectExchanges(
      host_, network_->log,
      {
          {C::kHttpRequest,
           R"({"serialID":"5","msTimeout":9,"url":"u"})",
           {"own u 1 0 [] [] body - 9 0"},
           {refused}},
          {C::kHttpRequest,
           R"({"serialID":"5","msTimeout":9,"url":"u","isGetMethod":false,"keepAlive":true,
           "queries":{"q.r":"1"},"headers":{"b":2,"a":"x"}})",
           {"own u 0 1 [q.r=1;] [a=x;b=;] body - 9 0"},
           {refused}},
          {C::kHttpRequest,
           R"({"serialID":"5","msTimeout":9,"url":"u","isGetMethod":true,"uploadFile":"f",
           "uploadFileContentType":"t"})",
           {"own u 0 0 [] [] body f:t 9 0"},
           {refused}},
          {C::kHttpRequest,
           R"({"serialID":"5","msTimeout":9,"url":"u","blockReply":true})",
           {"blocks u 1 0 [] [] body - 9 0"},
           {end}},
          {C::kHttpRequest, R"({"serialID":"5","url":"u"})", {}},
          {C::kHttpRequest, R"({"serialID":"5","msTimeout":9,"blockReply":true})", {}},

          {C::kCurlGet,
           R"({"serialID":"5","url":"u","TransmissionType":2,"headers":["a"]})",
           {"get u 2 []"},
           {refused}},
          {C::kCurlGet, R"({"serialID":"5","url":""})", {}},
          {C::kCurlPost,
           R"({"serialID":"5","url":"u","queries":{"q":"1"},"headers":{"h":"2"}})",
           {"form u 0 [q=1;] [h=2;]"},
           {refused}},
          {C::kCurlPostData,
           R"({"serialID":"5","url":"u","TransmissionType":3,"headers":{"h":"2"}})",
           {"post u 3 [h=2;] body"},
           {refused}},
          {C::kCurlPostData, R"({"serialID":5,"url":"u"})", {}},

          {C::kHttpStreamDownload,
           R"({"serialID":"5","url":"u","TransmissionType":1,"headers":{"h":"2"}})",
           {"stream u 0 1 [h=2;]"},
           {end}},
          {C::kHttpStreamDownload, R"({"url":"u"})", {}},
          {CC::kStopHttpRequest, R"({"download_task_id":"4294967297"})", {"stop 4294967297"}},
          {CC::kStopHttpRequest, R"({"download_task_id":"12abc"})", {}},
      });
}

TEST_F(HttpRequestsTest, BlocksSendNoByteTwiceAndNoneBehindTheEnd) {
  const HttpCompletion complete =
      Start(R"({"serialID":"5","msTimeout":9,"url":"u","blockReply":true})");
  const auto arrive = [&](int32_t offset, int32_t length) {
    const auto* file = reinterpret_cast<const uint8_t*>("0123456789x");
    network_->receiver->OnData(offset, file + offset, length, 99, 1);
  };
  network_->receiver->OnResponseHeader(1, 0, 200, 10);
  arrive(0, 5);
  arrive(5, -1);  // it breaks off, and the next attempt begins
  arrive(0, 3);
  arrive(3, 4);
  arrive(7, 3);
  arrive(10, 0);
  complete(NetworkError::kOk, 200, nullptr, 0);
  arrive(10, 1);

  for (const char* bytes : {"01234", "56", "789"}) {
    const TestHost::Answer piece = host_.Await(C::kHttpStream);
    EXPECT_EQ(
        piece.text,
        R"({"action":0,"content_total_length":10,"download_task_id":"0","serialID":"5","type":79})");
    EXPECT_EQ(piece.body, bytes);
  }
  EXPECT_THAT(
      host_.Rest(),
      ElementsAre(R"({"action":1,"error_code":0,"serialID":"5","status_code":200,"type":79})"));
}

TEST_F(HttpRequestsTest, AnAnswerTooLargeForTheChannelFailsWithoutItsBody) {
  const HttpCompletion complete = Start(R"({"serialID":"5","msTimeout":9,"url":"u"})");
  constexpr int32_t kLargest = 127 << 20;
  const std::vector<uint8_t> body(kLargest + 1);
  complete(NetworkError::kOk, 200, body.data(), kLargest + 1);
  const TestHost::Answer answer = host_.Await(C::kHttpReply);
  EXPECT_EQ(answer.text, R"({"responseCode":200,"result":9,"serialID":"5","type":69})");
  EXPECT_EQ(answer.body.size(), 0u);
#ifndef ZENMO_SANITIZED  // its copies would take gigabytes there
  complete(NetworkError::kOk, 200, body.data(), kLargest);
  EXPECT_EQ(host_.Await(C::kHttpReply).body.size(), size_t{kLargest});
#endif
}

}  // namespace
}  // namespace transfer

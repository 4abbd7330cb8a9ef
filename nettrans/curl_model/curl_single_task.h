// One transfer of the curl pool: a request at the first of its servers.
#pragma once

#include <optional>
#include <span>

#include "nettrans/curl_model/curl_task_request.h"
#include "nettrans/include/http_quality.h"
#include "platform/base/time.h"
#include "platform/net/curl.h"

namespace zenmo_network::detail {

struct CurlOutcome {
  CURLcode result = CURLE_OK;
  int32_t status = 0;
  std::vector<uint8_t> body;                  // only that of a status of 2xx
  std::optional<NetQualityStatData> quality;  // none when no transfer began
};

// Belongs to one task thread.
class SingleTaskData {
 public:
  explicit SingleTaskData(CurlTaskRequest request) : request_(std::move(request)) {}
  SingleTaskData(const SingleTaskData&) = delete;
  SingleTaskData& operator=(const SingleTaskData&) = delete;

  // The handle, which has the task for its CURLINFO_PRIVATE. Null for a POST in an
  // unknown body mode, and without memory.
  CURL* CreateEasy();
  CURL* easy() const { return easy_.get(); }
  CurlTaskRequest& request() { return request_; }

  // Lets a download that paused for its receiver go on, when there is room again.
  CURLcode Resume();
  // Once, at the end of the transfer.
  CurlOutcome OnComplete(CURLcode result);

 private:
  const CurlServerEntry& server() const { return request_.servers.front(); }
  bool is_https() const { return request_.scheme == "https"; }

  void SetUrl();
  void AppendRequestHeaders();
  void SetUpGet();
  bool SetUpPost();
  void SetUpReceiving();

  static size_t OnWrite(char* bytes, size_t, size_t size, void* task);
  size_t Receive(std::span<const uint8_t> bytes);

  CurlTaskRequest request_;
  std::string encoded_body_;
  curl::StringList header_lines_;
  curl::StringList connect_to_;
  curl::Easy easy_;  // refers to the members above

  base::Time start_time_;
  std::vector<uint8_t> received_;
  bool paused_ = false;
};

}  // namespace zenmo_network::detail

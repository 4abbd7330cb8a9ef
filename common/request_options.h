// The options of one HTTP request, as values and callbacks.
//
//   auto options = zenmo::Make<zenmo::RequestOptions>();
//   options->Copy({.range_start = 100, .on_data = [](...) { ... }});
//
// A request that is given options is streamed: its completion gets no body.
#pragma once

#include <functional>

#include "common/http_stream_receiver.h"
#include "common/unknown.h"

namespace zenmo {

// HttpStreamReceiver tells what each one means, and which thread calls it.
class RequestOptions : public Implements<nettrans::HttpStreamReceiver> {
 public:
  struct Values {
    int32_t block_size = 0;
    bool header_reported = false;
    int32_t range_start = -1;
    int32_t range_length = -1;
    bool capital_range_unit = false;

    std::function<void(int32_t offset, const uint8_t* data, int32_t length, int32_t total,
                       uint64_t key)>
        on_data = {};
    std::function<void(uint64_t key, int32_t status, int32_t content_length)> on_header = {};
    std::function<void()> on_connect_failed = {};
    std::function<void()> on_timeout = {};
    std::function<void()> on_receive_error = {};
    std::function<void(int32_t error, int32_t status)> on_request_failed = {};
    std::function<void(const std::string& url, const std::string& address, int32_t status)>
        on_failed_url = {};
  };

  // Not while a request uses the object.
  void Copy(Values values) { values_ = std::move(values); }

  int32_t GetBlockSize() override { return values_.block_size; }
  bool IsHeaderReported() override { return values_.header_reported; }
  int32_t GetRangeStart() override { return values_.range_start; }
  int32_t GetRangeLength() override { return values_.range_length; }
  bool UseCapitalRangeUnit() override { return values_.capital_range_unit; }

  void OnData(int32_t offset, const uint8_t* data, int32_t length, int32_t total,
              uint64_t key) override {
    if (values_.on_data) values_.on_data(offset, data, length, total, key);
  }
  void OnResponseHeader(uint64_t key, int32_t, int32_t status, int32_t content_length) override {
    if (values_.on_header) values_.on_header(key, status, content_length);
  }
  void OnConnectFailed() override {
    if (values_.on_connect_failed) values_.on_connect_failed();
  }
  void OnTimeout() override {
    if (values_.on_timeout) values_.on_timeout();
  }
  void OnReceiveError() override {
    if (values_.on_receive_error) values_.on_receive_error();
  }
  void OnRequestFailed(int32_t error, int32_t status) override {
    if (values_.on_request_failed) values_.on_request_failed(error, status);
  }
  void OnFailedUrl(const std::string& url, const std::string& address, int32_t status) override {
    if (values_.on_failed_url) values_.on_failed_url(url, address, status);
  }

 private:
  Values values_;
};

}  // namespace zenmo

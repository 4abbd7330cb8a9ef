// Hands what the network core tells of a streamed download to two callbacks.
#pragma once

#include <functional>

#include "common/unknown.h"
#include "nettrans/include/http_stream_notify.h"

namespace transfer {

// Called on a thread of the core. A callback may be empty.
class RequestCallbackSink final : public zenmo::Implements<zenmo_network::HttpStreamNotify> {
 public:
  using DataFn = std::function<void(int32_t total_length, const uint8_t* data, int32_t size,
                                    uint64_t request_id)>;
  using FinishFn = std::function<void(int32_t result, int32_t http_status)>;

  RequestCallbackSink(DataFn on_data, FinishFn on_finished)
      : on_data_(std::move(on_data)), on_finished_(std::move(on_finished)) {}

  void OnData(int32_t total_length, const uint8_t* data, int32_t size,
              uint64_t request_id) override {
    if (on_data_) on_data_(total_length, data, size, request_id);
  }
  void OnFinished(int32_t result, int32_t http_status) override {
    if (on_finished_) on_finished_(result, http_status);
  }

 private:
  const DataFn on_data_;
  const FinishFn on_finished_;
};

}  // namespace transfer

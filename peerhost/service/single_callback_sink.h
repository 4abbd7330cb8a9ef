// Hands the network core's record of each HTTP attempt to a callback.
#pragma once

#include <functional>

#include "common/unknown.h"
#include "nettrans/include/http_quality.h"

namespace transfer {

// Called on any thread of the core. The callback may be empty.
class SingleCallbackSink final : public zenmo::Implements<IHttpQualityObserver> {
 public:
  using Callback = std::function<void(const zenmo_network::NetQualityStatData&)>;

  explicit SingleCallbackSink(Callback callback) : callback_(std::move(callback)) {}

  void OnRequestQuality(const zenmo_network::NetQualityStatData& quality) override {
    if (callback_) callback_(quality);
  }

 private:
  const Callback callback_;
};

}  // namespace transfer

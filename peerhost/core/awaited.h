// What another thread will deliver to a job, unless the job is stopped first.
//
//   const Awaited<uint32_t> address;
//   network->ResolveHost(name, [address](uint32_t ip) { address.Deliver(ip); });
//   const std::optional<uint32_t> ip = address.Wait(stop);
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>

namespace transfer {

// A copy stands for the same value, and may outlive the job.
template <class T>
class Awaited {
 public:
  // Once, from any thread.
  void Deliver(T value) const {
    std::lock_guard hold(shared_->mutex);
    shared_->value = std::move(value);
    shared_->changed.notify_all();
  }

  // Takes the value. None as soon as the job is stopped, even when there is one.
  std::optional<T> Wait(const std::stop_token& stop) const {
    std::unique_lock hold(shared_->mutex);
    shared_->changed.wait(hold, stop, [this] { return shared_->value.has_value(); });
    if (stop.stop_requested()) return std::nullopt;
    return std::move(shared_->value);
  }

 private:
  struct Shared {
    std::mutex mutex;
    std::condition_variable_any changed;
    std::optional<T> value;
  };
  const std::shared_ptr<Shared> shared_ = std::make_shared<Shared>();
};

}  // namespace transfer

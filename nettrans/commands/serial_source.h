// The 64-bit serials that tie replies to commands: a counter above, the user below.
#pragma once

#include <atomic>
#include <cstdint>

namespace zenmo_network::detail {

// From any thread.
class SerialSource {
 public:
  uint32_t user_id() const { return user_id_; }
  void set_user_id(uint32_t user_id) { user_id_ = user_id; }

  // The first one has 2 above. A user id with its top bit set counts as negative
  // and so lowers the upper half by one.
  uint64_t Next() {
    const int32_t user = static_cast<int32_t>(user_id_.load());
    return (static_cast<uint64_t>(++counter_) << 32) + static_cast<uint64_t>(int64_t{user});
  }

 private:
  std::atomic<uint32_t> user_id_{0};
  std::atomic<uint32_t> counter_{1};
};

}  // namespace zenmo_network::detail

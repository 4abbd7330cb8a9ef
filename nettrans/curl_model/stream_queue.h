// The bytes of a download on their way from its task thread to its receiver. They are
// gathered in large blocks, which are used again.
#pragma once

#include <cstdint>
#include <deque>
#include <mutex>
#include <span>
#include <vector>

namespace zenmo_network::detail {

// One thread writes and one reads.
class StreamQueue {
 public:
  using Block = std::vector<uint8_t>;

  // The writer's. False, with nothing taken, while more than 4 MiB wait.
  bool Write(std::span<const uint8_t> bytes, int32_t total_length);
  // Whether a writer that was refused should go on.
  bool HasRoom() const;
  bool was_written() const;
  // True when bytes wait and the reader doesn't know: it is to be woken then.
  bool ShouldWakeReader();

  // The reader's. An empty block when nothing waits: it will be woken for more.
  Block Read(int32_t* total_length);
  // Takes a block back. True when a writer that was refused is to be woken.
  bool Recycle(Block block);

 private:
  static constexpr size_t kBlockSize = 256 << 10;
  static constexpr size_t kMostWaiting = 4 << 20;

  mutable std::mutex mutex_;
  std::deque<Block> waiting_;
  std::vector<Block> spare_;
  size_t waiting_bytes_ = 0;  // with the block that the reader has
  int32_t total_length_ = 0;
  bool was_written_ = false;
  bool writer_waits_ = false;
  bool reader_awake_ = false;
};

}  // namespace zenmo_network::detail

/*
 * Runs a ring of slots, each with its own decoder and thread. Decode hands a frame to the current
 * slot, moves on and waits for the slot it arrives at, which was filled seven calls before; this
 * keeps the order. Two events pass a slot's buffers back and forth between caller and worker.
 */
#include "playcore/formats/dsd/dst/dst_decoder_pool.h"

#include <cstring>
#include <system_error>
#include <utility>

#include "playcore/common/structured_exception.h"
#include "playcore/formats/dsd/dsd_bytes.h"

namespace playcore {

int DstDecoderPool::Start(int channels, int dsd_rate) {
  for (Slot& slot : slots_) {
    slot.channels = channels;
    slot.rate_factor = dsd_rate / 44100;
    // Bits a second / 8 / 75: 2,822,400 / 600 = 4704 bytes a channel.
    slot.frame_size = channels * (dsd_rate / 600);
    if (slot.decoder.init(slot.channels, slot.rate_factor) != 0) return -1;
    try {
      slot.worker = std::thread(&Slot::Run, &slot);
    } catch (const std::system_error&) {
      return -1;
    }
  }
  return 0;
}

DstDecoderPool::~DstDecoderPool() {
  // One empty call per slot collects every frame under way, so no worker still reads `input` when
  // it becomes null.
  for (int i = 0; i < kSlots; ++i) Decode(nullptr, 0, nullptr);
  for (Slot& slot : slots_) {
    if (!slot.worker.joinable()) continue;
    slot.input = nullptr;
    slot.start.Signal();
    slot.worker.join();
  }
}

uint8_t* DstDecoderPool::Decode(const uint8_t* input, int length, uint8_t* output) {
  Slot& slot = slots_[current_];
  if (length > 0) {
    slot.input = input;
    slot.length = length;
    slot.output = output;
    slot.frame_number = frame_counter_;
    slot.in_use = true;
    slot.start.Signal();
  }
  ++frame_counter_;
  current_ = (current_ + 1) % kSlots;

  Slot& oldest = slots_[current_];
  if (!std::exchange(oldest.in_use, false)) return nullptr;
  oldest.done.Wait();
  return oldest.output;
}

void DstDecoderPool::Slot::Run() {
  TranslateFaultsOfThisThread(true);
  for (start.Wait(); input; start.Wait()) {
    // A damaged frame may stop halfway without an exception; the rest then stays silent.
    std::memset(output, kDsdSilence, frame_size);
    try {
      decoder.decode(input, output, length, frame_number);
    } catch (...) {
      std::memset(output, kDsdSilence, frame_size);
      // A fault may have left the old decoder half changed.
      decoder = DstFrameDecoder();
      decoder.init(channels, rate_factor);
    }
    done.Signal();
  }
}

}  // namespace playcore

// Keeps the last moments of sound for a host that draws or analyses them, and
// changes nothing in it. The host makes one and adds it to its DSPManager.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "dsp/include/dsp_plugin.h"
#include "platform/base/lock.h"

namespace dsp {
class PCMBlockRing;
}

// The sound is kept in the blocks in which it came, oldest first. The public
// operations are for the host's threads, any of them, while the player's audio
// thread fills the ring. It waits for a reader at a flush and just after it only:
// any other block that comes during a read is lost, and counts as a gap before
// the next one.
//
// Until the first block after construction or a flush the sample rate isn't
// known; rate and times are then 0. That block also sets the ring's capacity to
// about a second, at most 40 blocks.
class __attribute__((visibility("default"))) PCMBufferPlugin : public DSPPlugin {
 public:
  class CallbackDelegate {
   public:
    // On the audio thread: the stream was reset.
    virtual void OnFlush() = 0;

   protected:
    ~CallbackDelegate() = default;
  };

  PCMBufferPlugin();
  ~PCMBufferPlugin() override;

  bool Config(HWND parent) override;
  const wchar_t* GetName() override;
  const wchar_t* GetDllPath() override;
  ZDSPType GetDspType() const override;

  // A block's interleaved samples; 0 is the oldest, and the index begins anew
  // behind the last. Null without blocks. The array stays readable until the
  // plug-in is unloaded or gone, but later blocks are written over it: copy what
  // has to last.
  float* GetBuffer(unsigned int index, int* channels, int* frames) const;
  // Copies one channel from `offset` frames after the oldest on. Nothing, and 0,
  // when fewer frames than `count` are buffered. When gaps leave less than that,
  // it returns one less than it copied.
  int GetSampleDatas(float* out, int channel, int offset, int count) const;

  // In blocks: how many there are, and how many there may be.
  int GetBufferedSize() const;
  int GetBufferAmount() const;
  // The first keeps the blocks that are too many, the second drops the oldest.
  void SetBufferAmount(int blocks);
  void ResizeBuffer(int blocks);
  void EmptyBufferedData();

  // In frames, gaps included.
  int GetBufferedSamples() const;
  // In seconds.
  float GetBufferTime() const;
  float GetPassedTimeAfterFlush() const;
  float GetTimeScale() const;
  // Blocks that arrive in a second.
  float GetAmountPerSecond() const;
  int GetSampleRate() const;

  // Frames since the last flush or reset.
  long long GetReceivedSamples() const;
  void ResetReceivedSamples();

  // Whether blocks record their peaks.
  void EnableMaxMinValues(bool enable);
  // Null removes it. Once this returns, the old one isn't called any more.
  void SetCallbackDelegate(CallbackDelegate* delegate);

 protected:
  void flush() override;
  bool load() override;
  bool unLoad() override;
  int process(void* data, int channels, int frames, int bits_per_sample, int sample_rate) override;

 private:
  mutable base::Lock ring_lock_;
  const std::unique_ptr<dsp::PCMBlockRing> ring_;
  std::atomic<int64_t> received_frames_{0};
  std::atomic<int> sample_rate_{0};
  std::atomic<bool> keep_peaks_{true};
  int gap_frames_ = 0;  // the audio thread's own

  base::Lock delegate_lock_;
  CallbackDelegate* delegate_ = nullptr;
};

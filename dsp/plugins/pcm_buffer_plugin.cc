/*
 * Passes sound through untouched and copies its latest blocks into a ring that other threads can
 * read. To push, process only tries the lock: when a reader has it, the block is skipped and its
 * length becomes part of the gap before the next one. flush empties the ring and forgets the
 * sample rate, which makes the next process choose the capacity again. One thread may take the
 * ring's lock more than once, and some getters rely on that.
 */
#include "dsp/include/pcm_buffer_plugin.h"

#include <algorithm>

#include "dsp/plugins/pcm_block_ring.h"

namespace {

constexpr int kMaxBlocks = 40;
constexpr int kShortestBlock = 1024;
constexpr float kMaxPerSecond = 50;  // before the ring is full

}  // namespace

PCMBufferPlugin::PCMBufferPlugin() : ring_(std::make_unique<dsp::PCMBlockRing>()) {}
PCMBufferPlugin::~PCMBufferPlugin() = default;

bool PCMBufferPlugin::Config(HWND) { return false; }
const wchar_t* PCMBufferPlugin::GetName() { return L"PCM Buffer"; }
const wchar_t* PCMBufferPlugin::GetDllPath() { return L""; }
ZDSPType PCMBufferPlugin::GetDspType() const { return kDspFloat; }

bool PCMBufferPlugin::load() { return true; }

bool PCMBufferPlugin::unLoad() {
  base::AutoLock hold(ring_lock_);
  ring_->Clear();
  return true;
}

int PCMBufferPlugin::process(void* data, int channels, int frames, int, int sample_rate) {
  if (frames <= 0) return frames;
  if (sample_rate_ <= 0) {
    base::AutoLock hold(ring_lock_);
    // About a second of sound: 4096 frames at 44100 Hz give 10 + 1 = 11 blocks, while 1024 or
    // fewer give 44, cut to 40. This replaces a capacity set before the first block.
    ring_->Resize(std::min(sample_rate / std::max(frames, kShortestBlock) + 1, kMaxBlocks));
  }
  sample_rate_ = sample_rate;
  received_frames_ += frames;
  if (!ring_lock_.Try()) {
    gap_frames_ += frames;
    return frames;
  }
  base::AutoLock hold(ring_lock_);  // a second time, to let go of it by itself
  ring_lock_.Release();
  ring_->Push(static_cast<float*>(data), channels, frames, gap_frames_, keep_peaks_);
  gap_frames_ = 0;
  return frames;
}

void PCMBufferPlugin::flush() {
  received_frames_ = 0;
  gap_frames_ = 0;
  sample_rate_ = 0;
  EmptyBufferedData();
  base::AutoLock hold(delegate_lock_);
  if (delegate_) delegate_->OnFlush();
}

float* PCMBufferPlugin::GetBuffer(unsigned int index, int* channels, int* frames) const {
  base::AutoLock hold(ring_lock_);
  std::vector<dsp::PCMBlock>& blocks = ring_->blocks();
  if (blocks.empty()) return nullptr;
  // The index wraps over all entries, those that wait to be filled included. The caller reads the
  // array after the lock is gone: its memory stays until Clear or the end, but a later Push may
  // write new sound into it.
  dsp::PCMBlock& block = blocks[index % blocks.size()];
  if (channels) *channels = block.channels;
  if (frames) *frames = block.frames;
  return block.samples.data();
}

int PCMBufferPlugin::GetSampleDatas(float* out, int channel, int offset, int count) const {
  base::AutoLock hold(ring_lock_);
  return ring_->ReadChannel(out, channel, offset, count);
}

int PCMBufferPlugin::GetBufferedSize() const {
  base::AutoLock hold(ring_lock_);
  return ring_->filled();
}

int PCMBufferPlugin::GetBufferAmount() const {
  base::AutoLock hold(ring_lock_);
  return ring_->capacity();
}

void PCMBufferPlugin::SetBufferAmount(int blocks) {
  base::AutoLock hold(ring_lock_);
  ring_->set_capacity(blocks);
}

void PCMBufferPlugin::ResizeBuffer(int blocks) {
  base::AutoLock hold(ring_lock_);
  ring_->Resize(blocks);
}

void PCMBufferPlugin::EmptyBufferedData() {
  base::AutoLock hold(ring_lock_);
  ring_->Empty();
}

int PCMBufferPlugin::GetBufferedSamples() const {
  base::AutoLock hold(ring_lock_);
  return ring_->BufferedFrames();
}

float PCMBufferPlugin::GetBufferTime() const {
  // flush can set the rate to 0 in between, so the test and the division use one copy.
  const int rate = sample_rate_;
  return rate > 0 ? static_cast<float>(GetBufferedSamples()) / rate : 0;
}

float PCMBufferPlugin::GetPassedTimeAfterFlush() const {
  const int rate = sample_rate_;
  return rate > 0 ? static_cast<float>(received_frames_) / rate : 0;
}

float PCMBufferPlugin::GetTimeScale() const { return 1; }

float PCMBufferPlugin::GetAmountPerSecond() const {
  base::AutoLock hold(ring_lock_);
  const float seconds = GetBufferTime();
  if (seconds <= 0) return 0;
  const float amount = ring_->filled() / seconds;
  // Two blocks of 441 frames at 44100 Hz last 0.02 s and make 100 per second, which is cut to 50
  // until the ring is full.
  return ring_->filled() < ring_->capacity() ? std::min(amount, kMaxPerSecond) : amount;
}

int PCMBufferPlugin::GetSampleRate() const { return sample_rate_; }

long long PCMBufferPlugin::GetReceivedSamples() const { return received_frames_; }
void PCMBufferPlugin::ResetReceivedSamples() { received_frames_ = 0; }

void PCMBufferPlugin::EnableMaxMinValues(bool enable) { keep_peaks_ = enable; }

void PCMBufferPlugin::SetCallbackDelegate(CallbackDelegate* delegate) {
  // OnFlush runs under this lock, so once a call from another thread returns, the old delegate
  // isn't used any more.
  base::AutoLock hold(delegate_lock_);
  delegate_ = delegate;
}

// A source filter for tests, in the place of file, splitter and decoder.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstring>
#include <thread>

#include "platform/graph/base_output_pin.h"

// Sends 16-bit stereo at 44100 Hz in which every frame tells its own number:
// the left channel its low 16 bits, the right one the others. It seeks as a
// splitter does, and its thread lives from Pause to Stop.
class TestSource : public zenmo::ImplementsOn<base_classes_port::BaseFilter, IMediaSeeking> {
 public:
  static constexpr int kRate = 44100;

  // Rounds down: frame 1 is 10000000 / 44100 = 226 units.
  static REFERENCE_TIME TimeOf(int64_t frame) { return frame * kUnitsPerSecond / kRate; }
  // Adding half a second's units rounds to the nearest frame and so undoes the rounding of TimeOf:
  // 226 gives 14966600 / 10000000 = 1, where plain division would give 0.
  static int64_t FrameAt(REFERENCE_TIME time) {
    return (time * kRate + kUnitsPerSecond / 2) / kUnitsPerSecond;
  }
  static uint32_t Frame(int64_t number) { return static_cast<uint32_t>(number); }

  // By default a sample holds 44100 / 20 = 2205 frames, a twentieth of a second.
  explicit TestSource(int64_t frames, int frames_in_sample = kRate / 20)
      : ImplementsOn("Test source", nullptr, &lock_, GUID_NULL, nullptr),
        frames_(frames),
        frames_in_sample_(frames_in_sample) {}
  // The thread uses the members, so it must be gone before they are; destroying a joinable
  // std::thread would also end the process.
  ~TestSource() override { StopThread(); }

  int GetPinCount() override { return 1; }
  base_classes_port::BasePin* GetPin(int index) override { return index == 0 ? &pin_ : nullptr; }

  HRESULT Pause() override {
    const HRESULT result = BaseFilter::Pause();
    // A thread that has sent everything is still joinable, so pausing again neither starts a
    // second one nor repeats the data.
    if (SUCCEEDED(result) && !thread_.joinable()) StartThread();
    return result;
  }
  HRESULT Stop() override {
    StopThread();
    return BaseFilter::Stop();
  }

  // Lets every seek end where the sample begins that holds the target, as most
  // containers do: what lies before the target has negative times.
  void set_seeks_to_samples() { seeks_to_samples_ = true; }

  HRESULT SetPositions(LONGLONG* current, DWORD current_flags, LONGLONG* stop,
                       DWORD stop_flags) override {
    // Send reads stop_ once, at its start, so a new stop without a new position has no effect on a
    // thread already running.
    if (stop_flags) stop_ = *stop;
    if (!current_flags) return S_OK;
    // While stopped, a seek only records the target. Otherwise the old thread is joined before
    // target_ changes, because Send reads it more than once and must see one value.
    const bool restart = thread_.joinable();
    StopThread();
    target_ = *current;
    if (restart) StartThread();
    return S_OK;
  }
  HRESULT GetDuration(LONGLONG* out) override {
    *out = TimeOf(frames_);
    return S_OK;
  }
  HRESULT GetStopPosition(LONGLONG* out) override {
    *out = stop_ < 0 ? TimeOf(frames_) : stop_.load();
    return S_OK;
  }

  static MediaType Type() {
    MediaType type;
    type.major_type = MEDIATYPE_Audio;
    type.subtype = MEDIASUBTYPE_PCM;
    type.format_type = FORMAT_WaveFormatEx;
    *type.AllocateFormat<WAVEFORMATEX>() = {WAVE_FORMAT_PCM, 2, kRate, kRate * 4, 4, 16, 0};
    return type;
  }

 private:
  class Pin : public base_classes_port::BaseOutputPin {
   public:
    explicit Pin(TestSource* source)
        : BaseOutputPin("Test source pin", source, &source->lock_, nullptr, L""), source_(source) {}

    HRESULT CheckMediaType(const MediaType* type) override {
      return *type == Type() ? S_OK : S_FALSE;
    }
    HRESULT GetMediaType(int position, MediaType* out) override {
      if (position > 0) return VFW_S_NO_MORE_ITEMS;
      *out = Type();
      return S_OK;
    }
    HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override {
      // Each buffer holds one full sample at 4 bytes a frame, by default 2205 * 4 = 8820 bytes.
      requested->count = 4;
      requested->size = source_->frames_in_sample_ * 4;
      AllocatorProperties actual;
      return allocator->SetProperties(requested, &actual);
    }

   private:
    TestSource* const source_;
  };

  void StartThread() {
    // Must precede the new thread, which would otherwise see the flag of the last stop and return
    // at once.
    cancelled_ = false;
    thread_ = std::thread(&TestSource::Send, this);
  }
  void StopThread() {
    if (!thread_.joinable()) return;
    // The order matters: the flag stops the loop, the flush frees a thread blocked downstream, and
    // the flush ends only after the join, so that no old sample can follow it.
    cancelled_ = true;
    pin_.DeliverBeginFlush();
    thread_.join();
    pin_.DeliverEndFlush();
  }

  void Send() {
    pin_.DeliverNewSegment(target_, TimeOf(frames_), 1.0);
    const int64_t end = stop_ < 0 ? frames_ : std::min(frames_, FrameAt(stop_));
    const int64_t first = FrameAt(target_);
    // With 2205 frames in a sample and a target at frame 5000, this is 5000 % 2205 = 590: sending
    // begins at frame 4410, about 13 ms before the target.
    const int64_t early = seeks_to_samples_ ? first % frames_in_sample_ : 0;
    for (int64_t frame = first - early; frame < end; frame += frames_in_sample_) {
      if (cancelled_) return;
      scoped_refptr<IMediaSample> sample;
      if (FAILED(pin_.GetDeliveryBuffer(sample.Receive()))) return;
      // The last sample may be shorter, so as not to pass the end.
      const int count = static_cast<int>(std::min<int64_t>(frames_in_sample_, end - frame));
      BYTE* data;
      sample->GetPointer(&data);
      for (int i = 0; i < count; ++i) {
        const uint32_t value = Frame(frame + i);
        // In little-endian order the low 16 bits land in the left channel and the high ones in the
        // right.
        std::memcpy(data + 4 * i, &value, sizeof(value));
      }
      sample->SetActualDataLength(4 * count);
      // Times count from the target, not from the start of the file; frames before it come out
      // negative.
      const REFERENCE_TIME start = TimeOf(frame - first), stop = TimeOf(frame - first + count);
      sample->SetTime(&start, &stop);
      // S_FALSE ends the thread as a failure does, and in neither case is an end of stream sent.
      if (pin_.Deliver(sample.get()) != S_OK) return;
    }
    pin_.DeliverEndOfStream();
  }

  base::Lock lock_;
  const int64_t frames_;
  const int frames_in_sample_;
  std::atomic<bool> seeks_to_samples_{false};
  Pin pin_{this};
  std::atomic<REFERENCE_TIME> target_{0};
  // Negative means that no stop was set, and the end of the data counts instead.
  std::atomic<REFERENCE_TIME> stop_{-1};
  std::atomic<bool> cancelled_{false};
  // Joinable from StartThread until StopThread, even after Send has returned; Pause and
  // SetPositions take that as the sign that the source is streaming.
  std::thread thread_;
};

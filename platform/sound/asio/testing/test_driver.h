// An ASIO driver of any kind, whose buffers a test switches by hand.
#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <vector>

#include "platform/sound/asio/asio_driver.h"

namespace sound {

//   auto driver = std::make_shared<TestDriver>();
//   const int index = AddAsioDriver(L"Test driver", driver);
class TestDriver : public AsioDriver {
 public:
  // Any thread may change these; they count from the next set-up.
  std::atomic<ASIOSampleType> type{ASIOSTInt16LSB};
  std::atomic<int> buffer_size{512};
  std::atomic<int> outputs{2};
  std::atomic<bool> present{true};
  std::atomic<int> failing_starts{0};  // so many of the next ones

  // What the host has done.
  std::atomic<int> set_ups{0};
  std::atomic<bool> running{false};
  std::atomic<ASIOIoFormatType> io_format{kASIOPCMFormat};

  // What the host fills into each buffer that it has created; nothing while stopped. The two
  // halves go through the two kinds of callback.
  std::vector<std::string> Switch() {
    std::lock_guard hold(mutex_);
    if (!running) return {};
    half_ ^= 1;
    for (auto& buffer : buffers_[half_]) buffer.assign(buffer.size(), '?');
    ASIOTime time;
    if (half_ == 0) callbacks_->bufferSwitch(0);
    if (half_ == 1) callbacks_->bufferSwitchTimeInfo(&time, 1);
    std::vector<std::string> filled;
    for (const auto& buffer : buffers_[half_]) filled.emplace_back(buffer.begin(), buffer.end());
    return filled;
  }
  // These two need buffers.
  int Send(int selector, int value = 0) { return callbacks_->asioMessage(selector, value); }
  void ChangeRate(double rate) { callbacks_->sampleRateDidChange(rate_ = rate); }

  bool init() override { return present; }
  ASIOError future(ASIOFutureSelector, ASIOIoFormatType format) override {
    io_format = format;  // its type stays, as that of a driver that doesn't know the call
    return ASE_OK;
  }
  ASIOError getChannels(int* in, int* out) override {
    *in = 0;
    return Tell(outputs, out);
  }
  ASIOError canSampleRate(double) override { return ASE_OK; }
  ASIOError getSampleRate(double* rate) override { return Tell(rate_, rate); }
  ASIOError setSampleRate(double rate) override { return Tell(rate, &rate_); }
  ASIOError getChannelInfo(int, ASIOSampleType* out) override { return Tell(type, out); }
  ASIOError getBufferSize(int* preferred) override { return Tell(buffer_size, preferred); }
  ASIOError getLatencies(int* output) override { return Tell(buffer_size, output); }

  ASIOError createBuffers(ASIOBufferInfo* infos, int count, int size,
                          const ASIOCallbacks* callbacks) override {
    std::lock_guard hold(mutex_);
    if (callbacks_ || count > outputs) return ASE_InvalidMode;
    const int bytes = IsDsdType(type) ? size / 8 : size * AsioSampleSize(type);
    for (const int half : {0, 1}) {
      buffers_[half].assign(count, std::vector<char>(bytes));
      for (int i = 0; i < count; ++i) infos[i].buffers[half] = buffers_[half][i].data();
    }
    callbacks_ = callbacks;
    ++set_ups;
    return ASE_OK;
  }
  ASIOError disposeBuffers() override {
    std::lock_guard hold(mutex_);
    for (auto& half : buffers_) half.clear();
    callbacks_ = nullptr;
    return ASE_OK;
  }

  ASIOError start() override {
    running = failing_starts-- <= 0;
    return running ? ASE_OK : ASE_HWMalfunction;
  }
  ASIOError stop() override {
    std::lock_guard hold(mutex_);
    running = false;
    return ASE_OK;
  }

 private:
  template <class Value, class Out>
  static ASIOError Tell(const Value& value, Out* out) {
    *out = value;
    return ASE_OK;
  }

  double rate_ = 48000;
  std::mutex mutex_;
  std::vector<std::vector<char>> buffers_[2];
  int half_ = 1;
  const ASIOCallbacks* callbacks_ = nullptr;
};

}  // namespace sound

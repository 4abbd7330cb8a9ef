// Plays through an ASIO driver, whose callback takes the sound from rings of one second.
// One-bit audio goes to the driver as it is.
#pragma once

#include <optional>

#include "platform/base/time.h"
#include "playcore/audio/output/exclusive/asio_buffer.h"
#include "playcore/audio/output/exclusive/asio_sample_convert.h"
#include "playcore/audio/output/exclusive/exclusive_output.h"

namespace playcore {

// One of them at a time is open in a process; the driver is free once the object is gone.
//
// A mono stream goes to the first two outputs. One of more channels than there are outputs is
// refused.
//
// It plays once more than five buffers and a tenth of a second are queued. The next Write
// serves a driver's request for a reset. Every failure is E_FAIL: also a driver that can't be
// set up again, or that runs for a second without taking sound.
class ASIOOutput final : public ExclusiveOutput {
 public:
  ~ASIOOutput() override { Close(); }

  // An index into GetAsioDriverNames.
  void SetDevice(int index) override { driver_index_ = index; }

 private:
  HRESULT OpenDevice() override;
  HRESULT CheckDevice() override;
  int FreeFrames() override { return rings_.FreeFrames(); }
  HRESULT Enqueue(const void* data, int frames) override;
  void ClearQueue() override { rings_.Reset(); }
  bool HasEnoughToStart() override { return rings_.HeldFrames() > start_threshold_; }
  HRESULT StartDevice() override;
  HRESULT StopDevice() override;
  bool PlayOut() override;

  // Lets go of a driver that was set up before. After a failure the output is closed.
  bool SetUp();
  bool LoadDriver();
  bool AgreeOnFormat();
  bool CreateBuffers();
  void ReleaseDriver();
  void Close();

  bool TryToStart();
  bool IsDead();
  // A DSD type has eight to the byte.
  int FramesOf(int samples) const { return IsDsdType(type_) ? samples / 8 : samples; }

  // On the driver's thread.
  static const ASIOCallbacks kCallbacks;
  static void OnBufferSwitch(int half);
  static int OnMessage(int selector, int value);
  static void RequestReset();
  void FillBuffers(int half);

  int driver_index_ = 0;
  AsioDriver* driver_ = nullptr;  // null while closed
  int outputs_ = 0;               // that play
  ASIOSampleType type_ = ASIOSTInt16LSB;
  int buffer_frames_ = 0;
  int start_threshold_ = 0;
  std::vector<ASIOBufferInfo> buffers_;  // those that were created
  std::optional<ASIOSampleConvert> converter_;
  ASIOBuffer rings_;

  bool running_ = false;
  std::atomic<bool> reset_requested_{false};
  std::atomic<int64_t> switches_{0};
  int64_t seen_switches_ = 0;
  base::TimeTicks last_look_;
  base::TimeDelta without_progress_;
};

}  // namespace playcore

/*
 * Moves sound between an AudioTransport and the chosen devices in blocks of 10 ms. Capture loops
 * on its own thread and gathers reads until a block is full; playout is driven by the device
 * thread, which calls Feed with the room there is. The Set calls only store a choice, which the
 * next Start opens after stopping what ran before. Both threads clear their flag when the device
 * is lost.
 */
#include "platform/sound/capture/audio_device_module.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <utility>

#include "platform/base/thread.h"

namespace sound {
namespace {

constexpr int kBlockMs = 10;
constexpr int kChannels = PcmInput::kChannels;
constexpr PcmFormat kPlayoutFormat{48000, kChannels, 16, false};
constexpr int kPlayoutFrames = kPlayoutFormat.sample_rate * kBlockMs / 1000;
// A device that keeps no time always has sound, and the thread mustn't spin.
constexpr std::chrono::milliseconds kShortestTurn(1);

bool Fail(int error) {
  errno = error;
  return false;
}

template <class Device>
std::shared_ptr<Device> At(const std::vector<std::shared_ptr<Device>>& devices, int index) {
  return index >= 0 && index < std::ssize(devices) ? devices[index] : nullptr;
}

template <class Device>
std::optional<std::wstring> NameOf(const std::shared_ptr<Device>& device) {
  return device ? std::optional(device->name()) : std::nullopt;
}

template <class Device>
bool Choose(std::shared_ptr<Device> device, std::shared_ptr<Device>* choice) {
  // A bad index leaves the earlier choice in place.
  if (!device) return Fail(ENODEV);
  *choice = std::move(device);
  return true;
}

}  // namespace

std::vector<std::shared_ptr<PcmDevice>> PlayoutDevices() {
  std::vector<std::shared_ptr<PcmDevice>> devices = FurtherPcmDevices();
  devices.insert(devices.begin(), DefaultPcmDevice());
  return devices;
}

AudioDeviceModule::~AudioDeviceModule() {
  // Destroying a std::thread that is still joinable would end the process.
  StopRecording();
  StopPlayout();
}

std::optional<std::wstring> AudioDeviceModule::RecordingDeviceName(int index) const {
  return NameOf(At(microphones_.GetPresent(), index));
}

std::optional<std::wstring> AudioDeviceModule::PlayoutDeviceName(int index) const {
  return NameOf(At(PlayoutDevices(), index));
}

bool AudioDeviceModule::SetRecordingDevice(int index) {
  return Choose(At(microphones_.GetPresent(), index), &microphone_);
}

bool AudioDeviceModule::SetPlayoutDevice(int index) {
  return Choose(At(PlayoutDevices(), index), &playout_device_);
}

// ---- Capture

bool AudioDeviceModule::StartRecording() {
  StopRecording();
  int error = ENODEV;
  // ENODEV stands when no microphone has been chosen; otherwise Open gives the reason.
  std::unique_ptr<PcmInput> input = microphone_ ? microphone_->Open(&error) : nullptr;
  if (!input) return Fail(error);
  // Set before the thread starts, or its loop could find false and end at once.
  recording_ = true;
  capture_thread_ = std::thread([this, input = std::move(input)] { Capture(input.get()); });
  return true;
}

void AudioDeviceModule::StopRecording() {
  recording_ = false;
  // A thread that ended by itself after a loss is still joinable, and must be joined before
  // StartRecording assigns a new one.
  if (capture_thread_.joinable()) capture_thread_.join();
}

void AudioDeviceModule::Capture(PcmInput* input) {
  base::SetCurrentThreadName("Microphone");
  // Rounded down: 22050 Hz gives 220 frames, not 220.5.
  const int frames = input->sample_rate() * kBlockMs / 1000;
  std::vector<int16_t> block(frames * kChannels);
  int filled = 0;
  while (recording_) {
    // Taken before the read, so that a read of 1 ms or longer is followed by no sleep.
    const auto next_turn = std::chrono::steady_clock::now() + kShortestTurn;
    // Asks only for what the block lacks: with 300 of 480 frames filled, 180 more.
    const int read = input->Read(&block[filled * kChannels], frames - filled);
    if (read < 0) break;
    filled += read;
    if (filled == frames) {
      transport_->RecordedDataIsAvailable(block.data(), frames, kChannels, input->sample_rate(),
                                          kBlockMs);
      filled = 0;
    }
    std::this_thread::sleep_until(next_turn);
  }
  recording_ = false;
}

// ---- Playout

bool AudioDeviceModule::StartPlayout() {
  StopPlayout();
  HRESULT result = kDeviceLost;
  if (playout_device_) output_ = OpenOutput(playout_device_.get(), kPlayoutFormat, &result);
  if (!output_) return Fail(result == kDeviceBusy ? EBUSY : ENODEV);
  playout_block_.resize(kPlayoutFrames * kChannels);
  // Drops what an earlier playout left in the block.
  unplayed_frames_ = 0;
  // Set before the thread exists; set afterwards, it could cover up a loss that the thread has
  // already reported.
  playing_ = true;
  render_thread_.emplace(
      output_.get(), [this](int room) { return Feed(room); }, [this] { playing_ = false; });
  return true;
}

void AudioDeviceModule::StopPlayout() {
  // The thread goes first, because it plays to output_ through a plain pointer.
  render_thread_.reset();
  output_ = nullptr;
  playing_ = false;
}

HRESULT AudioDeviceModule::Feed(int room) {
  while (room > 0) {
    if (unplayed_frames_ == 0) {
      const int delivered = transport_->NeedMorePlayData(playout_block_.data(), kPlayoutFrames,
                                                         kChannels, kPlayoutFormat.sample_rate);
      // An answer of 100 frames leaves samples 0 to 199 and clears the rest. A negative one clears
      // the whole block, and one above 480 counts as 480.
      std::fill(playout_block_.begin() + std::clamp(delivered, 0, kPlayoutFrames) * kChannels,
                playout_block_.end(), 0);
      unplayed_frames_ = kPlayoutFrames;
    }
    const int frames = std::min(room, unplayed_frames_);
    const HRESULT result =
        output_->Play(&playout_block_[(kPlayoutFrames - unplayed_frames_) * kChannels], frames);
    if (FAILED(result)) return result;
    unplayed_frames_ -= frames;
    room -= frames;
  }
  return S_OK;
}

}  // namespace sound

/*
 * Sets up one ASIO driver, feeds it and answers its callbacks. The base class calls in under its
 * lock to load the driver, convert and queue sound and start it; the driver's own thread empties
 * the rings through static callbacks, which find the object through `active`. The two sides share
 * the rings, the created buffers, a count of switches and a flag for a wanted reset. The callback
 * only raises that flag: CheckDevice does the work at the next step of a write or drain.
 */
#include "playcore/audio/output/exclusive/asio_output.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "common/pcm_conversion.h"
#include "platform/sound/asio/asio_host.h"

namespace playcore {
namespace {

constexpr int kAsioVersion = 2;
constexpr int kBuffersToStart = 5;

// The output that may load a driver, and the same once it is whole: callbacks see only that.
std::atomic<ASIOOutput*> owner{nullptr};
std::atomic<ASIOOutput*> active{nullptr};

}  // namespace

// ---- Setting up

HRESULT ASIOOutput::OpenDevice() {
  if (!stream().is_one_bit() && !zenmo::IsSupportedSampleBits(stream().bits)) return E_FAIL;
  ASIOOutput* nobody = nullptr;
  // The slot must be empty, so one of several threads gets through, and the others fail before
  // they touch the driver.
  return owner.compare_exchange_strong(nobody, this) && SetUp() ? S_OK : E_FAIL;
}

bool ASIOOutput::SetUp() {
  ReleaseDriver();
  reset_requested_ = false;
  // The order counts: CreateBuffers needs the type and the number of outputs that AgreeOnFormat
  // finds.
  if (!LoadDriver() || !AgreeOnFormat() || !CreateBuffers()) {
    Close();
    return false;
  }
  converter_.emplace(type_);
  // A driver that takes its two buffers and asks for the next reset makes no progress.
  seen_switches_ = switches_ + 2;
  // Comes last, because from here on a callback uses the buffers, the type and the rings. Requests
  // that arrive during the set-up find null and are dropped.
  active = this;
  return true;
}

bool ASIOOutput::LoadDriver() {
  const std::vector<std::string> names = GetAsioDriverNames();
  if (driver_index_ < 0 || driver_index_ >= std::ssize(names)) return false;
  driver_ = LoadAsioDriver(names[driver_index_]);
  const ASIODriverInfo info{kAsioVersion};
  return driver_ && ASIOInit(&info) == ASE_OK;
}

bool ASIOOutput::AgreeOnFormat() {
  // Drivers that don't know the call answer anything: the sample type tells what came of it.
  driver_->future(kAsioSetIoFormat, stream().is_one_bit() ? kASIODSDFormat : kASIOPCMFormat);
  int inputs = 0, outputs = 0;
  if (driver_->getChannels(&inputs, &outputs) != ASE_OK) return false;
  // A card without a centre speaker would leave out a song's voices.
  if (stream().channels > outputs) return false;
  // Mono takes two of four outputs, and the only one of a card with one.
  outputs_ = stream().channels == 1 ? std::min(outputs, 2) : stream().channels;

  const double rate = stream().sample_rate;
  if (driver_->canSampleRate(rate) != ASE_OK) return false;
  double current = 0;
  driver_->getSampleRate(&current);
  if (current != rate && driver_->setSampleRate(rate) != ASE_OK) return false;

  return driver_->getChannelInfo(0, &type_) == ASE_OK &&
         IsDsdType(type_) == stream().is_one_bit() &&
         rings_.Configure({stream().channels, outputs_, stream().sample_rate, type_});
}

bool ASIOOutput::CreateBuffers() {
  int preferred = 0;
  if (driver_->getBufferSize(&preferred) != ASE_OK || FramesOf(preferred) <= 0) return false;
  buffer_frames_ = FramesOf(preferred);
  // Compared in samples, then turned into frames. At 44,100 Hz, buffers of 512 give max(2560,
  // 4410) = 4410, and buffers of 1024 give 5120.
  start_threshold_ = FramesOf(std::max(kBuffersToStart * preferred, stream().sample_rate / 10));

  buffers_.assign(outputs_, {});
  for (int i = 0; i < outputs_; ++i) buffers_[i].channelNum = i;
  return driver_->createBuffers(buffers_.data(), outputs_, preferred, &kCallbacks) == ASE_OK;
}

void ASIOOutput::ReleaseDriver() {
  // ASIOStop names no driver. An output that has none must not reach it, or it would stop the one
  // that another output plays through.
  if (!driver_) return;
  running_ = false;
  ASIOStop();
  driver_->disposeBuffers();
  ReleaseAsioDriver();
  driver_ = nullptr;
  active = nullptr;
}

void ASIOOutput::Close() {
  ReleaseDriver();
  rings_.Reset();
  if (owner == this) owner = nullptr;
}

// ---- Playing

HRESULT ASIOOutput::CheckDevice() {
  if (!driver_) return E_FAIL;
  if (IsDead()) {
    StopDevice();
    rings_.Reset();
    return E_FAIL;
  }
  if (!reset_requested_) return S_OK;
  if (!SetUp()) return E_FAIL;
  // Starts without regard to the threshold, since what is left in the rings may be less than that.
  if (!is_paused()) TryToStart();
  return S_OK;
}

bool ASIOOutput::IsDead() {
  if (!running_) return false;
  const base::TimeTicks now = base::TimeTicks::Now();
  // Time in which the whole process stood still isn't the driver's fault.
  without_progress_ += std::min(now - last_look_, base::TimeDelta::FromMilliseconds(100));
  last_look_ = now;
  // SetUp leaves the time without progress as it is and puts the mark two switches ahead. After 7
  // switches the mark is 9, and only the tenth clears the time, so a driver that keeps asking for
  // resets still runs into the limit.
  if (const int64_t switches = switches_; switches > seen_switches_) {
    seen_switches_ = switches;
    without_progress_ = {};
  }
  return without_progress_ >= base::TimeDelta::FromSeconds(1);
}

HRESULT ASIOOutput::Enqueue(const void* data, int frames) {
  data =
      converter_->Convert(data, frames * stream().frame_bytes(), stream().bits, stream().is_float);
  if (!data) return E_FAIL;
  // All of them fit, as the caller asks for no more than FreeFrames.
  rings_.Write(data, frames);
  return S_OK;
}

HRESULT ASIOOutput::StartDevice() {
  if (!driver_) return E_FAIL;
  return running_ || TryToStart() || (SetUp() && TryToStart()) ? S_OK : E_FAIL;
}

bool ASIOOutput::TryToStart() {
  running_ = ASIOStart() == ASE_OK;
  // Otherwise the time spent stopped would count against the driver at the next look.
  last_look_ = base::TimeTicks::Now();
  return running_;
}

HRESULT ASIOOutput::StopDevice() {
  without_progress_ = {};
  if (!std::exchange(running_, false)) return S_OK;
  return ASIOStop() == ASE_OK ? S_OK : E_FAIL;
}

bool ASIOOutput::PlayOut() {
  int latency = 0;
  driver_->getLatencies(&latency);
  // At least one frame, so that even without latency a read must have found the rings empty.
  return rings_.FramesAfterTheEnd() >= std::max(FramesOf(latency), 1);
}

// ---- The driver's calls

const ASIOCallbacks ASIOOutput::kCallbacks = {
    .bufferSwitch = &OnBufferSwitch,
    .sampleRateDidChange = [](double) { RequestReset(); },
    .asioMessage = &OnMessage,
    .bufferSwitchTimeInfo =
        [](ASIOTime* time, int half) {
          OnBufferSwitch(half);
          return time;
        },
};

void ASIOOutput::OnBufferSwitch(int half) {
  ASIOOutput* output = active;
  if (output && (half == 0 || half == 1)) output->FillBuffers(half);
}

void ASIOOutput::FillBuffers(int half) {
  const int frames = rings_.Read(buffers_, half, buffer_frames_);
  const int size = AsioSampleSize(type_);
  // Applied as the sound leaves the rings, so a change is heard with the next buffer and not after
  // the queued second.
  const LONG attenuation = volume();
  for (const ASIOBufferInfo& buffer : buffers_) {
    char* samples = static_cast<char*>(buffer.buffers[half]);
    AttenuateAsioSamples(samples, frames, type_, attenuation);
    std::memset(samples + frames * size, IsDsdType(type_) ? kDsdSilence : 0,
                (buffer_frames_ - frames) * size);
  }
  // Counts buffers of mere silence too: a queue that ran dry doesn't make the driver look dead.
  ++switches_;
}

int ASIOOutput::OnMessage(int selector, int value) {
  constexpr int kSupported[] = {
      kAsioEngineVersion,    kAsioResetRequest,     kAsioResyncRequest,       kAsioLatenciesChanged,
      kAsioSupportsTimeInfo, kAsioSupportsTimeCode, kAsioSupportsInputMonitor};
  switch (selector) {
    case kAsioSelectorSupported: return std::ranges::count(kSupported, value) > 0;
    case kAsioEngineVersion: return kAsioVersion;
    case kAsioResetRequest: RequestReset(); return 1;
    case kAsioResyncRequest:
    case kAsioLatenciesChanged:
    case kAsioSupportsTimeInfo: return 1;
    default: return 0;
  }
}

void ASIOOutput::RequestReset() {
  // Only a flag, because a set-up here would release the driver from within its own call.
  if (ASIOOutput* output = active) output->reset_requested_ = true;
}

}  // namespace playcore

/*
 * Answers a host's ASIO calls for one endpoint. init takes the number of outputs from the device,
 * setSampleRate finds the sample size by asking what the endpoint takes, and createBuffers opens
 * the output and makes the stream that start and stop act on. While there is a stream, neither the
 * rate nor the sample format can change. Choosing a format drops the rate, so the host must set
 * one again before createBuffers.
 */
#include "platform/sound/asio/endpoint_driver.h"

#include <algorithm>

namespace sound {
namespace {

// No card goes beyond these, and a damaged file may tell any rate.
constexpr int kHighestPcmRate = 1'536'000;
constexpr int kHighestDsdRate = 49'152'000;

constexpr int kBuffersPerSecond = 100;

// The channel mask of a song with so many channels on a device that was given more: those
// beyond the song's have no speaker, which the highest bits stand for.
DWORD SpeakersOf(int song_channels, int device_channels) {
  // For 2 channels on a device given 4, bits 29 and 28 join the mask of a stereo song.
  if (song_channels == device_channels) return 0;
  DWORD speakers = SpeakerMask(song_channels);
  for (int i = song_channels; i < device_channels; ++i) speakers |= 1u << (31 - i);
  return speakers;
}

}  // namespace

bool EndpointDriver::init() {
  outputs_ = endpoint_->is_present() ? endpoint_->device()->channels() : 0;
  return outputs_ > 0;
}

// Whether the device has a format shows only with a rate.
ASIOError EndpointDriver::future(ASIOFutureSelector, ASIOIoFormatType format) {
  if (stream_) return ASE_InvalidMode;
  one_bit_ = format == kASIODSDFormat;
  rate_ = bits_ = 0;
  return ASE_OK;
}

ASIOError EndpointDriver::getChannels(int* inputs, int* outputs) {
  *inputs = 0;
  *outputs = outputs_;
  return ASE_OK;
}

// Counts the channels up from those asked for: a mono format on a device that takes only stereo
// fails with 1 and comes back with 2.
std::optional<PcmFormat> EndpointDriver::WithEnoughChannels(PcmFormat format) const {
  for (; format.channels <= outputs_; ++format.channels) {
    if (endpoint_->Takes(format)) return format;
  }
  return std::nullopt;
}

int EndpointDriver::BitsAt(double rate) const {
  // Written as a negation so that NaN fails too. The bounds also keep the cast to int in range.
  if (!(rate >= 1 && rate <= (one_bit_ ? kHighestDsdRate : kHighestPcmRate))) return 0;
  const int hertz = static_cast<int>(rate);
  const auto takes = [&](int bits) { return WithEnoughChannels({hertz, 1, bits, false}); };
  // Eight one-bit samples share a byte, so the rate must be a multiple of 8.
  if (one_bit_) return hertz % 8 == 0 && takes(1) ? 1 : 0;
  for (const int bits : {32, 24, 16}) {
    if (takes(bits)) return bits;
  }
  return 0;
}

ASIOError EndpointDriver::canSampleRate(double rate) {
  return BitsAt(rate) > 0 ? ASE_OK : ASE_NoClock;
}

ASIOError EndpointDriver::getSampleRate(double* rate) {
  *rate = rate_;
  return rate_ > 0 ? ASE_OK : ASE_NoClock;
}

ASIOError EndpointDriver::setSampleRate(double rate) {
  if (stream_) return ASE_InvalidMode;
  const int bits = BitsAt(rate);
  if (bits == 0) return ASE_NoClock;
  rate_ = static_cast<int>(rate);
  bits_ = bits;
  return ASE_OK;
}

ASIOError EndpointDriver::getChannelInfo(int channel, ASIOSampleType* type) {
  if (channel < 0 || channel >= outputs_) return ASE_InvalidParameter;
  switch (bits_) {
    case 1: *type = ASIOSTDSDInt8MSB1; break;
    case 16: *type = ASIOSTInt16LSB; break;
    case 24: *type = ASIOSTInt24LSB; break;
    case 32: *type = ASIOSTInt32LSB; break;
    default: return ASE_NoClock;
  }
  return ASE_OK;
}

// In samples, and in one-bit mode a multiple of 8 to fill whole bytes: 44100 Hz gives 441, and
// one-bit 2822400 Hz gives 3528 * 8 = 28224. The lower limit keeps rates below 100 Hz from giving
// 0.
int EndpointDriver::BufferSize() const {
  const int step = one_bit_ ? 8 : 1;
  return std::max(rate_ / kBuffersPerSecond / step, 1) * step;
}

ASIOError EndpointDriver::getBufferSize(int* preferred) {
  *preferred = BufferSize();
  return ASE_OK;
}

ASIOError EndpointDriver::getLatencies(int* output) {
  if (!stream_) return ASE_InvalidMode;
  *output = BufferSize() + static_cast<int>(stream_->latency().InSecondsF() * rate_);
  return ASE_OK;
}

ASIOError EndpointDriver::createBuffers(ASIOBufferInfo* infos, int count, int size,
                                        const ASIOCallbacks* callbacks) {
  if (stream_ || rate_ == 0 || size != BufferSize()) return ASE_InvalidMode;
  if (count <= 0) return ASE_InvalidParameter;
  for (int i = 0; i < count; ++i) {
    // Output i of the stream is channel i of the device, so the host must list channels 0 to count
    // - 1 in order.
    if (infos[i].isInput || infos[i].channelNum != i) return ASE_InvalidParameter;
  }
  // Asked again with the real count, since BitsAt began at one channel and may have found a format
  // with fewer than the host wants.
  std::optional<PcmFormat> format = WithEnoughChannels({rate_, count, bits_, false});
  if (!format) return ASE_InvalidMode;
  format->speakers = SpeakersOf(count, format->channels);
  HRESULT result;
  std::shared_ptr<PcmOutput> output = endpoint_->Open(*format, &result);
  if (!output) return ASE_HWMalfunction;

  // The stream counts one-bit frames in bytes: 28224 samples are 3528 frames.
  stream_.emplace(std::move(output), *format, count, one_bit_ ? size / 8 : size, callbacks);
  for (int i = 0; i < count; ++i) {
    for (const int half : {0, 1}) infos[i].buffers[half] = stream_->buffer(i, half);
  }
  return ASE_OK;
}

ASIOError EndpointDriver::disposeBuffers() {
  if (!stream_) return ASE_InvalidMode;
  // The stream's thread is its last member and so is destroyed first, before the buffers and the
  // output that it uses. The pointers given to the host end here.
  stream_.reset();
  return ASE_OK;
}

ASIOError EndpointDriver::start() {
  if (!stream_) return ASE_InvalidMode;
  // A stream that has lost its device never starts again; the host has to dispose of the buffers
  // and create new ones.
  return stream_->Start() ? ASE_OK : ASE_HWMalfunction;
}

ASIOError EndpointDriver::stop() {
  if (stream_) stream_->Stop();
  return ASE_OK;
}

}  // namespace sound

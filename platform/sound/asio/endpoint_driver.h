// The ASIO driver of an endpoint.
#pragma once

#include <optional>

#include "platform/sound/asio/asio_driver.h"
#include "platform/sound/asio/driver_stream.h"
#include "platform/sound/endpoints/endpoint.h"

namespace sound {

// It has buffers of about 10 ms, as many outputs as the device has channels, and the widest
// little-endian integers that the device takes, or ASIOSTDSDInt8MSB1.
//
// createBuffers opens the device with the first outputs, those that get buffers. Further
// channels that it insists on get silence. When the device is lost the driver asks for a reset.
class EndpointDriver final : public AsioDriver {
 public:
  explicit EndpointDriver(Endpoint* endpoint) : endpoint_(endpoint) {}

  bool init() override;
  ASIOError future(ASIOFutureSelector selector, ASIOIoFormatType format) override;
  ASIOError getChannels(int* inputs, int* outputs) override;
  ASIOError canSampleRate(double rate) override;
  ASIOError getSampleRate(double* rate) override;
  ASIOError setSampleRate(double rate) override;
  ASIOError getChannelInfo(int channel, ASIOSampleType* type) override;
  ASIOError getBufferSize(int* preferred) override;
  ASIOError getLatencies(int* output) override;
  ASIOError createBuffers(ASIOBufferInfo* infos, int count, int size,
                          const ASIOCallbacks* callbacks) override;
  ASIOError disposeBuffers() override;
  ASIOError start() override;
  ASIOError stop() override;

 private:
  // Of the widest samples that the device takes at that rate; 0 for none.
  int BitsAt(double rate) const;
  // With the fewest channels that the device takes, and no fewer than `format` has.
  std::optional<PcmFormat> WithEnoughChannels(PcmFormat format) const;
  int BufferSize() const;

  Endpoint* const endpoint_;
  int outputs_ = 0;
  bool one_bit_ = false;
  // Both 0 until the host has set a rate.
  int rate_ = 0;
  int bits_ = 0;
  std::optional<DriverStream> stream_;
};

}  // namespace sound

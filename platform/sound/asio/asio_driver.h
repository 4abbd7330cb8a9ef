// What an ASIO driver offers its host: a pair of buffers for each output, which the host
// fills by turns in a callback.
#pragma once

#include <cstdint>

enum ASIOError {
  ASE_OK = 0,
  ASE_NotPresent = -1000,
  ASE_HWMalfunction,
  ASE_InvalidParameter,
  ASE_InvalidMode,
  ASE_NoClock = -995,
};

// MSB is big-endian. In a byte of one-bit samples, it means that the oldest is the highest.
enum ASIOSampleType : int32_t {
  ASIOSTInt16MSB = 0,
  ASIOSTInt24MSB = 1,
  ASIOSTInt32MSB = 2,
  ASIOSTFloat32MSB = 3,
  ASIOSTInt16LSB = 16,
  ASIOSTInt24LSB = 17,
  ASIOSTInt32LSB = 18,
  ASIOSTFloat32LSB = 19,
  ASIOSTDSDInt8LSB1 = 32,
  ASIOSTDSDInt8MSB1 = 33,
  ASIOSTDSDInt8NER8 = 40,
};

// Packed; 0 for a type that isn't named above.
constexpr int AsioSampleSize(ASIOSampleType type) {
  switch (type) {
    case ASIOSTInt16MSB:
    case ASIOSTInt16LSB: return 2;
    case ASIOSTInt24MSB:
    case ASIOSTInt24LSB: return 3;
    case ASIOSTInt32MSB:
    case ASIOSTInt32LSB:
    case ASIOSTFloat32MSB:
    case ASIOSTFloat32LSB: return 4;
    case ASIOSTDSDInt8LSB1:
    case ASIOSTDSDInt8MSB1:
    case ASIOSTDSDInt8NER8: return 1;
  }
  return 0;
}
constexpr bool IsDsdType(ASIOSampleType type) { return AsioSampleSize(type) == 1; }

enum ASIOFutureSelector { kAsioSetIoFormat };
enum ASIOIoFormatType { kASIOPCMFormat, kASIODSDFormat };

// What a driver tells or asks its host.
enum ASIOMessageSelector {
  kAsioSelectorSupported = 1,
  kAsioEngineVersion = 2,
  kAsioResetRequest = 3,
  kAsioResyncRequest = 5,
  kAsioLatenciesChanged = 6,
  kAsioSupportsTimeInfo = 7,
  kAsioSupportsTimeCode = 8,
  kAsioSupportsInputMonitor = 10,
};

struct ASIOBufferInfo {
  bool isInput = false;
  int channelNum = 0;
  void* buffers[2] = {};  // the driver's, from createBuffers until disposeBuffers
};

struct ASIOTime {};

// They come on the driver's thread, and may not call the driver.
struct ASIOCallbacks {
  void (*bufferSwitch)(int index);
  void (*sampleRateDidChange)(double rate);
  int (*asioMessage)(int selector, int value);
  ASIOTime* (*bufferSwitchTimeInfo)(ASIOTime* time, int index);
};

// One thread at a time calls it. Sizes count samples of one channel, one-bit samples too.
class AsioDriver {
 public:
  virtual ~AsioDriver() = default;

  virtual bool init() = 0;
  virtual ASIOError future(ASIOFutureSelector selector, ASIOIoFormatType format) = 0;
  virtual ASIOError getChannels(int* inputs, int* outputs) = 0;
  virtual ASIOError canSampleRate(double rate) = 0;
  virtual ASIOError getSampleRate(double* rate) = 0;
  virtual ASIOError setSampleRate(double rate) = 0;
  // Of an output.
  virtual ASIOError getChannelInfo(int channel, ASIOSampleType* type) = 0;
  virtual ASIOError getBufferSize(int* preferred) = 0;
  // From a buffer switch until the last sample of that buffer is heard.
  virtual ASIOError getLatencies(int* output) = 0;

  // The callbacks must live until disposeBuffers has returned; none comes after that.
  virtual ASIOError createBuffers(ASIOBufferInfo* infos, int count, int size,
                                  const ASIOCallbacks* callbacks) = 0;
  virtual ASIOError disposeBuffers() = 0;

  virtual ASIOError start() = 0;
  // Returns when no buffer switch is under way. A buffer that was filled is still played.
  virtual ASIOError stop() = 0;
};

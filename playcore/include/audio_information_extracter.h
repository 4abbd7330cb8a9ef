// The format, the samples and the spectra of a file.
//
//   scoped_refptr<IAudioInformationExtracter> extracter;  // platform/base/ref_counted.h
//   CreateAudioInformationExtracter(extracter.Receive());
//   extracter->Open(L"song.flac");
//   const int left = 0;
//   extracter->ExtractSpectrum(&left, 1, 1024, &receiver);
//
// One thread uses an extracter at a time, and the receivers are called on that thread.
#pragma once

#include "platform/win32/unknown.h"

// A block of interleaved PCM.
struct IAudioSample : IUnknown {
  // Replaces the data; the new bytes are undefined. Does nothing for a format that isn't
  // positive, a negative count, or a size that can't be had.
  virtual void Allocate(int bits, int channels, int sample_rate, int frames) = 0;
  // Only shrinks.
  virtual void SetFrameCount(int frames) = 0;
  virtual int GetBitsPerSample() = 0;
  virtual int GetChannels() = 0;
  virtual int GetSampleRate() = 0;
  virtual int GetFrameCount() = 0;
  virtual void* GetData() = 0;

 protected:
  ~IAudioSample() = default;
};

struct IAudioSampleReceiver : IUnknown {
  // Blocks come with ten times as many frames, but for the last. 0 is no wish, and a
  // negative number means that the receiver can't be fed at this rate.
  virtual int GetRequiredFrames(int sample_rate) = 0;
  // 16 bits, whatever the file has. False ends the extraction.
  virtual bool Receive(IAudioSample* block) = 0;

 protected:
  ~IAudioSampleReceiver() = default;
};

// Magnitudes from 0 Hz to half the sample rate, without a window function. A sine in
// the middle of a bin gives half its 16-bit amplitude.
struct IAudioSpectrum : IUnknown {
  // Replaces the magnitudes. Does nothing unless `bins` is positive.
  virtual void SetSize(int bins) = 0;
  virtual int GetSize() = 0;
  virtual int* GetData() = 0;

 protected:
  ~IAudioSpectrum() = default;
};

struct IAudioSpectrumReceiver : IUnknown {
  // The next spectrum may overwrite this one. False ends the extraction.
  virtual bool OnSpectrum(IAudioSpectrum* spectrum) = 0;

 protected:
  ~IAudioSpectrumReceiver() = default;
};

// Of a surround file it has the first two channels.
//
// An extraction goes on from where the one before, or Seek, has left off, until the sound
// ends or a receiver refuses. False means that it couldn't begin; one that has delivered
// nothing is still true. The receivers are held until the next extraction.
struct IAudioInformationExtracter : IUnknown {
  // After a failure the file before stays open.
  virtual bool Open(const wchar_t* path) = 0;
  virtual bool Seek(double seconds) = 0;
  // Any pointer may be null; nothing is written while no file is open. The width is the
  // file's own, and the bit rate in bits a second. The count of frames comes from the
  // duration: it is 0 when that is unknown, and WAVE and DSF tell only whole seconds.
  virtual void GetInfo(int* bits_per_sample, int* channels, int* sample_rate, int64_t* frame_count,
                       int* bit_rate) = 0;
  // Only 16 bits, one channel and at most the file's rate. Every n-th frame is taken,
  // without a low-pass, for the n that comes nearest; the blocks name the requested rate
  // all the same. A last block below the sink's wish is dropped. `flag` has no effect.
  virtual bool ExtractSamples(int bits, int channels, int sample_rate, bool flag,
                              IAudioSampleReceiver* sink) = 0;
  // Receiver i gets the spectra of channels[i], with fft_size / 2 + 1 bins; none for an odd
  // size, or a channel that the file lacks. They are made ten at a time, and a last block
  // that is no multiple of the size gives none.
  virtual bool ExtractSpectrum(const int* channels, int count, int fft_size,
                               IAudioSpectrumReceiver** receivers) = 0;
  // The samples of one channel: `count` must be 1. The last block may be empty.
  virtual bool ExtractChannels(const int* channels, int count, int reserved,
                               IAudioSampleReceiver** receivers) = 0;

 protected:
  ~IAudioInformationExtracter() = default;
};

// Export 7 of the player core. E_POINTER for a null `out`; otherwise 0 and an extracter
// with one reference.
extern "C" HRESULT CreateAudioInformationExtracter(IAudioInformationExtracter** out);

// The one type behind which every sound effect stands: the built-in ones and
// the hosts of outside effect libraries.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/win32/types.h"

// The form of the samples that a plug-in takes, always interleaved.
enum ZDSPType : int32_t {
  // As the stream carries them: 8 bits unsigned, 16, 24 (packed) or 32 signed.
  kDspInteger = 0,
  // 32-bit floats of full scale 1.0.
  kDspFloat = 1,
};

// Any thread may take and drop references. The host loads, enables and sets up
// a plug-in on its own threads while the chain runs `process` and `flush` on
// the player's audio thread: a plug-in guards itself.
class __attribute__((visibility("default"))) DSPPlugin {
 public:
  // What the built-in plug-in can do, one bit each.
  enum Effect : uint32_t {
    kSurround = 0x01,  // the right channel comes later
    kBass = 0x02,      // raises the system's volume while it is loaded
    kBassTone = 0x04,  // a tone that goes with it, and other gains of smart volume
    kSmartVolume = 0x08,
    kEqualizer = 0x10,  // set by SetPersistenceData
    kLimiters = 0x20,
    kVirtualizer = 0x40,      // sets up equaliser and smart volume in its own way
    kImpulseResponse = 0x80,  // raises the system's volume while it is loaded
  };

  // Both hand out a loaded plug-in with one reference for the caller, or answer
  // false and leave `*plugin` alone.
  //
  // The first opens an outside effect library. Without `keep_loaded` it only
  // proves that the library is an effect, and the plug-in comes back unloaded.
  // A plug-in that is still loaded when the process ends is unloaded first, and then gives silence.
  static bool CreatePlugin(const wchar_t* path, bool keep_loaded, DSPPlugin** plugin);
  // The second makes the built-in plug-in with the effects added up. The path is
  // that of the impulse response, a sound file, and else unused.
  static bool CreateAudioEffect(uint32_t effects, const wchar_t* impulse_response,
                                DSPPlugin** plugin);

  // No references, inactive.
  DSPPlugin();
  // A copy has references of its own, and only the active flag is copied.
  DSPPlugin(const DSPPlugin& other);
  DSPPlugin& operator=(const DSPPlugin& other);

  void AddRef() const;
  // True when that was the last reference and the plug-in is gone.
  bool Release() const;
  int GetRefCount() const;

  virtual ~DSPPlugin();

  virtual bool Load();
  virtual bool UnLoad();
  // Opens the plug-in's window for its settings, in a window of platform.so or any X11
  // window. False for an outside effect's own editor unless CanHoldNativeWindow(parent).
  // A VST effect without one gets a panel, whose messages the calling thread has to serve.
  // Call DestroyConfigWindow before that window goes: an editor touches its own to the end.
  virtual bool Config(HWND parent) = 0;
  virtual bool DestroyConfigWindow();
  // The chain skips inactive plug-ins.
  virtual bool IsActive();
  virtual bool Enable(bool active);

  // Both texts last until the plug-in is loaded anew or goes.
  virtual const wchar_t* GetName() = 0;
  // Empty for built-in plug-ins.
  virtual const wchar_t* GetDllPath() = 0;
  virtual ZDSPType GetDspType() const;

  // The settings as bytes. `*size` tells the room and gets the length. The
  // built-in plug-in takes eleven floats in dB, the equaliser's preamplification
  // and its ten bands (31, 62, 125, 250, 500, 1000, 2000, 4000, 8000 and 16,000 Hz), and
  // tells none. Numbers that aren't finite are refused, and those of a VST effect outside 0 to 1.
  virtual bool GetPersistenceData(void* data, int* size);
  virtual bool SetPersistenceData(const void* data, int size);

  virtual bool GetAllPrograms(std::vector<std::wstring>* names);
  virtual bool GetProgram(int* index);
  virtual bool SetProgram(int index);
  // A program made of persistence data.
  virtual bool AddProgram(const std::wstring& name, const std::vector<uint8_t>& data);

  // Of the plug-in's own window.
  virtual bool GetSize(SIZE* size);
  // To be called now and then while that window is open.
  virtual void Idle();

 protected:
  friend class DSPWrapper;

  // The sound before and after this call don't belong together: the stream was reset, or
  // the plug-in comes into the chain, or was off.
  virtual void flush();
  virtual bool load() = 0;
  virtual bool unLoad() = 0;
  // Works in place on `frames` interleaved frames in the form that GetDspType
  // names; `bits_per_sample` is the stream's own depth in either form. Returns
  // how many frames it wrote, never more than it got; negative is a failure. 0 says that it
  // keeps them until it has more: when it goes off or out of the chain then, it gets
  // silence until they have come back, maybe on the host's thread.
  virtual int process(void* data, int channels, int frames, int bits_per_sample,
                      int sample_rate) = 0;

 private:
  mutable std::atomic<int32_t> references_{0};
  std::atomic<bool> active_{false};
};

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
  // Both hand out a loaded plug-in with one reference for the caller, or answer
  // false and leave `*plugin` alone.
  //
  // The first opens an outside effect library. Without `keep_loaded` it only
  // proves that the library is an effect, and the plug-in comes back unloaded.
  static bool CreatePlugin(const wchar_t* path, bool keep_loaded, DSPPlugin** plugin);
  // The second selects built-in effects by a bit mask. The path names the
  // impulse response of the convolution effect.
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
  // Opens the plug-in's window for its settings.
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

  // The settings as bytes. `*size` tells the room and gets the length.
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

  // The stream was reset.
  virtual void flush();
  virtual bool load() = 0;
  virtual bool unLoad() = 0;
  // Works in place on `frames` interleaved frames in the form that GetDspType
  // names; `bits_per_sample` is the stream's own depth in either form. Returns
  // how many frames it wrote, never more than it got; negative is a failure.
  virtual int process(void* data, int channels, int frames, int bits_per_sample,
                      int sample_rate) = 0;

 private:
  mutable std::atomic<int32_t> references_{0};
  std::atomic<bool> active_{false};
};

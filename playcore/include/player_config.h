// Devices, fades and other choices of a host. The player object answers for it:
//
//   auto config = zenmo::Query<IPlayerConfig2>(player);
//
// All but the fades hold for every player of the process.
#pragma once

#include "platform/win32/guid.h"
#include "platform/win32/unknown.h"

// A host's ear for names of devices, called before the question returns. The
// texts are valid during the call.
struct IDeviceNameSink : IUnknown {
  virtual void OnDevice(const wchar_t* name) = 0;  // each one of a list
  virtual void OnSelectedDevice(const wchar_t* name) = 0;

 protected:
  ~IDeviceNameSink() = default;
};

struct IPlayerConfig2 : IUnknown {
  static constexpr IID kIid = GUID::Parse("203C3DAB-212B-42D4-8DE5-23EC204C1251");

  virtual void SetOutputFlag(uint8_t flag) = 0;  // does nothing
  // The list is that of the process's first question. After the system's devices come
  // "ASIO：" and "WASAPI:" entries, which have a card for themselves and play bit for bit,
  // without balance and fades. One that is busy or refuses the format is replaced by a
  // system device, without a word.
  //
  // Through ASIO a DSD file stays one-bit audio where the card takes that. Volume, mute,
  // equaliser, effects, spectrum and recordings then do nothing.
  virtual void EnumOutputDevices(IDeviceNameSink* sink) = 0;
  virtual void GetOutputDeviceName(IDeviceNameSink* sink) = 0;
  // The renderer that video prefers, and one of three ways to set it up. Either
  // place may be null.
  virtual void GetOutputOptions(GUID* video_renderer, int* kind) = 0;
  // Whether this is the folder that is used without a choice.
  virtual bool SetDataFolder(const wchar_t* path) = 0;
  virtual void Reserved8(int) = 0;
  virtual void Reserved9(int) = 0;
  // By its exact name. What this player plays moves to the device and goes on;
  // other players follow with their next open. False, and nothing changes, when
  // there is no such device.
  virtual bool SelectOutputDevice(const wchar_t* name) = 0;
  // Kinds other than 0, 1 and 2 change nothing.
  virtual void SetOutputOptions(const GUID* video_renderer, int kind) = 0;
  // In milliseconds, 600 at least: how long sound takes to rise after Play and
  // seeks, and to fall before pauses, stops and seeks.
  virtual void SetFadingDuration(int fade_in, int fade_out) = 0;
  // Without it sound fades in 600 ms.
  virtual void EnableAudioFading(int enable) = 0;
  // See ProxySettings.
  virtual void SetProxy(const wchar_t* address, int type, uint8_t enabled) = 0;
  // Whether video may use the player's own presenter.
  virtual void SetExtraOption(uint8_t enabled) = 0;
  // How many failures end a playback; those before are recovered from. Without
  // limit for -1.
  virtual void SetRetryLimit(int limit) = 0;

 protected:
  ~IPlayerConfig2() = default;
};

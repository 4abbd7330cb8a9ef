// The Winamp DSP interface, shared by effect libraries and what runs them.
//
// A library exports `winampDSPGetHeader2`, which returns its header.
#pragma once

struct WinampDSPModule {
  const char* description = nullptr;
  // Both written by the host.
  void* parentWindow = nullptr;
  void* library = nullptr;

  void (*Config)(WinampDSPModule*) = nullptr;
  int (*Init)(WinampDSPModule*) = nullptr;
  // In place, interleaved integers. Returns the frames it made, up to twice
  // those it got: the buffer has room for them.
  int (*ModifySamples)(WinampDSPModule*, void* samples, int frames, int bits, int channels,
                       int rate) = nullptr;
  void (*Quit)(WinampDSPModule*) = nullptr;
};

struct WinampDSPHeader {
  int version;
  const char* description;
  WinampDSPModule* (*getModule)(int index);  // null behind the last
};

using WinampDSPGetHeader = WinampDSPHeader*();

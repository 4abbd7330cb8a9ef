// A host's way to equaliser, spectrum and effects. The player object answers
// for it:
//
//   scoped_refptr<IDSPConfig2> dsp = zenmo::Query<IDSPConfig2>(player);  // common/unknown.h
//
// What is set here holds for all players of the process, until the last one has
// gone.
#pragma once

#include "dsp/include/external_dsp_set.h"

struct IDSPConfig2 : IUnknown {
  static constexpr IID kIid = GUID::Parse("6C8D41FD-7FE7-4C52-B68E-CC768321F6F3");

  virtual void SetPreamp(float gain) = 0;  // does nothing
  virtual float GetPreamp() = 0;           // 0
  virtual void Reserved5(int) = 0;
  virtual int Reserved6() = 0;  // -1
  virtual void Reserved7(float) = 0;
  // Each time it is switched on, all bands begin at 0 dB.
  virtual void EnableEqualizer(int enable) = 0;
  // Bands 0 (20 Hz) to 30 (20 kHz) in thirds of an octave, -24 to 24 dB; does
  // nothing while the equaliser is off. The bands overlap: one alone changes less.
  virtual void SetEqualizerBand(int band, float gain) = 0;
  // The frames arrive at the player's sink.
  virtual void SetSpectrumEnabled(int enable) = 0;
  virtual void Reserved11(int) = 0;
  // Every block of sound passes through `set` from now on; null for none. The
  // one before may still be at work for the length of a block.
  virtual void SetExternalDSPSet(IExternalDSPSet* set) = 0;

 protected:
  ~IDSPConfig2() = default;
};

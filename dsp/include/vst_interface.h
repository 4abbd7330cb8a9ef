// The VST 2 interface, shared by effect libraries and what runs them.
//
// A library exports `VSTPluginMain`, or `main` in older ones: given the host's
// callback, it returns the record of a new effect.
#pragma once

#include <cstdint>

struct VstEffectRecord;

// Both directions use this form of request; what the arguments and the answer
// mean depends on the opcode. Unknown requests answer 0.
using VstRequest = intptr_t(VstEffectRecord* effect, int32_t opcode, int32_t index, intptr_t value,
                            void* pointer, float option);
using VstEntryPoint = VstEffectRecord*(VstRequest* host);

struct VstEffectRecord {
  static constexpr int32_t kMagic = 0x56737450;  // "VstP"
  enum Flag : int32_t { kHasEditor = 0x1, kCanReplace = 0x10, kHasChunk = 0x20 };

  int32_t magic;
  VstRequest* dispatcher;
  void (*process)(VstEffectRecord*, float** inputs, float** outputs, int32_t frames);  // old
  void (*setParameter)(VstEffectRecord*, int32_t index, float value);
  float (*getParameter)(VstEffectRecord*, int32_t index);
  int32_t numPrograms;
  int32_t numParams;
  int32_t numInputs;
  int32_t numOutputs;
  int32_t flags;
  intptr_t reserved[2];
  int32_t initialDelay;
  int32_t unused[2];
  float unusedRatio;
  void* object;  // the effect's own
  void* user;    // the host's own
  int32_t uniqueId;
  int32_t version;
  // One array a channel; inputs and outputs may be the same.
  void (*processReplacing)(VstEffectRecord*, float** inputs, float** outputs, int32_t frames);
  void (*processDoubleReplacing)(VstEffectRecord*, double** inputs, double** outputs,
                                 int32_t frames);
  char future[56];
};
static_assert(sizeof(void*) != 8 || sizeof(VstEffectRecord) == 192);

// What a host asks of an effect. Texts are written to `pointer`.
enum VstEffectOpcode : int32_t {
  kVstOpen = 0,
  kVstClose = 1,  // the record is gone after it
  kVstSetProgram = 2,
  kVstParameterLabel = 6,  // the unit
  kVstParameterText = 7,   // the value
  kVstParameterName = 8,
  kVstSetSampleRate = 10,  // `option`
  kVstSetBlockSize = 11,   // the most frames that will come at once
  kVstResume = 12,         // `value` 1, or 0 to suspend
  kVstEditorSize = 13,     // `pointer` to a pointer to a VstRectangle
  kVstOpenEditor = 14,     // `pointer` is the parent window
  kVstCloseEditor = 15,
  kVstIdle = 19,
  kVstGetChunk = 23,  // all settings: `pointer` to a pointer to them, answers their length
  kVstSetChunk = 24,  // `value` is the length
  kVstProgramName = 29,
  kVstEffectName = 45,
  kVstVendor = 47,
  kVstBeginSetProgram = 67,
  kVstEndSetProgram = 68,
};

// What an effect asks of its host.
enum VstHostOpcode : int32_t { kVstHostVersion = 1 };

struct VstRectangle {
  int16_t top, left, bottom, right;
};

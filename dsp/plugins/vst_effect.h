// An open VST 2 effect with the library that it lives in. The last holder
// closes it, and then unloads the library.
#pragma once

#include <memory>
#include <string>

#include "dsp/include/vst_interface.h"
#include "platform/base/native_library.h"

namespace dsp {

// All requests may throw whatever the effect throws, but for the closing.
class VSTEffect {
 public:
  // Null when the file is no effect library. The effect isn't opened yet.
  static std::shared_ptr<VSTEffect> Load(const std::wstring& path);

  VSTEffect(base::ScopedNativeLibrary library, VstEffectRecord* record)
      : library_(std::move(library)), record_(record) {}
  VSTEffect(const VSTEffect&) = delete;
  VSTEffect& operator=(const VSTEffect&) = delete;
  ~VSTEffect();

  VstEffectRecord* record() const { return record_; }
  bool Has(VstEffectRecord::Flag flag) const { return record_->flags & flag; }

  intptr_t Request(VstEffectOpcode opcode, int32_t index = 0, intptr_t value = 0,
                   void* pointer = nullptr, float option = 0);
  // What the effect writes in answer, at most 255 bytes.
  std::string GetText(VstEffectOpcode opcode, int32_t index = 0, intptr_t value = 0);

  float GetParameter(int32_t index) { return record_->getParameter(record_, index); }
  void SetParameter(int32_t index, float value) { record_->setParameter(record_, index, value); }

 private:
  const base::ScopedNativeLibrary library_;
  VstEffectRecord* const record_;
};

}  // namespace dsp

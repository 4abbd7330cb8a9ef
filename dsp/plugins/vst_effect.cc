#include "dsp/plugins/vst_effect.h"

#include <dlfcn.h>
#include <link.h>

#include "dsp/plugins/outside_call.h"

namespace dsp {
namespace {

constexpr intptr_t kInterfaceVersion = 2400;

intptr_t VSTHostCallback(VstEffectRecord*, int32_t opcode, int32_t, intptr_t, void*, float) {
  return opcode == kVstHostVersion ? kInterfaceVersion : 0;
}

// Null as well when only a library that it needs has a `main`, which may do anything.
VstEntryPoint* FindOwnMain(const base::ScopedNativeLibrary& library) {
  auto* const entry_point = library.Get<VstEntryPoint>("main");
  Dl_info info;
  link_map *owner = nullptr, *own = nullptr;
  if (!entry_point || dlinfo(library.handle(), RTLD_DI_LINKMAP, &own) != 0) return nullptr;
  dladdr1(reinterpret_cast<void*>(entry_point), &info, reinterpret_cast<void**>(&owner),
          RTLD_DL_LINKMAP);
  return owner == own ? entry_point : nullptr;
}

}  // namespace

std::shared_ptr<VSTEffect> VSTEffect::Load(const std::wstring& path) {
  base::ScopedNativeLibrary library{base::FilePath(path)};
  auto* entry_point = library.Get<VstEntryPoint>("VSTPluginMain");
  if (!entry_point) entry_point = FindOwnMain(library);
  VstEffectRecord* record = nullptr;
  if (!entry_point || !CallOutside([&] { record = entry_point(&VSTHostCallback); })) return nullptr;
  if (!record || record->magic != VstEffectRecord::kMagic) return nullptr;
  return std::make_shared<VSTEffect>(std::move(library), record);
}

VSTEffect::~VSTEffect() {
  CallOutside([this] { Request(kVstClose); });
}

intptr_t VSTEffect::Request(VstEffectOpcode opcode, int32_t index, intptr_t value, void* pointer,
                            float option) {
  return record_->dispatcher(record_, opcode, index, value, pointer, option);
}

std::string VSTEffect::GetText(VstEffectOpcode opcode, int32_t index, intptr_t value) {
  char text[256] = {};
  Request(opcode, index, value, text);
  text[255] = 0;
  return text;
}

}  // namespace dsp

#include "dsp/plugins/vst_effect.h"

#include <dlfcn.h>
#include <link.h>

#include "dsp/plugins/outside_call.h"
#include "platform/base/files.h"

namespace dsp {
namespace {

constexpr intptr_t kInterfaceVersion = 2400;

intptr_t VSTHostCallback(VstEffectRecord*, int32_t opcode, int32_t, intptr_t, void*, float) {
  return opcode == kVstHostVersion ? kInterfaceVersion : 0;
}

// Whether the file holds the mark that an effect puts into its record.
bool HoldsMark(const base::FilePath& file) {
  constexpr int32_t kMark = VstEffectRecord::kMagic;
  std::string contents;
  return base::ReadFileToString(file, &contents) &&
         contents.find(reinterpret_cast<const char*>(&kMark), 0, sizeof(kMark)) !=
             std::string::npos;
}

// Null as well for the `main` of a library that the file needs, and for that of a program,
// which some libraries have: they may do anything.
VstEntryPoint* FindOwnMain(const base::ScopedNativeLibrary& library, const base::FilePath& file) {
  auto* const entry_point = library.Get<VstEntryPoint>("main");
  Dl_info info;
  link_map *owner = nullptr, *own = nullptr;
  if (!entry_point || dlinfo(library.handle(), RTLD_DI_LINKMAP, &own) != 0) return nullptr;
  dladdr1(reinterpret_cast<void*>(entry_point), &info, reinterpret_cast<void**>(&owner),
          RTLD_DL_LINKMAP);
  return owner == own && HoldsMark(file) ? entry_point : nullptr;
}

}  // namespace

std::shared_ptr<VSTEffect> VSTEffect::Load(const std::wstring& path) {
  const base::FilePath file(path);
  base::ScopedNativeLibrary library{file};
  auto* entry_point = library.Get<VstEntryPoint>("VSTPluginMain");
  if (!entry_point) entry_point = FindOwnMain(library, file);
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

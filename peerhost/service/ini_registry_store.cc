#include "peerhost/service/ini_registry_store.h"

#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/base/logging.h"
#include "platform/base/path_service.h"
#include "platform/win32/private_profile.h"

namespace transfer {
namespace {

bool GetFile(base::FilePath* file) {
  if (!base::PathService::Get(base::DIR_CONFIG, file)) return false;
  *file = file->Append(L"zenmo/registry.ini");
  return true;
}

std::wstring SectionOf(const char* key) {
  return L"HKEY_CURRENT_USER\\Software\\zenmo\\" + base::UTF8ToWide(key);
}

}  // namespace

void IniRegistryStore::SetValue(const char* key, const char* name, const char* value) {
  base::FilePath file;
  if (!GetFile(&file) || !base::CreateDirectory(file.DirName()) ||
      !WritePrivateProfileString(SectionOf(key), base::UTF8ToWide(name), base::UTF8ToWide(value),
                                 file)) {
    LOG(WARNING) << "can't store " << name << " of " << key;
  }
}

bool IniRegistryStore::GetValue(const char* key, const char* name, IStringSink* sink) {
  base::FilePath file;
  if (!GetFile(&file)) return false;
  const std::wstring value =
      GetPrivateProfileString(SectionOf(key), base::UTF8ToWide(name), L"", file);
  if (value.empty()) return false;
  sink->SetString(base::WideToUTF8(value).c_str());
  return true;
}

}  // namespace transfer

/*
 * Maps registry-style keys and names to sections and entries of one INI file. Reading and writing
 * both build the section with SectionOf, so a value is found again only by the key it was stored
 * under.
 */
#include "peerhost/core/ini_registry_store.h"

#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/base/logging.h"
#include "platform/win32/private_profile.h"
#include "platform/win32/registry.h"

namespace transfer {
namespace {

std::wstring SectionOf(const char* key) {
  return L"HKEY_CURRENT_USER\\Software\\zenmo\\" + base::UTF8ToWide(key);
}

}  // namespace

void IniRegistryStore::SetValue(const char* key, const char* name, const char* value) {
  const base::FilePath file = GetRegistryFile();
  // The folder must exist before the write, and a failure at any step skips the later ones.
  if (file.empty() || !base::CreateDirectory(file.DirName()) ||
      !WritePrivateProfileString(SectionOf(key), base::UTF8ToWide(name), base::UTF8ToWide(value),
                                 file)) {
    LOG(WARNING) << "can't store " << name << " of " << key;
  }
}

bool IniRegistryStore::GetValue(const char* key, const char* name, IStringSink* sink) {
  const std::wstring value =
      GetPrivateProfileString(SectionOf(key), base::UTF8ToWide(name), L"", GetRegistryFile());
  // Empty is also the default asked for above, so a stored empty value counts as missing, and the
  // sink isn't touched.
  if (value.empty()) return false;
  sink->SetString(base::WideToUTF8(value).c_str());
  return true;
}

}  // namespace transfer

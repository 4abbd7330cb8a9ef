/*
 * Finds the INI file that holds the registry and looks for keys among its section names.
 */
#include "platform/win32/registry.h"

#include <algorithm>
#include <string>

#include "platform/base/path_service.h"
#include "platform/base/strings.h"
#include "platform/win32/private_profile.h"

base::FilePath GetRegistryFile() {
  base::FilePath folder;
  if (!base::PathService::Get(base::DIR_CONFIG, &folder)) return base::FilePath();
  return folder.Append(L"zenmo/registry.ini");
}

bool RegistryKeyExists(std::wstring_view key) {
  // The backslash behind both names keeps the match to whole parts: a\b finds [A\B] and [A\B\c],
  // but not [a\bc].
  const std::wstring prefix = base::ToLowerASCII(key) + L'\\';
  return std::ranges::any_of(GetPrivateProfileSectionNames(GetRegistryFile()),
                             [&prefix](const std::wstring& section) {
                               return (base::ToLowerASCII(section) + L'\\').starts_with(prefix);
                             });
}

// The registry: an INI file with a section for each key, such as
// [HKEY_LOCAL_MACHINE\Software\iCafe8]. From any thread.
#pragma once

#include <string_view>

#include "platform/base/file_path.h"

// zenmo/registry.ini in the user's configuration folder; empty when the user has none.
base::FilePath GetRegistryFile();

// Whether the key, or one below it, stands there. Case doesn't count.
bool RegistryKeyExists(std::wstring_view key);

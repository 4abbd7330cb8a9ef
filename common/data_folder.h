// Where the transfer service and the helper programs keep their files.
#pragma once

#include "platform/base/file_path.h"

// "zenmo_kelo" in the user's application data, or a name in it. Nothing is made.
// Empty when the user has no such folder.
base::FilePath GetDataFolder(std::wstring_view name = {});

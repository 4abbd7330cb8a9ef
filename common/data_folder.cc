/*
 * Joins a fixed folder name, and the given name if any, to the user's application data path.
 */
#include "common/data_folder.h"

#include "platform/base/path_service.h"

base::FilePath GetDataFolder(std::wstring_view name) {
  base::FilePath folder;
  if (!base::PathService::Get(base::DIR_APP_DATA, &folder)) return base::FilePath();
  folder = folder.Append(L"zenmo_kelo");
  return name.empty() ? folder : folder.Append(name);
}

/*
 * Provides the one settings record of the process, inside the core through GetInstance() and to
 * others through an exported function, also by ordinal. Its data folder is worked out when the
 * record is constructed.
 */
#include "playcore/common/player_settings.h"

#include "platform/base/at_exit.h"
#include "platform/base/native_library.h"
#include "platform/base/path_service.h"

namespace playcore {

std::wstring GetDefaultDataFolder() {
  base::FilePath folder;
  // Returns before the append, so a failed lookup gives an empty string and not a relative path.
  if (!base::PathService::Get(base::DIR_APP_DATA, &folder)) return {};
  return folder.Append(L"Vadir8").value();
}

}  // namespace playcore

PlayerSettings::PlayerSettings() : data_folder_(playcore::GetDefaultDataFolder()) {}

PlayerSettings* PlayerSettings::GetInstance() { return base::LazyInstance<PlayerSettings>::Get(); }

ZENMO_EXPORT PlayerSettings* GetPlayerSettings() { return PlayerSettings::GetInstance(); }
ZENMO_ORDINAL(10, GetPlayerSettings)

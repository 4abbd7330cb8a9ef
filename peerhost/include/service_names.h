// The names by which a host and the transfer service find each other. All of them
// live in the user's private runtime folder.
#pragma once

#include <string>

namespace transfer {

// Held by the running service for its whole life.
inline constexpr wchar_t kTransferMutex[] = L"MUTEX_ZENMO_KELO_2017_TRANS";
// Held by a host. While one of them is taken, a service that starts may replace the
// running one; see SingleInstanceGuard.
inline constexpr wchar_t kMainFormMutex[] = L"MUTEX_ZENMO_KELO_2017_MAINFORM";
inline constexpr wchar_t kDestroyMutex[] = L"MUTEX_ZENMO_KELO_2017_DESTROY";

// The channel where a service waits for hosts, by its process id.
inline std::string ListenChannelName(int service_pid) {
  return "KeloListen" + std::to_string(service_pid);
}

}  // namespace transfer

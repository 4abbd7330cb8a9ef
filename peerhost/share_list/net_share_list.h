// The songs that the service shares while no host is connected.
//
// It reads them once from the host's song database, whose key is the setting SONG_DATABASE_KEY,
// and hands them to its owner and to the updater that announces them. A database that can't be
// read gives an empty list.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "peerhost/core/loop_callbacks.h"
#include "peerhost/share_list/announce/net_share_updater.h"
#include "peerhost/share_list/share_file.h"
#include "peerhost/share_list/sharing_waits.h"

namespace core {
class DatabaseManager;
class ShareFileItemDAO;
}  // namespace core

// Belongs to the loop that made it.
class NetShareList {
 public:
  using OnLoaded = std::function<void(const std::vector<ShareFile>&)>;

  explicit NetShareList(const SharingWaits& waits = {});
  ~NetShareList();

  void set_on_loaded(OnLoaded on_loaded) { on_loaded_ = std::move(on_loaded); }
  NetShareUpdater& updater() { return *updater_; }

  // Opens and checks the file here, and reads it on the thread "NetShareList". It is closed
  // again when the rows have arrived.
  void OpenDatabase();
  // Drops the rows that are on their way, and ends the updater's checks.
  void Reset();

 private:
  void CloseDatabase();
  void OnDatabaseLoaded(std::vector<ShareFile> rows);

  const std::shared_ptr<NetShareUpdater> updater_;
  OnLoaded on_loaded_;
  // These only while the rows are on their way.
  std::optional<transfer::LoopCallbacks> callbacks_;
  std::unique_ptr<core::DatabaseManager> database_;
  std::shared_ptr<core::ShareFileItemDAO> table_;
};

// Stands between all sessions and the core's P2P object and uploader, which have one observer
// and one callback of each kind.
#pragma once

#include <memory>

#include "peerhost/core/loop_callbacks.h"
#include "peerhost/core/network_core.h"
#include "peerhost/share_list/shared_file_table.h"

namespace transfer {

class SessionList;

// Belongs to the thread "listener", and outlives its loop. What the core tells is copied and
// posted there, and dropped once the loop has ended.
class TransferNotices {
 public:
  // Registers with the core. Before the loop has a session, from any thread. The first two
  // outlive it.
  TransferNotices(const NetworkCore* core, SessionList* sessions,
                  scoped_refptr<base::SequencedTaskRunner> loop);

  // The core has our observer while anybody holds what this returns. Its events go to every
  // session that a host has opened.
  std::shared_ptr<void> SubscribeToTasks();

  void SetLowMode(bool low) { core_.p2p->SetLowMode(low); }
  // Answers the core's questions until the next list comes.
  void SafeLoadShareFileList(const std::vector<ShareFile>& files) { shared_files_.Replace(files); }

 private:
  // Where the file with that hash lies: hosts that observe local files answer for themselves,
  // and else the table of shared files does.
  void LocateFileCallback(const base::MD5Digest& hash);

  const NetworkCore& core_;
  SessionList& sessions_;
  LoopCallbacks callbacks_;
  std::weak_ptr<void> subscription_;
  SharedFileTable shared_files_;
};

}  // namespace transfer

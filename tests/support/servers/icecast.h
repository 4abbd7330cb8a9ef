// An internet radio station on 127.0.0.1. A listener first gets its last 65,535 bytes.
#pragma once

#include <optional>

#include "tests/support/servers/server_process.h"

namespace test {

class Icecast {
 public:
  Icecast();

  // Of a mount point, "/radio.mp3": where to listen, and where ffmpeg feeds it.
  std::string Url(const std::string& mount) const { return "http://" + Address() + mount; }
  std::string SourceUrl(const std::string& mount) const {
    return "icecast://source:secret@" + Address() + mount;
  }

  // Until the mount point is fed, and so much has come that the next listener gets a whole burst.
  void WaitForBurst(const std::string& mount) const;

 private:
  void Start();
  std::string Address() const { return "127.0.0.1:" + std::to_string(process_->port()); }

  std::optional<ServerProcess> process_;
};

}  // namespace test

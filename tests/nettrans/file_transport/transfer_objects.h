// The objects of the built library, made and wired as the transfer service does it.
#pragma once

#include <gmock/gmock.h>

#include "tests/nettrans/network_host.h"
#include "tests/support/servers/scripted_server.h"

namespace nettrans_testing {

inline constexpr base::MD5Digest kHash{{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}};

// The network runs, and knows servers for sources, keys and uploads. A test fails when one of
// them has received anything.
class TransferObjects : public testing::Test {
 protected:
  TransferObjects();
  void SetUp() override;
  void TearDown() override;

  scoped_refptr<IKeyManager> keys_;
  scoped_refptr<IP2P> p2p_;
  scoped_refptr<IUploader> uploader_;

 private:
  void ExpectNoCommandAt(CommandServer* server, int32_t command_id);

  CommandServer source_server_;
  CommandServer key_server_;
  test::ScriptedServer upload_server_{test::HttpAnswer(200, "")};
  NetworkHost host_;
};

}  // namespace nettrans_testing

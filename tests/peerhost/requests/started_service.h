// The built service over the real network core, with a host that has started it as user 1001.
#pragma once

#include "nettrans/testing/servers_file.h"
#include "tests/peerhost/service_process.h"

namespace transfer {

enum class HttpStack { kPool, kUrlRequests };

// Sends CC 18 with these server lists, and waits until the core is ready.
void StartCore(TestHost* host, const nettrans_testing::ServiceLists& lists = {},
               HttpStack stack = HttpStack::kPool);

struct StartedService {
  explicit StartedService(const nettrans_testing::ServiceLists& lists = {},
                          HttpStack stack = HttpStack::kPool) {
    StartCore(&host, lists, stack);
  }

  ServiceProcess process{"", "nettrans.so"};
  TestHost host{process.OpenSession()};
};

}  // namespace transfer

#include "tests/peerhost/requests/started_service.h"

#include <stdexcept>

#include "common/data_folder.h"
#include "platform/base/strings.h"
#include "tests/support/servers/reserved_port.h"

namespace transfer {

void StartCore(TestHost* host, const nettrans_testing::ServiceLists& lists, HttpStack stack) {
  nettrans_testing::WriteServersFile(GetDataFolder(), lists);
  const uint16_t free_port = test::ReservedPort().number();
  host->Send(CC::kInitialise,
             base::StringPrintf(R"({"userID":1001,"port":%d,"enableBaselibHttpLibrary":%s})",
                                free_port, stack == HttpStack::kUrlRequests ? "true" : "false"));
  if (host->Await(CC::kNetworkStatus).Integer("status") != 0) {
    throw std::runtime_error("the core didn't start");
  }
  host->Await(CC::kLocalNetwork);
}

}  // namespace transfer

/*
 * Creates the network object through a function looked up in the loaded library, configures and
 * starts it, and returns from the constructor only once it reports that it has started. Streams
 * come from a second function of the same library.
 */
#include "tests/whole_system/host/network_core.h"

#include <thread>

#include "platform/base/encodings.h"
#include "tests/support/servers/reserved_port.h"
#include "tests/whole_system/host/check.h"

namespace whole_host {

NetworkCore::NetworkCore(const base::FilePath& work_folder) {
  auto* create = library_.Get<decltype(CreateNetworkInstance)>("CreateNetworkInstance");
  // The lookup is tested first, so a missing function is reported and not called.
  Check(create && create(network_.Receive()) == S_OK, "the network object");

  zenmo_network::NetworkConfig config;
  config.workDir = work_folder.value();
  config.port = test::ReservedPort().number();
  Check(network_->SetConfig(config) && network_->Start(), "starting the network core");
  const base::TimeTicks end = base::TimeTicks::Now() + base::TimeDelta::FromSeconds(60);
  // Start returns before the core is ready, so its state is polled every 2 ms, for 60 s at most.
  while (!network_->IsStarted()) {
    Check(base::TimeTicks::Now() < end, "waiting for the network core");
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
}

scoped_refptr<ISourceStream> NetworkCore::OpenFile(const std::string& path) const {
  auto* create = library_.Get<decltype(CreateISourceStream)>("CreateISourceStream");
  scoped_refptr<ISourceStream> stream;
  Check(create(base::FileNameToWide(path).c_str(), nullptr, stream.Receive()) == S_OK,
        "a stream of " + path);
  return stream;
}

}  // namespace whole_host

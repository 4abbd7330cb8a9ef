#include "tests/nettrans/network_host.h"

#include <stdexcept>

#include "platform/base/path_service.h"

namespace nettrans_testing {

const base::ScopedNativeLibrary& Library() {
  // Never unloaded: a test's static objects may hold some of its own.
  static const auto* const library =
      new base::ScopedNativeLibrary(base::OwnModuleFolder().Append(L"nettrans.dll"));
  return *library;
}

scoped_refptr<INetwork> CreateNetwork() {
  scoped_refptr<INetwork> network;
  auto* create = Library().Get<decltype(CreateNetworkInstance)>("CreateNetworkInstance");
  if (!create || create(network.Receive()) != S_OK) throw std::runtime_error("no network object");
  return network;
}

base::FilePath WorkFolder(const std::string& name) {
  base::FilePath folder;
  base::PathService::Get(base::DIR_APP_DATA, &folder);
  return folder.Append(base::FilePath::FromUTF8(name));
}

NetworkHost::NetworkHost(const std::string& name, const ServiceLists& services) {
  const base::FilePath folder = WorkFolder(name);
  WriteServersFile(folder, services);
  config.workDir = folder.value();
  config.userID = 1001;
  config.port = 27000;
  if (!network->SetConfig(config)) throw std::runtime_error("the configuration was refused");
}

void NetworkHost::Start() {
  network->Start();
  WaitUntil([this] { return network->IsStarted(); });
}

void NetworkHost::WaitForFirstUpdate() {
  WaitUntil([this] {
    int32_t interval = 0;
    network->ResolveUrlHost("", 0, 0, nullptr, &interval);
    return interval != 0;
  });
}

}  // namespace nettrans_testing

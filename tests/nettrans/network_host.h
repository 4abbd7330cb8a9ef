// A program that uses the network core: loads the library, makes its objects and
// lets them find the servers of a test.
#pragma once

#include <functional>
#include <memory>
#include <stdexcept>
#include <string>

#include "nettrans/include/nettrans.h"
#include "nettrans/testing/command_server.h"
#include "nettrans/testing/servers_file.h"
#include "platform/base/native_library.h"
#include "tests/support/waiting.h"

namespace nettrans_testing {

const base::ScopedNativeLibrary& Library();

// One of the library's exports.
template <class Function>
Function* Find(const char* name) {
  Function* function = Library().Get<Function>(name);
  if (!function) throw std::runtime_error(std::string("the library has no ") + name);
  return function;
}
#define NETTRANS_EXPORT(name) nettrans_testing::Find<decltype(name)>(#name)

scoped_refptr<INetwork> CreateNetwork();

using test::WaitUntil;

// A work folder of its own for each name.
base::FilePath WorkFolder(const std::string& name);

// A network object with these cached lists and user id 1001.
struct NetworkHost {
  NetworkHost(const std::string& name, const ServiceLists& services);
  ~NetworkHost() { network->Stop(); }

  // Returns when commands are taken.
  void Start();
  // The first update ends by taking the lists into use, which forgets what was learnt of the
  // servers until then.
  void WaitForFirstUpdate();

  zenmo_network::NetworkConfig config;
  scoped_refptr<INetwork> network = CreateNetwork();
};

}  // namespace nettrans_testing

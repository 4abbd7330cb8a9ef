// The host's side of ASIO: the list of drivers, and the one driver that is loaded.
//
// Linux has no such drivers. Each endpoint gets one in software, named after it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/sound/asio/asio_driver.h"

// UTF-8, of at most 31 characters, and all different. As the endpoints do, a driver keeps
// its index for the life of the process. Any thread.
std::vector<std::string> GetAsioDriverNames();

// One thread at a time makes the calls below.

// Null when there is none of that name. It is valid until ReleaseAsioDriver.
AsioDriver* LoadAsioDriver(const std::string& name);
void ReleaseAsioDriver();

struct ASIODriverInfo {
  int asioVersion = 0;  // the host's
};

// For the loaded driver; ASE_NotPresent without one.
ASIOError ASIOInit(const ASIODriverInfo* info);
ASIOError ASIOStart();
ASIOError ASIOStop();

// For tests: one more driver, for good. Returns its index.
int AddAsioDriver(const std::wstring& name, std::shared_ptr<AsioDriver> driver);

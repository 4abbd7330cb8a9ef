// The two servers whose routes tell where the user's provider ends.
#pragma once

#include <string>
#include <vector>

namespace zenmo_network {

// The settings TEST_SERVER_A and TEST_SERVER_B. Unless both are addresses, the list is empty and
// the log says so.
std::vector<std::string> GetTestServers();

// Whether either setting has any text.
bool IsAnyTestServerSet();

}  // namespace zenmo_network

// A small host for the transfer service.
//
//   peerhost_client           opens a session; sends the lines of standard input, each
//                             "CC {...}", "TC {...}", "CU {...}", "PT {...}" or
//                             "C {...}", and prints what arrives; without input it leaves
//                             once nothing has come for a second
//   peerhost_client hold MAINFORM|DESTROY
//                             keeps a mutex of the host until its input ends
#include <atomic>
#include <cstdlib>
#include <iostream>
#include <map>
#include <thread>

#include "peerhost/include/service_names.h"
#include "peerhost/testing/host_channel.h"
#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "platform/win32/named_mutex.h"

namespace {

constexpr base::TimeDelta kPatience = base::TimeDelta::FromSeconds(5);

const std::map<std::string, IPC::MessageType> kTypes = {
    {"CC", IPC::kCommunicationControl}, {"TC", IPC::kTransportControl},
    {"CU", IPC::kCloudUploadControl},   {"PT", IPC::kP2PDownloadTestControl},
    {"C", IPC::kCommunicate},
};

std::string NameOf(uint32_t type) {
  for (const auto& [name, its_type] : kTypes) {
    if (its_type == type) return name;
  }
  return std::to_string(type);
}

void PrintDetail(const transfer::TransportDownDetail& detail) {
  const zenmo_p2p::TaskState& state = detail.state;
  std::cout << "detail " << detail.send_id << " of "
            << base::HexEncode(detail.hash.a, sizeof(detail.hash.a)) << ": found " << detail.found
            << " fileName \"" << base::WideToUTF8(state.fileName) << "\" fileID " << state.fileID
            << " fileSize " << state.fileSize << " downType " << state.downType << " status "
            << state.status << std::endl;
}

std::atomic<bool> input_ended{false};

void Print(transfer::HostChannel* session) {
  for (;;) {
    const auto message = session->Next(base::TimeDelta::FromSeconds(1));
    if (message && message->detail) {
      PrintDetail(*message->detail);
    } else if (message) {
      std::cout << NameOf(message->type) << ' ' << message->text;
      if (!message->body.empty()) std::cout << " and " << message->body.size() << " bytes";
      std::cout << std::endl;
    } else if (session->is_closed()) {
      std::cout << "the service has gone" << std::endl;
      std::quick_exit(0);  // the input may never end
    } else if (input_ended) {
      return;
    }
  }
}

int Hold(const std::string& name) {
  NamedMutex mutex(name == "MAINFORM" ? transfer::kMainFormMutex : transfer::kDestroyMutex);
  const NamedMutex::WaitResult result = mutex.Wait(kPatience);
  if (result != NamedMutex::kObtained && result != NamedMutex::kAbandoned) return 1;
  std::cout << "held" << std::endl;
  while (std::cin.get() != EOF) {
  }
  return 0;
}

int Talk() {
  const auto session = transfer::ConnectToService(kPatience);
  if (!session) {
    std::cerr << "no service answers" << std::endl;
    return 1;
  }
  std::thread printer(&Print, session.get());
  std::string kind;
  std::string json;
  while (std::cin >> kind && std::getline(std::cin >> std::ws, json)) {
    const auto type = kTypes.find(kind);
    if (type != kTypes.end()) session->Send(type->second, json);
  }
  input_ended = true;
  printer.join();
  return 0;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc == 3 && std::string(argv[1]) == "hold") return Hold(argv[2]);
  return Talk();
}

/*
 * Builds the key manager, the P2P object and the uploader on one network, and checks after each
 * test that none of their servers was contacted. Construction only lists the two command servers
 * for the network host. SetUp then creates the objects and wires them before the host starts.
 * TearDown drops them while the network still runs, sends one marker command to each command
 * server, and expects it to be the first to arrive there.
 */
#include "tests/nettrans/file_transport/transfer_objects.h"

#include "nettrans/ack/command_service_table.h"

namespace nettrans_testing {
namespace {

constexpr int32_t kSourceCommand = 44;
constexpr int32_t kKeyCommand = 162;

ServiceLists Listing(const CommandServer& sources, const CommandServer& keys) {
  using zenmo_network::detail::ServiceOfCommand;
  ServiceLists lists = OneService(ServiceOfCommand(kSourceCommand), {{sources.item()}});
  lists.merge(OneService(ServiceOfCommand(kKeyCommand), {{keys.item()}}));
  return lists;
}

}  // namespace

// The servers are declared before host_, so they exist when Listing asks for their items, and they
// outlive the network.
TransferObjects::TransferObjects() : host_("transfer", Listing(source_server_, key_server_)) {}

void TransferObjects::SetUp() {
  INetwork* const network = host_.network.get();
  ASSERT_EQ(NETTRANS_EXPORT(CreateKeyManagerInstance)(keys_.Receive()), S_OK);
  ASSERT_EQ(NETTRANS_EXPORT(CreateP2PInstance)(network, keys_.get(), p2p_.Receive()), S_OK);
  ASSERT_EQ(NETTRANS_EXPORT(CreateUploaderInstance)(network, uploader_.Receive()), S_OK);
  // The key manager is created without a network and reaches it only through these two functions.
  // They hold a bare pointer, which stays valid because TearDown lets go of the manager while
  // host_ still exists.
  keys_->SetKeyRequestSender([network](int32_t command, const void* data, int32_t length) {
    return network->SendCommandWithSerial(0, command, data, length, network->NewSerialID(), -1, 0);
  });
  keys_->RegisterReplyReceiver(
      [network](int32_t command, zenmo_network::ReplyObserverFn parser, void* context) {
        network->AddReplyObserver(command, parser, context);
      });
  uploader_->SetUploadUrls({upload_server_.Url("/upload")});
  host_.Start();
}

void TransferObjects::TearDown() {
  uploader_ = nullptr;
  p2p_ = nullptr;
  keys_ = nullptr;
  ExpectNoCommandAt(&source_server_, kSourceCommand);
  ExpectNoCommandAt(&key_server_, kKeyCommand);
  EXPECT_EQ(upload_server_.connections(), 0);
}

// A command sent now arrives behind all earlier ones, and shows that the server can be reached.
void TransferObjects::ExpectNoCommandAt(CommandServer* server, int32_t command_id) {
  const Bytes last = {0xEE, 0x00, 0x01, 0x02, 0x03};
  INetwork* const network = host_.network.get();
  network->SendCommand(0, command_id, network->NewSerialID(), last.data(),
                       static_cast<int32_t>(last.size()), 10'000, [](auto...) {});
  // An earlier command would be at the front of the list, and its payload would differ from these
  // five bytes.
  EXPECT_EQ(server->WaitForRequests(1).front().payload, last) << "command " << command_id;
}

}  // namespace nettrans_testing

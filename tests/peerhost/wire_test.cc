// What crosses between host and service, byte for byte.
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "common/little_endian.h"
#include "peerhost/include/service_names.h"
#include "peerhost/include/share_data.h"
#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "tests/peerhost/service_process.h"

namespace transfer {
namespace {

// The first four bytes are the size of what follows the 16-byte header, here 4, so the message has
// 20 bytes. Its last four hold 42, in the place where the service's own greeting has its process
// id.
constexpr char kHostHello[] = "04000000FEFFFFFFFFFF0000020000002A000000";
// A header alone: the size is 0, and nothing follows its 16 bytes.
constexpr char kListenConnect[] = "00000000FFFFFF7F0800710002000000";

// A host that writes and reads plain bytes.
class RawHost {
 public:
  // Waits until somebody serves the name.
  explicit RawHost(const std::string& channel) {
    // The pipe stays invalid when nobody serves the name in time; the reads and writes then fail.
    const base::TimeTicks end = base::TimeTicks::Now() + kLimit;
    do {
      pipe_ = ConnectNamedPipe(base::UTF8ToWide("chrome." + channel));
      if (!pipe_.is_valid()) usleep(1000);
    } while (!pipe_.is_valid() && base::TimeTicks::Now() < end);
  }

  bool Write(std::string_view bytes) {
    while (!bytes.empty()) {
      // One call may take only a part of the bytes, hence the loop. MSG_NOSIGNAL turns a
      // connection closed by the service into an error, where a SIGPIPE would end the test
      // program.
      const ssize_t size = send(pipe_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
      if (size < 0 && errno != EAGAIN) return false;
      if (size < 0) Wait(POLLOUT);
      if (size > 0) bytes.remove_prefix(size);
    }
    return true;
  }
  void WriteHex(const char* hex) {
    std::vector<uint8_t> bytes;
    base::HexStringToBytes(hex, &bytes);
    Write({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  }

  // As hexadecimal text; less at the end of the stream.
  std::string ReadHex(size_t size) {
    std::string bytes(size, '\0');
    size_t held = 0;
    // A read may bring fewer bytes than asked for. The loop goes on until all are there, the
    // stream ends or nothing arrives within kLimit.
    while (held < size && Wait(POLLIN)) {
      const ssize_t read = ::read(pipe_.get(), &bytes[held], size - held);
      if (read <= 0) break;
      held += read;
    }
    return base::HexEncode(bytes.data(), held);
  }

 private:
  // Also true when the other side has hung up, which the read or write that follows then notices.
  // False means that the time ran out.
  bool Wait(short events) {
    pollfd waiting{pipe_.get(), events, 0};
    return poll(&waiting, 1, static_cast<int>(kLimit.InMilliseconds())) > 0;
  }

  base::ScopedFD pipe_;
};

// Gives the bytes as they lie in memory, which on a little-endian machine is their order on the
// wire.
std::string Little(uint32_t value) { return base::HexEncode(&value, sizeof(value)); }

// Tries for about 30 seconds. The id is returned even if it isn't the service's, so the caller has
// to compare it.
int WaitForServicePid(const ServiceProcess& service) {
  for (int i = 0; i < 30'000 && ShareData::GetServicePid() != service.id(); ++i) usleep(1000);
  return ShareData::GetServicePid();
}

// The whole message with its header: the text's length stands at byte 16, the text begins at byte
// 20 and is filled up to a multiple of four.
std::string Control(const std::string& json) {
  IPC::Message message(IPC::kCommunicationControl);
  message.WriteString(json);
  return std::string(message.data());
}

// A session that a greeting answers with two messages, and that gets no reports of counters.
struct SessionBytes : testing::Test {
  SessionBytes() {
    EXPECT_EQ(WaitForServicePid(service), service.id());
    RawHost listen(ListenChannelName(service.id()));
    listen.WriteHex(kHostHello);
    listen.WriteHex(kListenConnect);
    // The service's greeting of 20 bytes and the answer of 36, which is a header of 16 and a
    // payload of 20. Once it is there, the session's pipe exists.
    listen.ReadHex(56);
    session.emplace("kelo_channel1");
    session->WriteHex(kHostHello);
    // Each new connection begins with the service's greeting, which has to be out of the way
    // before ReadJson can find a header.
    session->ReadHex(20);
  }

  // The JSON of the next message, as far as the greeting's answers go.
  std::string ReadJson() {
    const std::string header = session->ReadHex(20);
    std::vector<uint8_t> bytes;
    // No JSON text reads "closed", so it can't be taken for an answer.
    if (!base::HexStringToBytes(header, &bytes) || bytes.size() < 20) return "closed";
    const uint32_t payload = zenmo::ReadLittleEndian<uint32_t>(bytes.data());
    const uint32_t length = zenmo::ReadLittleEndian<uint32_t>(bytes.data() + 16);
    // The length field is part of the payload and has been read with the header, so four bytes
    // fewer remain. The text is then cut to its length, which drops the filling.
    base::HexStringToBytes(session->ReadHex(payload - 4), &bytes);
    return std::string(bytes.begin(), bytes.begin() + length);
  }

  // The first of the two answers.
  std::string ReadGreeted() {
    const std::string status = ReadJson();
    ReadJson();
    return status;
  }

  // The result is E_NOTIMPL, so neither instance comes into being.
  ServiceProcess service{R"({"started":true,"results":{"CreateP2PInstance":-2147467263,
                                                       "CreateUploaderInstance":-2147467263}})"};
  // Filled in the constructor's body, since the session's pipe is there only after the service has
  // been asked for it.
  std::optional<RawHost> session;
};

TEST(ListenChannel, NamesASessionThatIsThere) {
  ServiceProcess service;
  ASSERT_EQ(WaitForServicePid(service), service.id());
  RawHost host(ListenChannelName(service.id()));
  EXPECT_EQ(host.ReadHex(12), "04000000FEFFFFFFFFFF0000");
  // Only the lowest byte of the flags is fixed, so the rest of these four bytes isn't compared.
  EXPECT_EQ(host.ReadHex(4).substr(0, 2), "02");
  EXPECT_EQ(host.ReadHex(4), Little(service.id()));

  host.WriteHex(kHostHello);
  host.WriteHex(kListenConnect);
  EXPECT_EQ(host.ReadHex(12), "14000000FFFFFF7F0B007100");
  EXPECT_EQ(host.ReadHex(4).substr(0, 2), "02");
  // The name has 13 characters, 0x0D, and three zeros fill it up to 16.
  EXPECT_EQ(host.ReadHex(20), "0D000000" + base::HexEncode("kelo_channel1\0\0\0", 16));
  EXPECT_TRUE(ConnectNamedPipe(L"chrome.kelo_channel1").is_valid());
}

// The greeting has 32 bytes. The first cut, at 7, falls into the header, and the second, at 27,
// into the text. Later two greetings arrive in one piece. The ids go up by two because each
// greeting is answered with two messages.
TEST_F(SessionBytes, MayArriveInAnyPieces) {
  const std::string greeting = Control(R"({"type":1})");
  session->Write(greeting.substr(0, 7));
  session->Write(greeting.substr(7, 20));
  session->Write(greeting.substr(27));
  EXPECT_EQ(ReadGreeted(), R"({"ipcSendId":"1","status":0,"type":51})");
  session->Write(greeting + greeting);
  EXPECT_EQ(ReadGreeted(), R"({"ipcSendId":"3","status":0,"type":51})");
  EXPECT_EQ(ReadGreeted(), R"({"ipcSendId":"5","status":0,"type":51})");
}

TEST_F(SessionBytes, MayHoldMessagesThatMakeNoSense) {
  std::string too_long = Control(R"({"type":1})");
  // Byte 16 is the lowest byte of the text's length. It now claims 100 characters where 12 bytes
  // follow, while the payload size stays right, so the next message can still be found.
  too_long[16] = 100;
  session->Write(too_long);
  for (const char* json : {"", "{", "[1]", "1", R"({"type":"1"})", R"({"type":0})"}) {
    session->Write(Control(json));
  }
  session->Write(Control(R"({"type":1})"));
  // The id is still 1, so none of the messages before got an answer.
  EXPECT_EQ(ReadGreeted(), R"({"ipcSendId":"1","status":0,"type":51})");
}

TEST_F(SessionBytes, EndTheServiceWhenAMessageNeverEnds) {
  std::string header = Control("").substr(0, 16);
  // The payload claims 4,294,967,280 bytes. With the header's 16 this is exactly 2^32, which would
  // be 0 in 32 bits.
  header.replace(0, 4, "\xF0\xFF\xFF\xFF");
  session->Write(header);
  const std::string megabyte(1 << 20, 'x');
  // The service has to take at least 127 megabytes before it gives up. The loop ends at 129, so
  // the test ends even if the service never closes the connection.
  int written = 0;
  while (written < 129 && session->Write(megabyte)) ++written;
  EXPECT_GE(written, 127);
  EXPECT_EQ(ReadJson(), "closed");
  // The service ends in order, with exit code 0, and doesn't crash.
  EXPECT_EQ(service.WaitForExitCode(), 0);
}

}  // namespace
}  // namespace transfer

// The names by which a host and the transfer service find each other. All of them
// live in the user's private runtime folder.
//
// A host begins so:
//   1. ShareData::GetServicePid tells the running service. While there is none the host starts the
//      program `peerhost`, and again each time that this ends: a copy gives way to a service that
//      is still ending.
//   2. It connects to ListenChannelName(that id) and sends IPC::kListenConnect. When the channel
//      closes without a reply, the host begins anew. When it can't connect, it tries a few times:
//      then the service has crashed, and it starts the program, too.
//   3. IPC::kListenConnectReply brings a string: the channel of its session. It connects to that,
//      or else begins anew, and may close the first channel.
//   4. Each message there is a string of JSON with "type" (see message_types.h) and "ipcSendId",
//      a text that counts from "1". CC::kInitialise starts the network core, with the members of
//      zenmo_network::NetworkConfig.
//   5. IPC::kCommunicate with two strings, this JSON and an empty body, fetches a page:
//        {"type":68,"ipcSendId":"2","serialID":"1","url":"http://...","msTimeout":10000}
//      C::kHttpReply brings the same "serialID", the page as its body, and the server's status as
//      "responseCode". "result" is a zenmo::NetworkError: kOk for an answer of any status,
//      kNotRunning while the core still starts, kHttpFailed when nobody answers.
//      An https:// page takes "type" 95, once such an answer has shown that the core runs. There
//      "result" is a zenmo_network::HttpCompletion's: 7 is also a refused connection.
// The service ends when the channel of any session is closed, also for its other hosts.
#pragma once

#include <string>

namespace transfer {

// Held by the running service for its whole life.
inline constexpr wchar_t kTransferMutex[] = L"MUTEX_ZENMO_KELO_2017_TRANS";
// Held by a host. While it is taken, a service that starts waits for the running one to end, and
// replaces one that hangs; see SingleInstanceGuard.
inline constexpr wchar_t kMainFormMutex[] = L"MUTEX_ZENMO_KELO_2017_MAINFORM";
// Held by a host that is closing. While only this one is taken, a service that starts replaces the
// running one after 5 s, whether that hangs or not.
inline constexpr wchar_t kDestroyMutex[] = L"MUTEX_ZENMO_KELO_2017_DESTROY";

// The channel where a service waits for hosts, by its process id.
inline std::string ListenChannelName(int service_pid) {
  return "KeloListen" + std::to_string(service_pid);
}

}  // namespace transfer

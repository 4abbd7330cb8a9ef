/*
 * Turns packets from other processes into messages for one window. A single thread polls the stop
 * event, the listening socket and the clients; it posts plain messages itself, and hands a
 * WM_COPYDATA to a thread of its own, which waits for the window's answer and sends it back. Start
 * opens the socket before it starts the polling thread, and the destructor joins that thread
 * before the descriptors close.
 */
#include "platform/shared/remote/window_listener.h"

#include <poll.h>
#include <sys/eventfd.h>

#include <cstdio>
#include <cstring>
#include <system_error>
#include <vector>

#include "platform/base/guid.h"
#include "platform/base/path_service.h"
#include "platform/shared/remote/window_protocol.h"
#include "platform/win32/local_socket.h"

namespace platform {
namespace {

// A procedure believes the pointers of the first two, and frees its state at the third.
bool MayComeFromOutside(UINT message) {
  return message != WM_COPYDATA && message != WM_WINDOWPOSCHANGED && message != WM_NCDESTROY;
}

// Runs on a detached thread that may outlive the listener, so it works only on its own copy of the
// bytes and a share of the client's socket.
void AnswerCopyData(HWND window, uintptr_t tag, const std::string& bytes,
                    const std::shared_ptr<base::ScopedFD>& client) {
  const COPYDATASTRUCT data{tag, static_cast<DWORD>(bytes.size()), bytes.data()};
  const LRESULT result = SendMessageW(window, WM_COPYDATA, 0, reinterpret_cast<LPARAM>(&data));
  send(client->get(), &result, sizeof(result), MSG_NOSIGNAL);
}

}  // namespace

std::unique_ptr<WindowListener> WindowListener::Start(HWND window,
                                                      const std::wstring& socket_prefix) {
  std::unique_ptr<WindowListener> listener(new WindowListener(window));
  if (!listener->Listen(socket_prefix)) return nullptr;
  try {
    listener->thread_ = std::thread(&WindowListener::Run, listener.get());
  } catch (const std::system_error&) {
    return nullptr;
  }
  return listener;
}

WindowListener::~WindowListener() {
  // The name goes first, so that nobody new finds the window while the thread ends. After a failed
  // Start the path or the thread may be missing.
  if (!path_.empty()) base::DeleteFile(path_);
  if (!thread_.joinable()) return;
  eventfd_write(stop_.get(), 1);
  thread_.join();
}

bool WindowListener::Listen(const std::wstring& socket_prefix) {
  base::FilePath folder;
  if (!base::PathService::Get(base::DIR_RUNTIME, &folder)) return false;
  stop_.reset(eventfd(0, EFD_CLOEXEC));
  socket_ = NewWindowSocket();
  // It gets its name once it listens: others delete a socket that refuses them.
  const std::wstring unique = base::UTF8ToWide(base::GenerateGUID());
  // Set before bind, so that the destructor removes the file if a later step fails. Until the
  // rename the name lacks the prefix that others search for.
  path_ = folder.Append(unique);
  const base::FilePath named = folder.Append(socket_prefix + unique);
  if (!stop_.is_valid() || !WithAddress(socket_.get(), path_, &bind) ||
      listen(socket_.get(), SOMAXCONN) != 0 ||
      rename(path_.AsUTF8().c_str(), named.AsUTF8().c_str()) != 0) {
    return false;
  }
  path_ = named;
  return true;
}

void WindowListener::Run() {
  constexpr int kRetryMs = 100;
  // Shared with the AnswerCopyData threads: a descriptor stays open, and its number isn't given to
  // another file, until the last answer has been sent.
  std::vector<std::shared_ptr<base::ScopedFD>> clients;
  bool out_of_descriptors = false;
  for (;;) {
    std::vector<pollfd> watched = {{stop_.get(), POLLIN, 0}};
    // With no descriptor free, a waiting connection would keep this socket readable and the loop
    // would spin. So it is left out of one poll, which lasts at most 100 ms, and then accept is
    // tried again.
    if (!out_of_descriptors) watched.push_back({socket_.get(), POLLIN, 0});
    for (const auto& client : clients) watched.push_back({client->get(), POLLIN, 0});
    poll(watched.data(), watched.size(), out_of_descriptors ? kRetryMs : -1);
    if (watched[0].revents != 0) return;

    // Neither accept nor the receives in Serve block, so they are simply tried, without a look at
    // revents.
    base::ScopedFD client(accept4(socket_.get(), nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
    out_of_descriptors = !client.is_valid() && (errno == EMFILE || errno == ENFILE);
    if (client.is_valid()) clients.push_back(std::make_shared<base::ScopedFD>(std::move(client)));
    std::erase_if(clients, [this](const auto& client) { return !Serve(client); });
  }
}

bool WindowListener::Serve(const std::shared_ptr<base::ScopedFD>& client) {
  WindowRequest request;
  std::string packet(sizeof(request) + kLargestCopyData, '\0');
  ssize_t size;
  // MSG_TRUNC gives a packet's full length even if it didn't fit, so the check below notices one
  // that was cut. A closed connection gives 0, which is too short for a header and returns false
  // as well.
  while ((size = recv(client->get(), packet.data(), packet.size(), MSG_TRUNC)) >= 0) {
    if (size < ssize_t{sizeof(request)} || size > std::ssize(packet)) return false;
    std::memcpy(&request, packet.data(), sizeof(request));
    if (request.kind == WindowRequest::kPost) {
      if (MayComeFromOutside(request.message)) {
        PostMessageW(window_, request.message, request.wparam, request.lparam);
      }
      continue;
    }
    // A send waits for the window's thread, and must hold up no post. It ends with the window.
    try {
      std::thread(&AnswerCopyData, window_, request.wparam,
                  packet.substr(sizeof(request), size - sizeof(request)), client)
          .detach();
    } catch (const std::system_error&) {
      // No answer will come, and dropping the client lets the sender's wait end.
      return false;
    }
  }
  // EAGAIN means that all waiting packets have been read; another error ends the connection.
  return errno == EAGAIN;
}

}  // namespace platform

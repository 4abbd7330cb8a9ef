// The other processes' end of a named window.
#include <poll.h>
#include <signal.h>

#include "platform/base/native_library.h"
#include "platform/base/path_service.h"
#include "platform/shared/remote/window_protocol.h"
#include "platform/win32/local_socket.h"

using namespace platform;

// One connection to a named window, with the owner's process id as it was when the connection was
// made. Deleting it closes the socket.
struct RemoteWindow {
  base::ScopedFD socket;
  pid_t owner;
};

namespace {

// The system completes a connection, and names the listener's process, without that
// process doing anything.
RemoteWindow* Connect(const base::FilePath& path) {
  base::ScopedFD socket = NewWindowSocket();
  if (!WithAddress(socket.get(), path, &connect)) {
    if (errno == ECONNREFUSED) base::DeleteFile(path);  // a dead process has left it
    return nullptr;
  }
  ucred owner;
  socklen_t size = sizeof(owner);
  if (getsockopt(socket.get(), SOL_SOCKET, SO_PEERCRED, &owner, &size) != 0) return nullptr;
  // A fork of a dead owner may still hold its socket.
  if (owner.pid != 0 && kill(owner.pid, 0) != 0 && errno == ESRCH) return nullptr;
  // An owner of pid 0, which Linux gives for a process outside this pid namespace, gets here
  // untested: kill(0, 0) would ask about the caller's own process group.
  return new RemoteWindow{std::move(socket), owner.pid};
}

// Waits without a limit, and again after a signal. A hang-up or an error on the socket ends the
// wait too, and shows in the send or recv that follows.
void WaitUntilReady(const RemoteWindow& window, short events) {
  pollfd watched = {window.socket.get(), events, 0};
  while (poll(&watched, 1, -1) < 0 && errno == EINTR) {
  }
}

// Header and data go out as one packet, so the listener learns the data's length from the packet's
// size. The socket doesn't block: a full queue gives false, as a closed connection does.
bool Send(const RemoteWindow& window, const WindowRequest& request, std::string_view data = {}) {
  std::string packet(reinterpret_cast<const char*>(&request), sizeof(request));
  packet += data;
  return send(window.socket.get(), packet.data(), packet.size(), MSG_NOSIGNAL) >= 0;
}

}  // namespace

ZENMO_EXPORT RemoteWindow* FindRemoteWindow(WindowKind kind, const wchar_t* class_name,
                                            const wchar_t* title) {
  base::FilePath folder;
  if (!base::PathService::Get(base::DIR_RUNTIME, &folder)) return nullptr;
  base::FileEnumerator sockets(folder, false, base::FileEnumerator::FILES,
                               WindowSocketPrefix(kind, class_name, title) + L"*");
  // Several windows may share a prefix; the first that takes the connection is given. Sockets of
  // dead owners are passed over.
  for (base::FilePath path; !(path = sockets.Next()).empty();) {
    if (RemoteWindow* window = Connect(path)) return window;
  }
  return nullptr;
}

ZENMO_EXPORT DWORD GetRemoteProcessId(const RemoteWindow* window) {
  return window ? window->owner : 0;
}

ZENMO_EXPORT BOOL PostRemoteMessage(RemoteWindow* window, UINT message, WPARAM wparam,
                                    LPARAM lparam) {
  // TRUE says that the packet has been queued, not that the window got it: the listener drops some
  // messages.
  return window && Send(*window, {WindowRequest::kPost, message, wparam, lparam});
}

ZENMO_EXPORT LRESULT SendCopyData(RemoteWindow* window, const COPYDATASTRUCT* data) {
  // The listener's buffer holds a header and kLargestCopyData bytes, and it drops a client whose
  // packet is larger.
  if (!window || !data || data->cbData > kLargestCopyData) return 0;
  WaitUntilReady(*window, POLLOUT);
  if (!Send(*window, {WindowRequest::kCopyData, WM_COPYDATA, data->dwData, 0},
            {static_cast<const char*>(data->lpData), data->cbData})) {
    return 0;
  }
  // An answer doesn't name its request, so a connection can carry one SendCopyData at a time. If
  // the listener closes it instead, recv gives 0 bytes and the result is 0, the same as a window's
  // own answer of 0.
  WaitUntilReady(*window, POLLIN);
  LRESULT result;
  return recv(window->socket.get(), &result, sizeof(result), 0) == sizeof(result) ? result : 0;
}

ZENMO_EXPORT void CloseRemoteWindow(RemoteWindow* window) { delete window; }

// Byte streams between two processes of the same user, found by name.
//
// A pipe is a local socket in the private runtime folder, so that no stranger
// reaches it. All descriptors are non-blocking.
#pragma once

#include <string_view>

#include "platform/base/file_path.h"
#include "platform/base/files.h"

// The end that others connect to. The name is free again when the object goes.
class NamedPipeServer {
 public:
  // Not valid when somebody has the name, or when it can't be a file's name; errno
  // tells why.
  explicit NamedPipeServer(std::wstring_view name);
  NamedPipeServer(const NamedPipeServer&) = delete;
  NamedPipeServer& operator=(const NamedPipeServer&) = delete;
  ~NamedPipeServer();

  bool is_valid() const { return socket_.is_valid(); }
  // Becomes readable when a client has come.
  int descriptor() const { return socket_.get(); }

  // The next client. No descriptor when nobody is there after all, with errno EAGAIN, or
  // on a failure.
  base::ScopedFD Accept();
  // Keeps the name, but nobody else can connect.
  void StopListening();

 private:
  const base::FilePath path_;
  const base::FilePath lock_path_;
  base::ScopedFD lock_;
  base::ScopedFD socket_;
};

// The other end. No descriptor while nobody waits under the name, or when another
// client was faster; errno tells why.
base::ScopedFD ConnectNamedPipe(std::wstring_view name);

// Tidies up behind servers that ended without doing so.
void RemoveAbandonedNamedPipes();

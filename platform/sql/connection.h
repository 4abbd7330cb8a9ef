// A database file, plain or enciphered, over SQLCipher.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/base/file_path.h"
#include "platform/sql/statement.h"

struct sqlite3;

namespace sql {

// One thread at a time. It never waits for a file that somebody else has locked.
class Connection {
 public:
  // Gets SQLite's code, and the statement that failed when there is one.
  using ErrorCallback = std::function<void(int error, Statement* statement)>;

  Connection() = default;
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;
  ~Connection() { Close(); }

  // These two count from the next open. The cache is counted in pages.
  void set_page_size(int bytes) { page_size_ = bytes; }
  void set_cache_size(int pages) { cache_size_ = pages; }
  void set_error_callback(ErrorCallback callback) { error_callback_ = std::move(callback); }

  // Neither creates a file. What a crashed writer left unfinished is undone. After a failure the
  // connection is closed.
  bool Open(const base::FilePath& path);
  // The key's UTF-8 is the pass phrase. The file's pages have the size that was set, or the
  // library's default; any other size fails as a wrong key does, with error 26.
  bool OpenWithKey(const base::FilePath& path, std::wstring_view key);
  bool is_open() const { return db_ != nullptr; }
  void Close();

  // False for an error, and when closed.
  bool Execute(const std::string& sql);
  bool BeginTransaction() { return Execute("BEGIN"); }
  bool CommitTransaction() { return Execute("COMMIT"); }
  Statement GetUniqueStatement(const std::string& sql);

  // Of the last failure, also after Close.
  int GetErrorCode() const { return error_code_; }
  int GetLastErrno() const { return last_errno_; }
  const std::string& GetErrorMessage() const { return error_message_; }

 private:
  friend class Statement;

  // These give SQLite's code, and report nothing.
  int OpenFile(const base::FilePath& path);
  int TryKey(const base::FilePath& path, const std::string& key, int page_size);
  int Run(const std::string& sql);

  void RollBackJournal(const base::FilePath& path);
  bool FinishOpen(int result);
  void OnError(int error, Statement* statement);

  sqlite3* db_ = nullptr;
  int page_size_ = 0;  // 0 is the library's default, here and below
  int cache_size_ = 0;
  ErrorCallback error_callback_;

  int error_code_ = 0;
  int last_errno_ = 0;
  std::string error_message_;
};

}  // namespace sql

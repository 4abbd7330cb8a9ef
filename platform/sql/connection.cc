#include "platform/sql/connection.h"

#include <sqlite3.h>

#include <utility>

#include "platform/base/encodings.h"

namespace sql {
namespace {

constexpr char kFirstRead[] = "SELECT count(*) FROM sqlite_master";

}  // namespace

bool Connection::Open(const base::FilePath& path) {
  int result = OpenFile(path);
  if (result == SQLITE_OK && page_size_ != 0) {
    result = Run("PRAGMA page_size=" + std::to_string(page_size_));
  }
  return FinishOpen(result);
}

bool Connection::OpenWithKey(const base::FilePath& path, std::wstring_view key) {
  RollBackJournal(path);
  // An enciphered file doesn't tell its page size.
  const std::string pass_phrase = base::WideToUTF8(key);
  int result = TryKey(path, pass_phrase, page_size_);
  if (result != SQLITE_OK && page_size_ != 0) result = TryKey(path, pass_phrase, 0);
  return FinishOpen(result);
}

int Connection::OpenFile(const base::FilePath& path) {
  Close();
  return sqlite3_open_v2(path.AsUTF8().c_str(), &db_, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX,
                         nullptr);
}

// A read rolls back the journal of a writer that has crashed, and from then on takes pages for as
// long as the journal's. A cipher that expects longer ones would write past their buffers. So this
// is done without a key, which the rollback doesn't need; the read itself then fails.
void Connection::RollBackJournal(const base::FilePath& path) {
  if (OpenFile(path) == SQLITE_OK) Run(kFirstRead);
  Close();
}

int Connection::TryKey(const base::FilePath& path, const std::string& key, int page_size) {
  int result = OpenFile(path);
  // Not by a pragma, since the text of a statement may be logged.
  if (result == SQLITE_OK) result = sqlite3_key(db_, key.data(), static_cast<int>(key.size()));
  // Never "PRAGMA page_size" here: a file written after it can't be read again.
  if (result == SQLITE_OK && page_size != 0) {
    result = Run("PRAGMA cipher_page_size=" + std::to_string(page_size));
  }
  // Only a read notices a wrong key.
  return result == SQLITE_OK ? Run(kFirstRead) : result;
}

bool Connection::FinishOpen(int result) {
  if (result == SQLITE_OK && cache_size_ != 0) {
    result = Run("PRAGMA cache_size=" + std::to_string(cache_size_));
  }
  if (result == SQLITE_OK) return true;
  OnError(result, nullptr);
  Close();
  return false;
}

void Connection::Close() { sqlite3_close_v2(std::exchange(db_, nullptr)); }

int Connection::Run(const std::string& sql) {
  return sqlite3_exec(db_, sql.c_str(), nullptr, nullptr, nullptr);
}

bool Connection::Execute(const std::string& sql) {
  if (!is_open()) return false;
  const int result = Run(sql);
  if (result != SQLITE_OK) OnError(result, nullptr);
  return result == SQLITE_OK;
}

Statement Connection::GetUniqueStatement(const std::string& sql) {
  sqlite3_stmt* statement = nullptr;
  if (is_open()) {
    const int result = sqlite3_prepare_v2(db_, sql.c_str(), -1, &statement, nullptr);
    if (result != SQLITE_OK) OnError(result, nullptr);
  }
  return Statement(this, statement);
}

void Connection::OnError(int error, Statement* statement) {
  error_code_ = error;
  last_errno_ = sqlite3_system_errno(db_);
  error_message_ = sqlite3_errmsg(db_);
  if (error_callback_) error_callback_(error, statement);
}

}  // namespace sql

// Opens the host's song database, checks it, and runs queries on a thread of its own.
//
// Though it is made for reading, it writes twice: it gives the file's owner the permission to
// write, and runs VACUUM on a file that fails the check. SQLite's errors are logged, 501 for
// each open.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/base/task_runner.h"
#include "platform/base/timer.h"
#include "platform/sql/connection.h"

namespace core {

// The public functions belong to the owner's thread, which isn't the database thread.
class DatabaseManager {
 public:
  using QueryCallback = std::function<void(sql::Statement*)>;

  // An empty key is for a plain file.
  explicit DatabaseManager(std::wstring key) : key_(std::move(key)) {}
  ~DatabaseManager() { Final(); }

  // Opens on the calling thread, and takes `thread` for its own even when that fails: for a
  // file that is missing, empty, locked or damaged beyond repair, and for a wrong key.
  bool InitForReadOnly(const base::FilePath& path, scoped_refptr<base::SequencedTaskRunner> thread);

  // After InitForReadOnly. The callback comes on the database thread; its statement has no rows
  // when the database isn't open or the text doesn't compile.
  void Query(std::wstring sql, QueryCallback callback);

  // Runs the queries that were asked for, ends the thread and closes the file.
  void Final();

 private:
  friend class DatabaseManagerTest;

  bool Open(const base::FilePath& path);
  bool CheckIntegrity();
  void OnSqlError(int error, sql::Statement* statement);

  // On the database thread.
  void DoQuery(const std::wstring& sql, const QueryCallback& callback);
  void RestartTimer();
  void FlushPending();

  void Report(int line, const std::string& message);
  void ReportEnvironment(const base::FilePath& path);
  void ReportCommitFailure(const std::wstring& sql);
  std::string FailureCodes() const;

  const std::wstring key_;
  sql::Connection connection_;
  int errors_logged_ = 0;
  scoped_refptr<base::SequencedTaskRunner> thread_;

  // The service only reads, so it has no use for these: statements that wait to run in one
  // transaction, and where reports go.
  std::vector<std::wstring> pending_;
  base::Timer flush_timer_;
  bool had_error_ = false;
  std::function<void(const std::string& line)> report_sink_;
};

}  // namespace core

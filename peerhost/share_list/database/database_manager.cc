#include "peerhost/share_list/database/database_manager.h"

#include <sys/vfs.h>

#include <exception>
#include <filesystem>
#include <utility>

#include "common/gbk.h"
#include "platform/base/files.h"
#include "platform/base/logging.h"
#include "platform/base/strings.h"

namespace core {
namespace {

namespace fs = std::filesystem;

constexpr int kMostErrorsLogged = 501;
constexpr base::TimeDelta kBetweenFlushes = base::TimeDelta::FromSeconds(5);

void ClearReadOnly(const base::FilePath& path) {
  std::error_code ignored;  // the open tells what matters
  fs::permissions(path.AsUTF8(), fs::perms::owner_write, fs::perm_options::add, ignored);
}

}  // namespace

bool DatabaseManager::InitForReadOnly(const base::FilePath& path,
                                      scoped_refptr<base::SequencedTaskRunner> thread) {
  report_sink_ = nullptr;
  thread_ = std::move(thread);
  if (path.empty() || connection_.is_open()) return false;
  connection_.set_page_size(4096);
  connection_.set_cache_size(64);
  base::FileInfo info;
  if (!base::GetFileInfo(path, &info) || info.size <= 0 || !Open(path)) return false;
  thread_->PostTask(FROM_HERE, [this] { RestartTimer(); });
  return true;
}

void DatabaseManager::Query(std::wstring sql, QueryCallback callback) {
  thread_->PostTask(FROM_HERE, [=, this] { DoQuery(sql, callback); });
}

void DatabaseManager::Final() {
  if (const auto thread = std::exchange(thread_, nullptr)) {
    thread->PostTask(FROM_HERE, [this] {
      flush_timer_.Stop();
      FlushPending();
    });
    thread->Stop();
  }
  connection_.Close();
}

bool DatabaseManager::Open(const base::FilePath& path) {
  ReportEnvironment(path);
  connection_.Close();
  ClearReadOnly(path);
  errors_logged_ = 0;
  connection_.set_error_callback(base::Bind(&DatabaseManager::OnSqlError, this));
  if (!(key_.empty() ? connection_.Open(path) : connection_.OpenWithKey(path, key_))) {
    Report(__LINE__, "@Error @OPEN DATABASE @{" + path.AsUTF8() + "} " + FailureCodes() +
                         " @Message {" + connection_.GetErrorMessage() + "}.");
    return false;
  }
  if (CheckIntegrity()) return true;
  connection_.Execute("VACUUM");
  if (CheckIntegrity()) return true;
  Report(__LINE__, "@Error @INTERGRITY CHECK @{DATABASE} " + FailureCodes() + " @Message{" +
                       connection_.GetErrorMessage() + "}.");
  connection_.Close();
  return false;
}

bool DatabaseManager::CheckIntegrity() {
  sql::Statement check = connection_.GetUniqueStatement("PRAGMA Integrity_Check");
  return check.Step() && base::FilePath::CompareEqualIgnoreCase(check.ColumnString16(0), L"ok");
}

void DatabaseManager::OnSqlError(int error, sql::Statement* statement) {
  if (errors_logged_ >= kMostErrorsLogged) return;
  ++errors_logged_;
  LOG(ERROR) << "SQLite error {code: " << error << ", msg: \"" << connection_.GetErrorMessage()
             << "\"} while executing {" << (statement ? statement->GetSQLStatement() : "") << "}.";
}

void DatabaseManager::DoQuery(const std::wstring& sql, const QueryCallback& callback) {
  FlushPending();
  try {
    sql::Statement statement = connection_.GetUniqueStatement(base::WideToUTF8(sql));
    if (callback) callback(&statement);
  } catch (const std::exception&) {
    ReportCommitFailure(sql);
  }
}

void DatabaseManager::RestartTimer() {
  flush_timer_.Start(FROM_HERE, kBetweenFlushes, [this] { FlushPending(); });
}

void DatabaseManager::FlushPending() {
  if (pending_.empty() || !connection_.is_open()) return;
  connection_.BeginTransaction();
  for (const std::wstring& sql : std::exchange(pending_, {})) {
    if (connection_.Execute(base::WideToUTF8(sql))) continue;
    had_error_ = true;
    ReportCommitFailure(sql);
  }
  connection_.CommitTransaction();
}

// Whoever reads the reports expects their words as they are spelt.
void DatabaseManager::Report(int line, const std::string& message) {
  if (!report_sink_) return;
  base::Time::Exploded t;
  base::Time::Now().LocalExplode(&t);
  report_sink_(
      base::StringPrintf("[%04d%02d%02d %02d%02d%02d:%03d]: [database_manager: %d]: ", t.year,
                         t.month, t.day_of_month, t.hour, t.minute, t.second, t.millisecond, line) +
      message + "\n");
}

void DatabaseManager::ReportEnvironment(const base::FilePath& path) {
  struct statfs system = {};
  const bool known = statfs(path.DirName().AsUTF8().c_str(), &system) == 0;
  const std::string free_bytes = known ? std::to_string(system.f_bavail * system.f_frsize) : "-1";
  Report(__LINE__, "@Info @ENVIROMENT @{DISK FREE SPACE} @{" + free_bytes + "} @Code {0}.");
  if (!path.IsAbsolute()) return;
  const std::string type = known ? base::StringPrintf("0x%lX", system.f_type) : "UNKNOWN";
  Report(__LINE__, "@Info @ENVIROMENT @{FileSystem} @{" + std::to_string(system.f_flags) + ", " +
                       type + "} @Code {0}.");
}

void DatabaseManager::ReportCommitFailure(const std::wstring& sql) {
  std::string text = zenmo::ToGbk(sql);
  if (!connection_.GetErrorMessage().empty()) text += " error: " + connection_.GetErrorMessage();
  Report(__LINE__, "@Error @DATABASE COMMIT @{NONE} @Failed @Code {" +
                       std::to_string(connection_.GetLastErrno()) + "} @Message {" + text + "}.");
}

std::string DatabaseManager::FailureCodes() const {
  return base::StringPrintf("@Failed @Code {%d} @ErrorNO {%d}", connection_.GetErrorCode(),
                            connection_.GetLastErrno());
}

}  // namespace core

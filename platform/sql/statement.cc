/*
 * Runs one compiled statement through the SQLite C API: Step moves to a row, and the column
 * readers then take values from that row. Errors go to the connection together with the statement,
 * so the caller of Step sees just true or false.
 */
#include "platform/sql/statement.h"

#include <sqlite3.h>

#include "platform/base/encodings.h"
#include "platform/sql/connection.h"

namespace sql {

void Statement::Finalize::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

bool Statement::Step() {
  if (!is_valid()) return false;
  const int result = sqlite3_step(statement_.get());
  if (result != SQLITE_ROW && result != SQLITE_DONE) connection_->OnError(result, this);
  return result == SQLITE_ROW;
}

int32_t Statement::ColumnInt(int column) const {
  return sqlite3_column_int(statement_.get(), column);
}

int64_t Statement::ColumnInt64(int column) const {
  return sqlite3_column_int64(statement_.get(), column);
}

std::wstring Statement::ColumnString16(int column) const {
  const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_.get(), column));
  if (!text) return {};
  // The length is asked for after the text: sqlite3_column_text may convert the value to UTF-8,
  // and the count has to be of that form.
  return base::UTF8ToWide(std::string_view(text, sqlite3_column_bytes(statement_.get(), column)));
}

const char* Statement::GetSQLStatement() const {
  return is_valid() ? sqlite3_sql(statement_.get()) : "";
}

}  // namespace sql

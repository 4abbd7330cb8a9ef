// One compiled SQL statement, and the row that it stands on.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

struct sqlite3_stmt;

namespace sql {

class Connection;

// Made by its connection, used on that one's thread, and destroyed before that closes.
class Statement {
 public:
  // False when the connection was closed or the text didn't compile. Such a statement has
  // no rows.
  bool is_valid() const { return statement_ != nullptr; }
  // To the next row. False at the end, and for an error, which the connection reports.
  bool Step();

  // Of the current row, counted from 0. Other types are converted; NULL is 0 or empty.
  int32_t ColumnInt(int column) const;
  int64_t ColumnInt64(int column) const;
  bool ColumnBool(int column) const { return ColumnInt(column) != 0; }
  std::wstring ColumnString16(int column) const;

  const char* GetSQLStatement() const;

 private:
  friend class Connection;
  struct Finalize {
    void operator()(sqlite3_stmt* statement) const;
  };

  Statement(Connection* connection, sqlite3_stmt* statement)
      : connection_(connection), statement_(statement) {}

  Connection* connection_;
  std::unique_ptr<sqlite3_stmt, Finalize> statement_;
};

}  // namespace sql

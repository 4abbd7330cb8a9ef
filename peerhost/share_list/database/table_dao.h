// The layout of one table of the host's song database.
#pragma once

#include <span>
#include <string_view>

namespace core {

class TableDAO {
 public:
  struct Column {
    std::wstring_view name;
    std::wstring_view definition;  // as the host creates it
  };

  virtual ~TableDAO() = default;
  virtual std::wstring_view GetTableName() const = 0;
  virtual std::span<const Column> GetColumns() const = 0;
};

}  // namespace core

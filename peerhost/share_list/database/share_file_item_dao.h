// Reads the table of the songs that the host has marked for sharing.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "peerhost/share_list/database/table_dao.h"
#include "peerhost/share_list/share_file.h"

namespace core {

class DatabaseManager;

// Held by a shared_ptr.
class ShareFileItemDAO final : public TableDAO,
                               public std::enable_shared_from_this<ShareFileItemDAO> {
 public:
  using RowsCallback = std::function<void(std::vector<ShareFile>)>;

  std::wstring_view GetTableName() const override { return L"ShareFileItems"; }
  std::span<const Column> GetColumns() const override;

  // The callback comes once, on the database thread, with the rows whose id is positive: none
  // when the table can't be read. It doesn't come when this object has gone by then. False
  // without a database.
  bool LoadAll(DatabaseManager* database, RowsCallback callback);

 private:
  std::wstring BuildSelect() const;
};

}  // namespace core

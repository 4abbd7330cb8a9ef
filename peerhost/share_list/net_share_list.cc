#include "peerhost/share_list/net_share_list.h"

#include "common/data_folder.h"
#include "peerhost/share_list/database/database_manager.h"
#include "peerhost/share_list/database/share_file_item_dao.h"
#include "platform/base/encodings.h"
#include "platform/base/message_loop.h"
#include "platform/base/settings.h"

namespace {

std::wstring DatabaseKey() {
  return base::UTF8ToWide(
      base::GetSetting("SONG_DATABASE_KEY", "3A9D02E1F5C86B4D0E7A19C3B52F8D60"));
}

bool CanBeShared(const ShareFile& file) {
  return file.last_write_time != 0 && file.file_size != 0 && file.is_updated_md5 &&
         file.md5 != base::MD5Digest{} &&
         file.file_name.find_first_of(L"/\\") != std::wstring::npos;
}

}  // namespace

NetShareList::NetShareList(const SharingWaits& waits)
    : updater_(std::make_shared<NetShareUpdater>(waits)) {}

NetShareList::~NetShareList() { Reset(); }

void NetShareList::OpenDatabase() {
  if (!database_) {
    const auto thread = base::NewThreadTaskRunner("NetShareList");
    if (!thread) return;
    database_ = std::make_unique<core::DatabaseManager>(DatabaseKey());
    database_->InitForReadOnly(GetDataFolder(L"RURozodA3.db"), thread);
    table_ = std::make_shared<core::ShareFileItemDAO>();
    callbacks_.emplace(base::MessageLoop::current()->task_runner());
  }
  table_->LoadAll(database_.get(),
                  callbacks_->Make(base::Bind(&NetShareList::OnDatabaseLoaded, this)));
}

void NetShareList::Reset() {
  CloseDatabase();
  updater_->Unload();
}

void NetShareList::CloseDatabase() {
  callbacks_.reset();
  table_.reset();
  database_.reset();  // joins the thread, which may have held the table access until then
}

void NetShareList::OnDatabaseLoaded(std::vector<ShareFile> rows) {
  CloseDatabase();
  std::erase_if(rows, std::not_fn(CanBeShared));
  if (on_loaded_) on_loaded_(rows);
  updater_->Load(std::move(rows));
}

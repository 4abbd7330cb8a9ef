#include "peerhost/share_list/database/share_file_item_dao.h"

#include "common/hash_text.h"
#include "peerhost/share_list/database/database_manager.h"

namespace core {
namespace {

constexpr std::wstring_view kText = L"nvarchar(260) NOT NULL DEFAULT ''";
constexpr std::wstring_view kInteger = L"integer NOT NULL DEFAULT 0";
constexpr std::wstring_view kTime = L"BigInt NOT NULL DEFAULT 0";

// In the order of the query.
constexpr TableDAO::Column kColumns[] = {
    {L"id", L"integer PRIMARY KEY NOT NULL"},
    {L"FileName", kText},
    {L"FileNamePure", kText},
    {L"FileSize", kInteger},
    {L"MD5", L"char(32)"},
    {L"ShareFileType", kInteger},
    {L"Duration", kInteger},
    {L"CalcuDurationTimes", kInteger},
    {L"CalcuTagTimes", kInteger},
    {L"BitRate", kInteger},
    {L"LastWriteTime", kTime},
    {L"FileHashUpdateTime", kTime},
    {L"FileSource", kText},
    {L"Artist", kText},
    {L"Album", kText},
    {L"CreateTime", kTime},
    {L"IsUpdatedMD5", L"Boolean NOT NULL DEFAULT 0"},
    {L"SongName", kText},
    {L"AlbumSinger", kText},
    {L"Channels", kInteger},
    {L"TrackNumber", kText},
    {L"TrackTotal", kText},
    {L"SampleRate", kInteger},
    {L"Format", kText},
    {L"Genre", kText},
    {L"RecordedDate", kText},
    {L"AlbumImg", kText},
};

void ReadRow(const sql::Statement& row, ShareFile* file) {
  file->SetFileName(row.ColumnString16(1));
  file->file_name_pure = row.ColumnString16(2);
  file->file_size = row.ColumnInt(3);
  zenmo::ParseHashText(row.ColumnString16(4), &file->md5);
  file->share_file_type = row.ColumnInt(5);
  file->duration = base::TimeDelta::FromMilliseconds(row.ColumnInt(6));
  file->calculated_duration_times = static_cast<uint8_t>(row.ColumnInt(7));
  file->calculated_tag_times = static_cast<uint8_t>(row.ColumnInt(8));
  file->bit_rate = row.ColumnInt(9);
  file->last_write_time = row.ColumnInt64(10);
  file->file_hash_update_time = row.ColumnInt64(11);
  file->file_source = row.ColumnString16(12);
  file->artist = row.ColumnString16(13);
  file->album = row.ColumnString16(14);
  file->is_updated_md5 = row.ColumnBool(16);
  file->song_name = row.ColumnString16(17);
  file->album_singer = row.ColumnString16(18);
  file->channels = row.ColumnInt(19);
  file->track_number = row.ColumnString16(20);
  file->track_total = row.ColumnString16(21);
  file->sample_rate = row.ColumnInt(22);
  file->format = row.ColumnString16(23);
  file->genre = row.ColumnString16(24);
  file->recorded_date = row.ColumnString16(25);
  file->album_image = row.ColumnString16(26);
}

std::vector<ShareFile> ReadRows(sql::Statement* statement) {
  std::vector<ShareFile> files;
  while (statement->Step()) {
    const int32_t id = statement->ColumnInt(0);
    if (id <= 0) continue;
    // Moving the large records costs more than room that is never touched.
    if (files.size() == files.capacity()) files.reserve(8 * files.size());
    ReadRow(*statement, &files.emplace_back(id));
  }
  return files;
}

}  // namespace

std::span<const TableDAO::Column> ShareFileItemDAO::GetColumns() const { return kColumns; }

bool ShareFileItemDAO::LoadAll(DatabaseManager* database, RowsCallback callback) {
  if (!database) return false;
  database->Query(BuildSelect(), [self = weak_from_this(), callback](sql::Statement* statement) {
    if (!self.expired()) callback(ReadRows(statement));
  });
  return true;
}

std::wstring ShareFileItemDAO::BuildSelect() const {
  std::wstring names;
  for (const Column& column : GetColumns()) {
    if (!names.empty()) names += L", ";
    names += column.name;
  }
  return L"Select " + names + L" From " + std::wstring(GetTableName());
}

}  // namespace core

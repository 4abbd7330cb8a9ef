/*
 * Turns a shared file into the compact item that is announced, and writes a batch of such items
 * behind a head into bytes. WriteBatchRequest expects no more items than kMostItemsInABatch, which
 * its buffer and the one-byte count easily hold.
 */
#include "peerhost/share_list/announce/announcement.h"

#include "common/gbk.h"
#include "common/memory_writer.h"
#include "platform/base/file_path.h"

namespace core {

// The bit rate is rounded to the nearest thousand: 127,600 gives 128,100 / 1000 = 128. The sum is
// made in 64 bits, so adding 500 can't overflow.
HashItem::HashItem(const ShareFile& file)
    : id(file.id),
      name(base::FilePath(file.file_name_pure.empty() ? file.file_name : file.file_name_pure)
               .BaseName()
               .value()),
      md5(file.md5),
      file_size(static_cast<uint32_t>(file.file_size)),
      bit_rate(static_cast<uint16_t>((int64_t{file.bit_rate} + 500) / 1000)),
      duration(static_cast<uint16_t>(file.duration.InSeconds())) {}

std::vector<uint8_t> WriteBatchRequest(const BatchHead& head, std::span<const HashItem> items) {
  constexpr size_t kLongestName = 50;
  // The head takes 18 bytes and an item at most 25 + 50 = 75, so 15 items make 18 + 1125 = 1143.
  uint8_t buffer[2048];  // the largest batch takes 1143
  zenmo::MemoryWriter writer(buffer, sizeof(buffer));
  writer.Write(kBatchCode);
  writer.Write(head.user_id);
  writer.Write(head.client_tag);
  writer.Write(head.batch_id);
  writer.Write(head.server_time);
  writer.Write(uint8_t{0});
  writer.Write(static_cast<uint8_t>(items.size()));
  for (const HashItem& item : items) {
    std::string name = zenmo::ToGbk(item.name);
    // Measured in GBK bytes, not characters. Cutting the name could split a two-byte character, so
    // it is emptied, and the item goes out with a length of 0.
    if (name.size() > kLongestName) name.clear();
    writer.Write(item.md5);
    writer.Write(item.file_size);
    writer.Write(item.duration);
    writer.Write(item.bit_rate);
    writer.Write(static_cast<uint8_t>(name.size()));
    writer.Write(name.data(), name.size());
  }
  return {buffer, buffer + writer.length()};
}

uint32_t SecondsSince2000(base::Time time) {
  // Midnight at UTC+8 comes eight hours before midnight UTC: 946,684,800 - 28,800 = 946,656,000.
  return static_cast<uint32_t>(time.ToTimeT() - 946'656'000);
}

}  // namespace core

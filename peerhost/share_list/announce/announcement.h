// How songs are announced to the servers. Numbers have their lowest byte first.
//
//   request   136 (2 bytes), user id 4, client tag 2, batch id 4, time 4, 0, count of items
//   an item   MD5 16, size 4, seconds 2, kilobits a second 2, length of the name, the name
//   answers   136 (2), batch id 4, a value of 4 for each item; or 125 (2), an id 4, its value 4
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "peerhost/share_list/share_file.h"

namespace core {

inline constexpr int32_t kAnnounceCommand = 46;
inline constexpr uint16_t kBatchCode = 136;
inline constexpr uint16_t kSingleAnswerCode = 125;
inline constexpr size_t kMostItemsInABatch = 15;

struct HashItem {
  explicit HashItem(const ShareFile& file);

  int32_t id;
  std::wstring name;  // without folders
  base::MD5Digest md5;
  uint32_t file_size;
  uint16_t bit_rate;
  uint16_t duration;
};

struct BatchHead {
  uint32_t user_id;
  uint16_t client_tag;
  int32_t batch_id;
  uint32_t server_time;
};

// Names are in code page 936; one of more than 50 bytes is left out.
std::vector<uint8_t> WriteBatchRequest(const BatchHead& head, std::span<const HashItem> items);

// The servers' clock, which began in 2000 at UTC+8.
uint32_t SecondsSince2000(base::Time time = base::Time::Now());

}  // namespace core

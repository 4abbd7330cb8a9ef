#include "peerhost/records/transfers/download_stat_json.h"

#include <algorithm>
#include <span>

#include "common/memory_writer.h"
#include "peerhost/records/transfers/field_table.h"
#include "platform/base/numbers.h"

namespace transfer {
namespace {

std::string EncodeSources(std::span<const zenmo_p2p::SourceStatItem> sources, size_t most) {
  uint8_t buffer[20480];  // what doesn't fit is cut
  zenmo::MemoryWriter writer(buffer, sizeof(buffer));
  for (const zenmo_p2p::SourceStatItem& source : sources.first(std::min(most, sources.size()))) {
    writer.Write(source.ip);
    writer.Write(source.port);
    writer.Write(source.sourceType);
    writer.Write(source.subType);
    writer.Write(source.dropped);
    writer.Write(source.speed);
    writer.Write(source.state);
    writer.Write(source.counter);
    writer.Write(source.level);
    writer.Write(source.spare);
    writer.Write(source.pending);
    writer.Write(source.active);
  }
  return base::HexEncode(buffer, writer.length());
}

base::DictionaryValue CloudBufferOf(const zenmo_p2p::CloudBufferStat& stat) {
  using Record = zenmo_p2p::CloudBufferStat;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(cloudBufFirstBlockTime),
      JSON_FIELD(cloudBufAvgSpeed),
      JSON_FIELD(cloudBufEnable),
      JSON_FIELD(hasCloudBufFlag),
      JSON_FIELD(cloudBufFailed),
      JSON_FIELD(cloudBufResponseCode),
      JSON_FIELD(ip),
      JSON_FIELD(totalTime),
  };
  return ToObject(kFields, stat);
}

// What both records have.
template <class Record>
void WriteCommon(const Record& stat, size_t most_sources, base::DictionaryValue* message) {
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(isp),
      JSON_FIELD(hash),
      JSON_FIELD(seafileCount),
      JSON_FIELD(seafileTimeoutCount),
      JSON_FIELD(cdnSeafileCount),
      JSON_FIELD(cdnSeafileTimeoutCount),
      JSON_FIELD(sourceCount),
      JSON_FIELD(sourceAvgSpeed),
      JSON_FIELD(avgSpeed),
      JSON_FIELD(sourceTimeoutRate),
      JSON_FIELD(souceHasDownloadRate),
      JSON_FIELD(sourceChecksumCount),
      JSON_FIELD(sourceChecksumTimeout),
      JSON_FIELD(sourceChecksumFileNoExist),
      JSON_FIELD(sourceChecksumChannelFull),
      JSON_FIELD(theHighestSpeed),
      JSON_FIELD(thisHighestSpeed),
      JSON_FIELD(firstP2PBlockRecvTime),
  };
  WriteFields(kFields, stat, message);
  message->Set("cbDetail", CloudBufferOf(stat.cloudBuffer));
  message->SetString("p2pSourceInfo", EncodeSources(stat.sources, most_sources));
}

}  // namespace

void WriteDownloadStat(const zenmo_p2p::TaskDownloadStat& stat, base::DictionaryValue* message) {
  using Record = zenmo_p2p::TaskDownloadStat;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(fileSize),
      JSON_FIELD(hasDownloadSize),
      JSON_FIELD(totalAvgSpeed),
  };
  WriteFields(kFields, stat, message);
  WriteCommon(stat, /*most_sources=*/931, message);
}

void WriteResultStat(const zenmo_p2p::TaskResultStat& stat, base::DictionaryValue* message) {
  using Record = zenmo_p2p::TaskResultStat;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(hasSendLess30K),       JSON_FIELD(success),           JSON_FIELD(failedCode),
      JSON_FIELD(thisLowestSpeed),      JSON_FIELD(less30KCount),      JSON_FIELD(cloudDownCount),
      JSON_FIELD(cloudDownFailedCount), JSON_FIELD(cloudDownAvgSpeed),
  };
  WriteFields(kFields, stat, message);
  WriteCommon(stat, /*most_sources=*/901, message);
  // Hosts read a number here, and a truth value while the task runs.
  message->SetInteger("cbDetail.cloudBufFailed", stat.cloudBuffer.cloudBufFailed);
}

}  // namespace transfer

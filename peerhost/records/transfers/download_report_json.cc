#include "peerhost/records/transfers/download_report_json.h"

#include "peerhost/records/transfers/field_table.h"

namespace transfer {
namespace {

using Record = zenmo_p2p::TP2PStat;

// Hosts read the keys as they are spelt here.
constexpr Field<Record> kPeers[] = {
    JSON_FIELD(aveSourceWndSize),
    JSON_FIELD(avgSourceSpeed),
    JSON_FIELD(avgSpeed),
    JSON_FIELD(downType),
    JSON_FIELD(duplicateBlock),
    JSON_FIELD(errorBlock),
    JSON_FIELD(hashServerIndex),
    JSON_FIELD(ownerCount),
    JSON_FIELD(seaFileCount),
    JSON_FIELD(seaFileRequestCount),
    JSON_FIELD(seaFileTimeOutCnt),
    JSON_FIELD(srcMaxSend),
    JSON_FIELD(srcTimeout),
    JSON_FIELD(srcTimeoutW),
    JSON_FIELD(srcTimeoutN),
    JSON_FIELD(srcTotalCount),
    JSON_FIELD(srcValid),
    JSON_FIELD(srcUsed),
    JSON_FIELD(srcUsedW),
    JSON_FIELD(srcUsedN),
    JSON_FIELD(srcDownload),
    JSON_FIELD(fileNotExist),
    JSON_FIELD(firstTimeSealFileRespTime),
    JSON_FIELD(seaFileRespErrorCode),
    JSON_FIELD(srcHasDownload),
    JSON_FIELD(srcDownloadLastBlock),
    JSON_FIELD(timeRecord64K),
    JSON_FIELD(totalBlock),
    JSON_FIELD(errorCode),
    JSON_FIELD(resource_name),
    JSON_FIELD(path_file_name),
    JSON_FIELD(fileSource),
    JSON_FIELD(hash),
    JSON_FIELD(hasPlaying),
    JSON_FIELD(radio),
    JSON_FIELD(seaFileLessThan50),
    JSON_FIELD(success),
    JSON_FIELD(downKByte),
    JSON_FIELD(udpSeafile),
    JSON_FIELD(tcpSeafile),
    JSON_FIELD(callme),
    JSON_FIELD(checkSumFailure),
    JSON_FIELD(callmeFailure),
    JSON_FIELD(callmeTimeout),
    JSON_FIELD(callmeNoFindUser),
};

constexpr Field<Record> kCloudDownload[] = {
    JSON_FIELD(cloudAvgDownSize),
    JSON_FIELD(cloudAvgFileDownSpeed),
    JSON_FIELD(cloudAvgReqSize),
    JSON_FIELD(cloudCantGetHash),
    JSON_FIELD(cloudDownResponseCode),
    JSON_FIELD(cloudEnabled),
    JSON_FIELD(cloudEnabledNotForCloudList),
    JSON_FIELD(cloudFileDownSize),
    JSON_FIELD(cloudHasDown),
    JSON_FIELD(cloudIsDownFail),
    JSON_FIELD(cloudIsDownSucc),
    JSON_FIELD(cloudIsFailWithCloudDown),
    JSON_FIELD(cloudIsFailWithFullCloud),
    JSON_FIELD(cloudIsFailWithHash),
    JSON_FIELD(cloudIsFullDown),
    JSON_FIELD(cloudKnownNoHash),
    JSON_FIELD(cloudNoHashCopy),
    JSON_FIELD(cloudNumReq),
    JSON_FIELD(cloudNumReqBroken),
    JSON_FIELD(cloudSpanDownResponse),
    JSON_FIELD(cloudSpanQueryHash),
    JSON_FIELD(cloudTrackResponseCode),
    JSON_FIELD(cloudTrackTimes),
    JSON_FIELD(cloudTrackMilliseconds),
    JSON_FIELD(cloudQueryError),
};

constexpr Field<Record> kCloudBuffer[] = {
    JSON_FIELD(cloudBufAvgSpeed),     JSON_FIELD(cloudBufFirstBlockTime),
    JSON_FIELD(cloudBufResponseCode), JSON_FIELD(cloudBufUrlIP),
    JSON_FIELD(hasCloudBufFlag),      JSON_FIELD(cloudBufEnable),
    JSON_FIELD(cloudBufFailed),
};

constexpr Field<Record> kContentServers[] = {
    {"downType", &Record::cdnDownType},
    JSON_FIELD(cloundUserType),
    JSON_FIELD(p2pDownKB),
    JSON_FIELD(cdnDownKB),
    JSON_FIELD(bufDownKB),
    JSON_FIELD(ispDownKB),
    JSON_FIELD(fullDownKB),
    JSON_FIELD(bitRate),
    JSON_FIELD(cdnRequestCount),
    JSON_FIELD(cdnRequestFailedCount),
    JSON_FIELD(cdnBufRequestCount),
    JSON_FIELD(cdnBufRequestFailedCount),
    JSON_FIELD(cdnRequestUrlCount),
    JSON_FIELD(cdnRequestUrlFailedCount),
    JSON_FIELD(cdnNotExsitCount),
    JSON_FIELD(cdnBufNotExsitCount),
    JSON_FIELD(cdnBufRespoenTime),
    JSON_FIELD(cdnUrlResponeTime),
    JSON_FIELD(cdnDataResponeTime),
    JSON_FIELD(ispRequestCount),
    JSON_FIELD(ispRequestFailedCount),
    JSON_FIELD(ispFirstBlockTime),
    JSON_FIELD(ispAvgSpeed),
    JSON_FIELD(ispNotExsitCount),
    JSON_FIELD(ispSpeedSlowCount),
    JSON_FIELD(hasPlay),
    JSON_FIELD(usingCdnWithoutFlag),
    JSON_FIELD(haveBackupCdn),
    JSON_FIELD(usedBackupCdn),
};

base::DictionaryValue PeersOf(const Record& stat) {
  base::DictionaryValue peers = ToObject(kPeers, stat);
  peers.SetInteger("checkSumTimeout.first", stat.checkSumTimeout.first);
  peers.SetInteger("checkSumTimeout.secon", stat.checkSumTimeout.second);
  using Reason = std::pair<int32_t, int32_t>;
  static constexpr Field<Reason> kReason[] = {{"reason", &Reason::first},
                                              {"count", &Reason::second}};
  const std::vector<Reason> reasons(stat.callmeFailureReason.begin(),
                                    stat.callmeFailureReason.end());
  peers.Set("callmeFailureReason", ToList(kReason, reasons));
  return peers;
}

base::ListValue SourcesOf(const std::vector<zenmo_p2p::SourceRecord>& sources) {
  using Record = zenmo_p2p::SourceRecord;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(userID),      JSON_FIELD(aveWndSize), JSON_FIELD(count),
      JSON_FIELD(checkSumRet), JSON_FIELD(ip),         JSON_FIELD(aveSpeed),
  };
  return ToList(kFields, sources);
}

}  // namespace

void WriteDownloadReport(const zenmo_p2p::TP2PStat& stat, base::DictionaryValue* message) {
  message->Set("dlDetail", PeersOf(stat));
  message->Set("cdDetail", ToObject(kCloudDownload, stat));
  message->Set("cbDetail", ToObject(kCloudBuffer, stat));
  message->Set("cdnDetail", ToObject(kContentServers, stat));
  message->SetInteger("suDetail.sourceAvgSpeed", stat.sourceAvgSpeed);
  message->SetInteger("suDetail.sourceAvgWndSize", stat.sourceAvgWndSize);
  message->Set("suDetail.sources", SourcesOf(stat.sources));
}

}  // namespace transfer

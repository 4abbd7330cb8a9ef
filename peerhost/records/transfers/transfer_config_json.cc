#include "peerhost/records/transfers/transfer_config_json.h"

#include "peerhost/records/transfers/field_table.h"

namespace transfer {
namespace {

using Record = zenmo_p2p::TransferConfig;

constexpr Field<Record> kFields[] = {
    JSON_FIELD(maxSource),
    JSON_FIELD(maxSeaFile),
    JSON_FIELD(maxSeaFileTimeOutCount),
    JSON_FIELD(maxUpFile),
    JSON_FIELD(maxDownFile),
    JSON_FIELD(maxUpBand),
    JSON_FIELD(maxDownBand),
    JSON_FIELD(postToServerType),
    JSON_FIELD(cloudBufferAddress),
    JSON_FIELD(queryMP3DownloadUrl),
    JSON_FIELD(queryMVDownloadUrl),
    JSON_FIELD(speedMode),
    JSON_FIELD(appID),
    JSON_FIELD(channelID),
    JSON_FIELD(isNetbar),
    JSON_FIELD(defaultISP),
    JSON_FIELD(noUploadWhenDownloading),
    JSON_FIELD(vipDownloadAccelerate),
    JSON_FIELD(vipDownloadAccelerateConfig),
    JSON_FIELD(vipPlayingAccelerate),
    JSON_FIELD(cloudBufferEnable),
    JSON_FIELD(cloudDownEnable),
    JSON_FIELD(listenStandardCloudSpeedEnable),
    JSON_FIELD(listenHighCloudSpeedEnable),
    JSON_FIELD(listenPerfectCloudSpeedEnable),
    JSON_FIELD(listenMVStandardCloudSpeedEnable),
    JSON_FIELD(listenMVHighCloudSpeedEnable),
    JSON_FIELD(listenMVSuperCloudSpeedEnable),
    JSON_FIELD(listenMVPerfectCloudSpeedEnable),
    JSON_FIELD(listenStandardGuaranteesEnable),
    JSON_FIELD(listenHighGuaranteesEnable),
    JSON_FIELD(listenPerfectGuaranteesEnable),
    JSON_FIELD(listenMVStandardGuaranteesEnable),
    JSON_FIELD(listenMVHighGuaranteesEnable),
    JSON_FIELD(listenMVSuperGuaranteesEnable),
    JSON_FIELD(listenMVPerfectGuaranteesEnable),
    JSON_FIELD(downStandardGuaranteesEnable),
    JSON_FIELD(downHighGuaranteesEnable),
    JSON_FIELD(downPerfectGuaranteesEnable),
    JSON_FIELD(downMVStandardGuaranteesEnable),
    JSON_FIELD(downMVHighGuaranteesEnable),
    JSON_FIELD(downMVSuperGuaranteesEnable),
    JSON_FIELD(downMVPerfectGuaranteesEnable),
    JSON_FIELD(downStandardCloudEnable),
    JSON_FIELD(downHighCloudEnable),
    JSON_FIELD(downPerfectCloudEnable),
    JSON_FIELD(cloudBufferLowRange),
    JSON_FIELD(cloudBufferMidRange),
    JSON_FIELD(cloudBufferHighRange),
    JSON_FIELD(playBufferLowSize),
    JSON_FIELD(playBufferMidSize),
    JSON_FIELD(playBufferHighSize),
    JSON_FIELD(playBufferMvStandardSize),
    JSON_FIELD(playBufferMvHighSize),
    JSON_FIELD(playBufferMvSuperSize),
    JSON_FIELD(playBufferMvPerfectSize),
    JSON_FIELD(downLowRange),
    JSON_FIELD(downMidRange),
    JSON_FIELD(downHighRange),
    JSON_FIELD(downMvStandardRange),
    JSON_FIELD(downMvHighRange),
    JSON_FIELD(downMvSuperRange),
    JSON_FIELD(downMvPerfectRange),
    JSON_FIELD(idletimeBegin),
    JSON_FIELD(idletimeEnd),
    JSON_FIELD(playIdleBufferStandardSize),
    JSON_FIELD(playIdleBufferHighSize),
    JSON_FIELD(playIdleBufferPerfectSize),
    JSON_FIELD(playIdleBufferMvStandardSize),
    JSON_FIELD(playIdleBufferMvHighSize),
    JSON_FIELD(playIdleBufferMvSuperSize),
    JSON_FIELD(playIdleBufferMvPerfectSize),
    JSON_FIELD(downIdletimeStandardCloudEnable),
    JSON_FIELD(downIdletimeHighCloudEnable),
    JSON_FIELD(downIdletimePerfectCloudEnable),
    JSON_FIELD(downMvStandardIdletimeCloudEnable),
    JSON_FIELD(downMvHighIdletimeCloudEnable),
    JSON_FIELD(downMvSuperIdletimeCloudEnable),
    JSON_FIELD(downMvPerfectIdletimeCloudEnable),
    JSON_FIELD(downIdletimeLowRange),
    JSON_FIELD(downIdletimeMidRange),
    JSON_FIELD(downIdletimeHighRange),
    JSON_FIELD(downMvStandardIdletimeRange),
    JSON_FIELD(downMvHighIdletimeRange),
    JSON_FIELD(downMvSuperIdletimeRange),
    JSON_FIELD(downMvPerfectIdletimeRange),
    JSON_FIELD(chargeSongSpeedEnable),
    JSON_FIELD(chargeMVSpeedEnable),
    JSON_FIELD(MVStandardRecommendCloudSpeedEnable),
    JSON_FIELD(MVHighRecommendCloudSpeedEnable),
    JSON_FIELD(MVSuperRecommendCloudSpeedEnable),
    JSON_FIELD(MVPerfectRecommendCloudSpeedEnable),
    JSON_FIELD(firstPlaySongCdnEnable),
    JSON_FIELD(firstPlayMVCdnEnable),
    JSON_FIELD(usedISPSource),
    JSON_FIELD(supportHtml5),
    JSON_FIELD(p2pMoudleUseOldHttp),
    JSON_FIELD(next_buffer_percent_for_stop),
    JSON_FIELD(downloading_source_lower_bound_for_use_cdn),
    JSON_FIELD(vip_play_audio_cdn_speed_enable),
    JSON_FIELD(vip_play_video_cdn_speed_enable),
};

template <class T>
void Read(const base::Value& value, T* field) {
  if constexpr (std::is_same_v<T, bool>) {
    value.GetAsBoolean(field);
  } else if constexpr (std::is_integral_v<T>) {
    if (int number; value.GetAsInteger(&number)) *field = static_cast<T>(number);
  } else if constexpr (std::is_same_v<T, std::string>) {
    value.GetAsString(field);
  }
}

}  // namespace

zenmo_p2p::TransferConfig ReadTransferConfig(const base::DictionaryValue& message) {
  Record config;
  config.vipDownloadAccelerate = true;
  config.vipDownloadAccelerateConfig = true;
  config.vipPlayingAccelerate = true;
  config.next_buffer_percent_for_stop = 100;
  for (const Field<Record>& field : kFields) {
    const base::Value* const value = message.Find(field.key);
    if (value) std::visit([&](auto member) { Read(*value, &(config.*member)); }, field.member);
  }
  if (config.speedMode != 1 && config.speedMode != 2) config.speedMode = 0;
  return config;
}

}  // namespace transfer

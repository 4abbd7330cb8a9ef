// The configuration of the download engine. The fields are named after the JSON keys that
// a host sends them under. "MV" is a music video, "CDN" and "cloud" are content servers.
#pragma once

#include <cstdint>
#include <string>

namespace zenmo_p2p {

struct TransferConfig {
  int32_t maxSource = 0;
  int32_t maxSeaFile = 0;
  int32_t maxSeaFileTimeOutCount = 0;
  int32_t maxUpFile = 0;
  int32_t maxDownFile = 0;
  int64_t maxUpBand = 0;
  int64_t maxDownBand = 0;
  int32_t postToServerType = 0;
  std::wstring reservedText;  // no key fills it

  // An empty one leaves the address that is in force.
  std::string cloudBufferAddress;
  std::string queryMP3DownloadUrl;
  std::string queryMVDownloadUrl;

  int32_t speedMode = 0;
  int32_t appID = 0;
  int32_t channelID = 0;
  bool isNetbar = false;
  uint8_t defaultISP = 0;
  bool noUploadWhenDownloading = false;
  bool vipDownloadAccelerate = false;
  bool vipDownloadAccelerateConfig = false;
  bool vipPlayingAccelerate = false;
  bool cloudBufferEnable = false;
  bool cloudDownEnable = false;
  bool reservedFlag = false;  // no key fills it

  // Content servers while a song plays, by its quality.
  bool listenStandardCloudSpeedEnable = false;
  bool listenHighCloudSpeedEnable = false;
  bool listenPerfectCloudSpeedEnable = false;
  bool listenMVStandardCloudSpeedEnable = false;
  bool listenMVHighCloudSpeedEnable = false;
  bool listenMVSuperCloudSpeedEnable = false;
  bool listenMVPerfectCloudSpeedEnable = false;
  bool listenStandardGuaranteesEnable = false;
  bool listenHighGuaranteesEnable = false;
  bool listenPerfectGuaranteesEnable = false;
  bool listenMVStandardGuaranteesEnable = false;
  bool listenMVHighGuaranteesEnable = false;
  bool listenMVSuperGuaranteesEnable = false;
  bool listenMVPerfectGuaranteesEnable = false;

  // Content servers for downloads, by quality.
  bool downStandardGuaranteesEnable = false;
  bool downHighGuaranteesEnable = false;
  bool downPerfectGuaranteesEnable = false;
  bool downMVStandardGuaranteesEnable = false;
  bool downMVHighGuaranteesEnable = false;
  bool downMVSuperGuaranteesEnable = false;
  bool downMVPerfectGuaranteesEnable = false;
  bool downStandardCloudEnable = false;
  bool downHighCloudEnable = false;
  bool downPerfectCloudEnable = false;

  // Ranges and buffer sizes, by quality.
  int32_t cloudBufferLowRange = 0;
  int32_t cloudBufferMidRange = 0;
  int32_t cloudBufferHighRange = 0;
  int32_t playBufferLowSize = 0;
  int32_t playBufferMidSize = 0;
  int32_t playBufferHighSize = 0;
  int32_t playBufferMvStandardSize = 0;
  int32_t playBufferMvHighSize = 0;
  int32_t playBufferMvSuperSize = 0;
  int32_t playBufferMvPerfectSize = 0;
  int32_t downLowRange = 0;
  int32_t downMidRange = 0;
  int32_t downHighRange = 0;
  int32_t downMvStandardRange = 0;
  int32_t downMvHighRange = 0;
  int32_t downMvSuperRange = 0;
  int32_t downMvPerfectRange = 0;

  // The idle hours, and what holds during them.
  int32_t idletimeBegin = 0;
  int32_t idletimeEnd = 0;
  int32_t playIdleBufferStandardSize = 0;
  int32_t playIdleBufferHighSize = 0;
  int32_t playIdleBufferPerfectSize = 0;
  int32_t playIdleBufferMvStandardSize = 0;
  int32_t playIdleBufferMvHighSize = 0;
  int32_t playIdleBufferMvSuperSize = 0;
  int32_t playIdleBufferMvPerfectSize = 0;
  bool downIdletimeStandardCloudEnable = false;
  bool downIdletimeHighCloudEnable = false;
  bool downIdletimePerfectCloudEnable = false;
  bool downMvStandardIdletimeCloudEnable = false;
  bool downMvHighIdletimeCloudEnable = false;
  bool downMvSuperIdletimeCloudEnable = false;
  bool downMvPerfectIdletimeCloudEnable = false;
  int32_t downIdletimeLowRange = 0;
  int32_t downIdletimeMidRange = 0;
  int32_t downIdletimeHighRange = 0;
  int32_t downMvStandardIdletimeRange = 0;
  int32_t downMvHighIdletimeRange = 0;
  int32_t downMvSuperIdletimeRange = 0;
  int32_t downMvPerfectIdletimeRange = 0;

  bool chargeSongSpeedEnable = false;
  bool chargeMVSpeedEnable = false;
  bool MVStandardRecommendCloudSpeedEnable = false;
  bool MVHighRecommendCloudSpeedEnable = false;
  bool MVSuperRecommendCloudSpeedEnable = false;
  bool MVPerfectRecommendCloudSpeedEnable = false;
  bool firstPlaySongCdnEnable = false;
  bool firstPlayMVCdnEnable = false;
  bool usedISPSource = false;
  bool supportHtml5 = false;
  bool p2pMoudleUseOldHttp = false;
  int32_t next_buffer_percent_for_stop = 0;
  int32_t downloading_source_lower_bound_for_use_cdn = 0;
  bool vip_play_audio_cdn_speed_enable = false;
  bool vip_play_video_cdn_speed_enable = false;
};

}  // namespace zenmo_p2p

/*
 * Turns a configuration record into one JSON object for the log. Config derives from the record so
 * that its method can list the fields by bare name; the macro NAMED passes that list on twice, as
 * text and as values. Named pairs the two by position, with ValueOf fitting each value to what a
 * JSON value here can hold. ConfigText is the way in from outside. A field enters the log only
 * when it stands in that list.
 */
#include "peerhost/testing/scripted_nettrans/config_text.h"

#include <type_traits>

#include "platform/base/strings.h"
#include "platform/base/values.h"

namespace scripted {
namespace {

// A 64-bit number goes through int, and the cast is compared with the original to find what
// doesn't fit: 7000 stays 7000, while 5000000000 would come back as 705032704 and is logged as the
// text "too wide".
template <class T>
base::Value ValueOf(const T& field) {
  // The branch is chosen at compile time, since the cast to int would not compile for a string
  // field.
  if constexpr (std::is_same_v<T, int64_t>) {
    return field == static_cast<int>(field) ? base::Value(static_cast<int>(field)) : "too wide";
  } else {
    return field;
  }
}

template <class... Fields>
base::DictionaryValue Named(const char* names, const Fields&... fields) {
  // Stringising leaves a space behind each comma, hence the trimming below: "maxSource,
  // maxSeaFile" splits into "maxSource" and " maxSeaFile". An argument with a comma of its own
  // would shift the names after it.
  const std::vector<std::string> each = base::SplitString(names, ',');
  base::DictionaryValue object;
  // The fold over the comma operator runs from left to right, so the iterator keeps step with the
  // fields.
  auto name = each.begin();
  (object.Set(base::TrimWhitespace(*name++), ValueOf(fields)), ...);
  return object;
}
#define NAMED(...) Named(#__VA_ARGS__, __VA_ARGS__)

struct Config : zenmo_p2p::TransferConfig {
  base::DictionaryValue Fields() const {
    return NAMED(
        maxSource, maxSeaFile, maxSeaFileTimeOutCount, maxUpFile, maxDownFile, maxUpBand,
        maxDownBand, postToServerType, cloudBufferAddress, queryMP3DownloadUrl, queryMVDownloadUrl,
        speedMode, appID, channelID, isNetbar, defaultISP, noUploadWhenDownloading,
        vipDownloadAccelerate, vipDownloadAccelerateConfig, vipPlayingAccelerate, cloudBufferEnable,
        cloudDownEnable, listenStandardCloudSpeedEnable, listenHighCloudSpeedEnable,
        listenPerfectCloudSpeedEnable, listenMVStandardCloudSpeedEnable,
        listenMVHighCloudSpeedEnable, listenMVSuperCloudSpeedEnable,
        listenMVPerfectCloudSpeedEnable, listenStandardGuaranteesEnable, listenHighGuaranteesEnable,
        listenPerfectGuaranteesEnable, listenMVStandardGuaranteesEnable,
        listenMVHighGuaranteesEnable, listenMVSuperGuaranteesEnable,
        listenMVPerfectGuaranteesEnable, downStandardGuaranteesEnable, downHighGuaranteesEnable,
        downPerfectGuaranteesEnable, downMVStandardGuaranteesEnable, downMVHighGuaranteesEnable,
        downMVSuperGuaranteesEnable, downMVPerfectGuaranteesEnable, downStandardCloudEnable,
        downHighCloudEnable, downPerfectCloudEnable, cloudBufferLowRange, cloudBufferMidRange,
        cloudBufferHighRange, playBufferLowSize, playBufferMidSize, playBufferHighSize,
        playBufferMvStandardSize, playBufferMvHighSize, playBufferMvSuperSize,
        playBufferMvPerfectSize, downLowRange, downMidRange, downHighRange, downMvStandardRange,
        downMvHighRange, downMvSuperRange, downMvPerfectRange, idletimeBegin, idletimeEnd,
        playIdleBufferStandardSize, playIdleBufferHighSize, playIdleBufferPerfectSize,
        playIdleBufferMvStandardSize, playIdleBufferMvHighSize, playIdleBufferMvSuperSize,
        playIdleBufferMvPerfectSize, downIdletimeStandardCloudEnable, downIdletimeHighCloudEnable,
        downIdletimePerfectCloudEnable, downMvStandardIdletimeCloudEnable,
        downMvHighIdletimeCloudEnable, downMvSuperIdletimeCloudEnable,
        downMvPerfectIdletimeCloudEnable, downIdletimeLowRange, downIdletimeMidRange,
        downIdletimeHighRange, downMvStandardIdletimeRange, downMvHighIdletimeRange,
        downMvSuperIdletimeRange, downMvPerfectIdletimeRange, chargeSongSpeedEnable,
        chargeMVSpeedEnable, MVStandardRecommendCloudSpeedEnable, MVHighRecommendCloudSpeedEnable,
        MVSuperRecommendCloudSpeedEnable, MVPerfectRecommendCloudSpeedEnable,
        firstPlaySongCdnEnable, firstPlayMVCdnEnable, usedISPSource, supportHtml5,
        p2pMoudleUseOldHttp, next_buffer_percent_for_stop,
        downloading_source_lower_bound_for_use_cdn, vip_play_audio_cdn_speed_enable,
        vip_play_video_cdn_speed_enable);
  }
};

}  // namespace

std::string ConfigText(const zenmo_p2p::TransferConfig& config) {
  std::string text;
  // Config is an aggregate, so the braces copy the record into its base part; a constructor or a
  // private field in Config would end that.
  base::JSONWriter::Write(Config{config}.Fields(), &text);
  return text;
}

}  // namespace scripted

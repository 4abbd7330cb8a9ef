#include "peerhost/commands/engine/engine_queries.h"

namespace transfer {

void EngineQueries::ReportDownloadTimes(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  reply->SetInteger("downloadTotalTime", p2p().GetDownloadTotalMinutes());
  reply->SetInteger("crossTimeDownloadAndUpload", p2p().GetCrossTimeDownloadAndUpload());
  session().SendTransportControl(std::move(reply));
}

void EngineQueries::ReportUploadTimeStat(const Request& request) {
  int32_t can_use_time = 0;
  int32_t use_time = 0;
  p2p().GetUploadTimeStat(request.Int64("report_time").value_or(0),
                          request.Integer("duration_of_stat"), &can_use_time, &use_time);
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  reply->SetInteger("can_use_time", can_use_time);
  reply->SetInteger("use_time", use_time);
  session().SendTransportControl(std::move(reply));
}

void EngineQueries::ReportCloudDownStat(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  zenmo_p2p::CloudDownStat stat;
  p2p().GetCloudDownStat(request.PaddedHash(), &stat);
  reply->SetBoolean("used", stat.used);
  reply->SetInteger("avgSpeed", stat.avgSpeed);
  reply->SetInteger("requestCount", stat.requestCount);
  reply->SetInteger("failedRequestCount", stat.failedRequestCount);
  reply->SetInteger("ip", stat.ip);
  reply->SetString("url", stat.url);
  session().SendTransportControl(std::move(reply));
}

void EngineQueries::ReportTaskCloudFlag(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  bool flag = false;
  reply->SetBoolean("result", p2p().GetTaskCloudFlag(request.PaddedHash(), &flag));
  reply->SetBoolean("canbe", flag);
  session().SendTransportControl(std::move(reply));
}

void EngineQueries::ReportTaskSourceCounts(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  int32_t connected = 0, downloading = 0, standby = 0, bytes_ahead = 0, completion_rate = 0;
  p2p().GetTaskSourceCounts(request.PaddedHash(), &connected, &downloading, &standby, &bytes_ahead,
                            &completion_rate);
  // Hosts read the keys as they are spelt here.
  reply->SetInteger("ConenctCount", connected);
  reply->SetInteger("DownCount", downloading);
  reply->SetInteger("StandbyCount", standby);
  reply->SetInteger("ByteIn256K", bytes_ahead);
  reply->SetInteger("ComleteRateInBuffer", completion_rate);
  session().SendTransportControl(std::move(reply));
}

void EngineQueries::ReportWanSourceCount(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  reply->SetInteger("wa_na_source_count", p2p().GetWanSourceCount(request.PaddedHash()));
  session().SendTransportControl(std::move(reply));
}

void EngineQueries::SetSourceCountLimit(const Request& request) {
  p2p().SetSourceCountLimit(request.Integer("count"));
}

void EngineQueries::SetP2PEnabled(const Request& request) {
  p2p().SetEnabled(request.Boolean("enable"));
}

void EngineQueries::SetAreaCode(const Request& request) {
  p2p().SetAreaCode(request.String("area_code"));
}

void EngineQueries::SetUserInfo(const Request& request) {
  const int user_id = request.Integer("userId");
  if (core().p2p) {
    p2p().SetUserInfo(user_id, request.String("userToken"), request.Integer("vipType"),
                      request.String("vipToken"), request.Boolean("availableVip"),
                      request.Boolean("musicPackageUserNotExpired"));
  }
  if (!core().keys) return;
  core().keys->SetUserId(static_cast<uint32_t>(user_id));
  if (core().network) core().keys->SetClientVersion(network().GetClientVersion());
}

}  // namespace transfer

#include <gmock/gmock.h>

#include "peerhost/testing/call_log.h"
#include "peerhost/testing/scripted_nettrans/silent_key_manager.h"
#include "peerhost/testing/scripted_nettrans/silent_network.h"
#include "peerhost/testing/scripted_nettrans/silent_p2p.h"
#include "peerhost/testing/test_session.h"
#include "platform/base/numbers.h"

namespace transfer {
namespace {

std::string Hex(const base::MD5Digest& hash) { return base::HexEncode(hash.a, sizeof(hash.a)); }

// Gives every value another number.
struct P2P : zenmo_p2p::SilentP2P {
  explicit P2P(CallLog* log) : log(log) {}

  int32_t GetDownloadTotalMinutes() override { return 1; }
  int32_t GetCrossTimeDownloadAndUpload() override { return 2; }
  void GetUploadTimeStat(int64_t time, int32_t duration, int32_t* can_use, int32_t* use) override {
    log->Add("times", time, duration);
    *can_use = 3, *use = 4;
  }
  void GetCloudDownStat(const Hash& hash, zenmo_p2p::CloudDownStat* stat) override {
    log->Add("cloud", Hex(hash));
    *stat = {true, 5, 6, 7, -8, "u"};
  }
  bool GetTaskCloudFlag(const Hash& hash, bool*) override {
    log->Add("flag", Hex(hash));
    return true;
  }
  void GetTaskSourceCounts(const Hash& hash, int32_t* connected, int32_t* downloading,
                           int32_t* standby, int32_t* bytes, int32_t* rate) override {
    log->Add("counts", Hex(hash));
    *connected = 9, *downloading = 10, *standby = 11, *bytes = 12, *rate = 13;
  }
  int32_t GetWanSourceCount(const Hash& hash) override {
    log->Add("wan", Hex(hash));
    return 14;
  }
  void SetSourceCountLimit(int32_t count) override { log->Add("limit", count); }
  void SetEnabled(bool enabled) override { log->Add("enabled", enabled); }
  void SetAreaCode(const std::string& code) override { log->Add("area", code); }
  void SetUserInfo(int32_t id, const std::string& token, int32_t vip_type,
                   const std::string& vip_token, bool available, bool not_expired) override {
    log->Add("user", id, token, vip_type, vip_token, available, not_expired);
  }

  CallLog* const log;
};

struct Keys : zenmo_p2p::SilentKeyManager {
  explicit Keys(CallLog* log) : log(log) {}
  void SetUserId(uint32_t id) override { log->Add("key user", id); }
  void SetClientVersion(int32_t version) override { log->Add("key version", version); }
  CallLog* const log;
};

struct Network : zenmo_network::SilentNetwork {
  int32_t GetClientVersion() override { return 1010; }
};

constexpr char kTask[] = R"({"serialID":"5","hash":"AAECAwQFBgcICQoLDA0ODw=="})";
const std::string kHash = "000102030405060708090A0B0C0D0E0F";
constexpr char kUser[] =
    R"({"userId":1,"userToken":"t","vipType":2,"vipToken":"v","musicPackageUserNotExpired":true})";

TEST(EngineQueries, PassEachValueToItsKey) {
  CallLog log;
  TestSession session({zenmo::Make<Network>(), zenmo::Make<Keys>(&log), zenmo::Make<P2P>(&log)});
  ExpectExchanges(
      session.host(), log,
      {
          {TC::kDownloadTimes,
           kTask,
           {},
           {R"({"crossTimeDownloadAndUpload":2,"downloadTotalTime":1,"serialID":"5","type":74})"}},
          {TC::kUploadTimeStat,
           R"({"serialID":"5","report_time":"5000000000","duration_of_stat":6})",
           {"times 5000000000 6"},
           {R"({"can_use_time":3,"serialID":"5","type":74,"use_time":4})"}},
          {TC::kUploadTimeStat, R"({"report_time":"12abc"})", {"times 0 0"}},
          {TC::kCloudDownStat,
           kTask,
           {"cloud " + kHash},
           {R"({"avgSpeed":5,"failedRequestCount":7,"ip":-8,"requestCount":6,"serialID":"5",)"
            R"("type":74,"url":"u","used":true})"}},
          {TC::kTaskCloudFlag,
           kTask,
           {"flag " + kHash},
           {R"({"canbe":false,"result":true,"serialID":"5","type":74})"}},
          {TC::kTaskSourceCounts,
           kTask,
           {"counts " + kHash},
           {R"({"ByteIn256K":12,"ComleteRateInBuffer":13,"ConenctCount":9,"DownCount":10,)"
            R"("StandbyCount":11,"serialID":"5","type":74})"}},
          {TC::kWanSourceCount,
           R"({"serialID":"5","hash":"AQID"})",
           {"wan 01020300000000000000000000000000"},
           {R"({"serialID":"5","type":74,"wa_na_source_count":14})"}},
          {TC::kWanSourceCount, R"({"hash":"AQID"})", {}},
          {TC::kSourceCountLimit, R"({"count":3})", {"limit 3"}},
          {TC::kP2PEnabled, R"({"enable":true})", {"enabled 1"}},
          {TC::kP2PEnabled, "{}", {"enabled 0"}},
          {TC::kAreaCode, R"({"area_code":"a"})", {"area a"}},
          {TC::kAreaCodeChanged, R"({"area_code":"b"})", {"area b"}},
          {TC::kUserInfo, kUser, {"user 1 t 2 v 0 1", "key user 1", "key version 1010"}},
      });
}

TEST(EngineQueries, TheKeyManagerLearnsTheUserWithoutAnEngine) {
  CallLog log;
  TestSession session({zenmo::Make<Network>(), zenmo::Make<Keys>(&log)});
  ExpectExchanges(session.host(), log,
                  {{TC::kUserInfo, kUser, {"key user 1", "key version 1010"}}});
}

}  // namespace
}  // namespace transfer

// Each field of the core's records reaches the host under its key.
#include <sstream>

#include "tests/peerhost/transfers/transfer_tests.h"

namespace transfer {
namespace {

// The keys of a record's fields, in their order. "?" marks a flag and "$" a text; "name/" begins
// an object, and "/" leads back.
constexpr char kReport[] = R"(
    dlDetail/ seaFileCount seaFileRequestCount srcTotalCount srcTimeout srcTimeoutW srcTimeoutN
    srcValid srcMaxSend srcUsed srcUsedW srcUsedN srcDownload srcHasDownload
    srcDownloadLastBlock totalBlock errorBlock duplicateBlock avgSpeed timeRecord64K
    avgSourceSpeed aveSourceWndSize ?success errorCode ?hasPlaying $hash ownerCount downType
    ?seaFileLessThan50 $fileSource $resource_name $path_file_name ?radio seaFileTimeOutCnt
    hashServerIndex fileNotExist firstTimeSealFileRespTime seaFileRespErrorCode downKByte.first
    downKByte.second udpSeafile.first udpSeafile.second tcpSeafile.first tcpSeafile.second
    callme.first callme.second checkSumFailure.first checkSumFailure.second callmeFailure.first
    callmeFailure.second checkSumTimeout.first checkSumTimeout.secon callmeTimeout.first
    callmeTimeout.second callmeNoFindUser.first callmeNoFindUser.second cdDetail/ cloudHasDown
    cloudIsFullDown cloudCantGetHash cloudNoHashCopy cloudKnownNoHash cloudIsDownFail
    cloudAvgReqSize cloudAvgDownSize cloudNumReq cloudNumReqBroken cloudFileDownSize
    cloudAvgFileDownSpeed cloudEnabled cloudIsDownSucc cloudSpanQueryHash cloudSpanDownResponse
    cloudIsFailWithHash cloudIsFailWithCloudDown cloudIsFailWithFullCloud
    cloudEnabledNotForCloudList cloudTrackResponseCode cloudTrackTimes cloudTrackMilliseconds
    cloudDownResponseCode $cloudQueryError cbDetail/ cloudBufFirstBlockTime cloudBufAvgSpeed
    ?cloudBufEnable hasCloudBufFlag ?cloudBufFailed cloudBufResponseCode cloudBufUrlIP suDetail/
    sourceAvgWndSize sourceAvgSpeed cdnDetail/ downType cloundUserType p2pDownKB cdnDownKB
    bufDownKB ispDownKB fullDownKB ?hasPlay bitRate cdnRequestCount cdnRequestFailedCount
    cdnBufRequestCount cdnBufRequestFailedCount cdnRequestUrlCount cdnRequestUrlFailedCount
    cdnNotExsitCount cdnBufNotExsitCount cdnBufRespoenTime ?usingCdnWithoutFlag
    cdnUrlResponeTime cdnDataResponeTime ispRequestCount ispRequestFailedCount ispFirstBlockTime
    ispAvgSpeed ispNotExsitCount ispSpeedSlowCount ?haveBackupCdn ?usedBackupCdn)";

// The lone "/" after totalTime ends cbDetail, so the last four keys are members of the message
// itself. The numbering runs on through the object: cloudBufFirstBlockTime is 18 and
// theHighestSpeed 26. The two flags have the numbers 20 and 22, so only tasks 20 and 22 raise one.
constexpr char kDownloadStat[] = R"(
    isp $hash fileSize hasDownloadSize seafileCount seafileTimeoutCount cdnSeafileCount
    cdnSeafileTimeoutCount sourceCount sourceAvgSpeed avgSpeed sourceTimeoutRate
    souceHasDownloadRate sourceChecksumCount sourceChecksumTimeout sourceChecksumFileNoExist
    sourceChecksumChannelFull cbDetail/ cloudBufFirstBlockTime cloudBufAvgSpeed ?cloudBufEnable
    hasCloudBufFlag ?cloudBufFailed cloudBufResponseCode ip totalTime / theHighestSpeed
    totalAvgSpeed thisHighestSpeed firstP2PBlockRecvTime)";

// cloudBufFailed is marked as a flag because its number, 23, decides when it is raised. In this
// message it travels as 0 or 1, though, so the test has to turn it into a number after the
// numbering. The other flags have the numbers 1, 4 and 21.
constexpr char kResultStat[] = R"(
    ?hasSendLess30K isp $hash ?success failedCode avgSpeed seafileCount seafileTimeoutCount
    cdnSeafileCount cdnSeafileTimeoutCount sourceCount sourceAvgSpeed sourceTimeoutRate
    souceHasDownloadRate sourceChecksumCount sourceChecksumTimeout sourceChecksumFileNoExist
    sourceChecksumChannelFull cbDetail/ cloudBufFirstBlockTime cloudBufAvgSpeed ?cloudBufEnable
    hasCloudBufFlag ?cloudBufFailed cloudBufResponseCode ip totalTime / theHighestSpeed
    thisHighestSpeed thisLowestSpeed less30KCount firstP2PBlockRecvTime cloudDownCount
    cloudDownFailedCount cloudDownAvgSpeed)";

// No flags here, so the numbering needs no raised field. The hash, the two times and the list of
// sources don't follow the numbering; the test passes them in as members.
constexpr char kPlayStat[] = R"(
    hashType useCdnGuarantees useCdnSpeedUp useCdnIdleTime cdn200kStaus cdn200KTimeConsuming
    cdnFullTextTrackerStaus cdnFullTextTrackerReqTimeConsuming cdnFullTextTrackerReqTimes
    cdnFullTextTrackerReqFailedTimes cdnFullTextDataSize cdnFullTextDataReqTimeConsuming
    cdnFullTextDataReqTimes cdnFullTextDataReqFailedTimes seaFileSendTimes seaFileRecvTimes
    seaFileReqTimeConsuming seaFileSuccessToSecBufTimeConsuming sourceTotalCount
    waitSourceTotalCount discardSourceTotalCount usingSourceTotalCount
    historyUseSourceTotalCount)";

// hasFlagCount comes first and is therefore 1 in the first report, which gives the 0 in the second
// one its meaning.
constexpr char kSpeedStat[] = R"(
    hasFlagCount noHasFlagCount cloudDownByte cloudReqCount p2pDownByte cloudReqFailedCount
    queryDownUrlCount queryDownUrlFailedCount)";

// The values 1 to 11, which have to be the same in both reports that the test reads.
constexpr char kUploadCounters[] = R"(
    uploadFileSucCount uploadFileFailedCount uploadCount uploadFailedCount queryUrlCount
    queryUrlFailedCount queryUploadInfoCount queryUploadInfoFailedCount realUploadFileCount
    realUploadFileSucCount realUploadFileFailedCount)";

// This type is a field of the record and gets the number 1; the message's own type stands outside
// the "info" list. requestTime is a text too, so "歌9" is expected for it.
constexpr char kCloudRequest[] = R"(
    type $requestUrl $finalUrl $finalHost responseCode failedFromStream failedFromStreamValid
    errorCode $requestTime $userID)";

// What a numbered record adds to these members.
base::DictionaryValue Numbered(const char* keys, const std::string& members, int raised = 0) {
  // The members come first, so a key that stands in both places ends up with its numbered value.
  base::DictionaryValue message = ToJson(members);
  std::istringstream words(keys);
  std::string object;
  int count = 0;
  // Any white space parts the words, so the line breaks and the indentation of the raw strings
  // don't matter.
  for (std::string word; words >> word;) {
    if (word.ends_with('/')) {
      // The object's name becomes a path prefix: "cbDetail/" gives "cbDetail.", and a lone "/"
      // gives an empty prefix. There is one level only, so the next object replaces the last one
      // without a "/" between them. These words take no number.
      object = word == "/" ? "" : word.substr(0, word.size() - 1) + ".";
    } else if (word[0] == '?') {
      // The count goes up for a flag that stays false too, so "raised" is a position among all the
      // fields and not among the flags. Counting begins at 1, which is why the default of 0 raises
      // none.
      message.SetBoolean(object + word.substr(1), ++count == raised);
    } else if (word[0] == '$') {
      // The character is outside ASCII, so a text that loses its encoding on the way no longer
      // matches. The "hash" of kDownloadStat, for example, is "歌2" and not the task's real hash.
      message.SetString(object + word.substr(1), "歌" + std::to_string(++count));
    } else {
      message.SetInteger(object + word, ++count);
    }
  }
  return message;
}

// The object has to be present in the answer and has to be a dictionary.
size_t MembersOf(const TestHost::Answer& answer, const char* object) {
  return answer.json.Find(object)->AsDictionary()->size();
}

// Each round lets the core finish one task, whose number is also the number of the field that may
// be raised. A flag is thus true in just one round, such as "success" in round 22, and two flags
// that were swapped would show.
TEST(DownloadReport, ReachesEverySession) {
  ServiceProcess service;
  // Both sessions are open before the first report is raised, since each of them has to get every
  // one.
  TestHost hosts[] = {TestHost(service.OpenSession()), TestHost(service.OpenSession())};
  // The lists don't follow the numbering either. Round 1 has filled ones and the later rounds have
  // empty ones, which must still arrive as empty arrays and not be left out.
  constexpr char kWithLists[] = R"({"type":84,
      "dlDetail":{"callmeFailureReason":[{"reason":1,"count":5},{"reason":3,"count":1}]},
      "suDetail":{"sources":[{"userID":1,"aveWndSize":2,"count":3,"checkSumRet":4,"ip":5,
                              "aveSpeed":6}]}})";
  constexpr char kWithout[] =
      R"({"type":84,"dlDetail":{"callmeFailureReason":[]},"suDetail":{"sources":[]}})";
  // The report has 118 numbered fields, so the rounds cover them all and the last two raise
  // nothing. A failure ends the loop, as the following rounds would mostly repeat it.
  for (int field = 1; field <= 120 && !HasFailure(); ++field) {
    service.Raise(R"({"finished":{"task":)" + std::to_string(field) + "}}");
    for (TestHost& host : hosts) {
      const TestHost::Answer report = host.Await(TC::kDownloadReport);
      // Comparing the texts checks names, values and types at once: a flag that arrives as 1
      // instead of true is a difference.
      EXPECT_EQ(report.text, ToText(Numbered(kReport, field == 1 ? kWithLists : kWithout, field)));
      // A pair counts as one member here: dlDetail has 37 single fields, 9 pairs and the list of
      // reasons, which makes 47. The first entry sets the type of the others, and its 47u keeps
      // the comparison with a size_t unsigned.
      for (const auto& [object, members] : {std::pair{"dlDetail", 47u},
                                            {"cdDetail", 25},
                                            {"cbDetail", 7},
                                            {"cdnDetail", 29},
                                            {"suDetail", 3}}) {
        EXPECT_EQ(MembersOf(report, object), members);
      }
    }
  }
}

// The task's number doubles as the number of the raised flag. The longer list has 34 fields, so 40
// tasks go through all flags of both messages and also through tasks that raise none.
TEST(TaskStatistics, OfARunningAndOfAFinishedTask) {
  ServiceProcess service(R"({"tasks":40,"sources":1})");
  TestHost host(service.OpenSession());
  // One source takes 44 hexadecimal digits, which are 22 bytes. Both messages must carry the same
  // text for it.
  const std::string source = R"("p2pSourceInfo":"7F000001901F01020064000000030500000001000101")";
  for (int task = 1; task <= 40 && !HasFailure(); ++task) {
    host.Send(TC::kTaskDownloadStat, AboutTask(task));
    const TestHost::Answer running = host.Await(TC::kTaskDownloadStat);
    EXPECT_EQ(running.json.size(), 25u);
    EXPECT_EQ(running.text,
              ToText(Numbered(kDownloadStat, R"({"type":101,)" + source + "}", task)));

    host.Send(TC::kTaskResultStat, AboutTask(task));
    const TestHost::Answer result = host.Await(TC::kTaskResultStat);
    EXPECT_EQ(result.json.size(), 30u);
    // The numbering writes cloudBufFailed as a boolean; the next statement replaces it with 1 for
    // task 23 and with 0 for the other tasks.
    base::DictionaryValue expected = Numbered(kResultStat, R"({"type":102,)" + source + "}", task);
    expected.SetInteger("cbDetail.cloudBufFailed",
                        *expected.Find("cbDetail.cloudBufFailed") == true);
    EXPECT_EQ(result.text, ToText(expected));
  }
}

// At 44 digits a source, 1000 sources would fill 44,000 digits, and both answers stay below that.
// Each message has its own limit: the 39,644 digits of the result are 901 whole sources.
TEST(TaskStatistics, TellOnlySoManySources) {
  for (const auto& [sources, running, result] :
       {std::tuple{"0", 0u, 0u}, {"1000", 40'960, 39'644}}) {
    ServiceProcess service(std::string(R"({"tasks":1,"sources":)") + sources + "}");
    TestHost host(service.OpenSession());
    // Both requests are on their way before an answer is read; the answers are told apart by their
    // type.
    host.Send(TC::kTaskDownloadStat, AboutTask(1));
    host.Send(TC::kTaskResultStat, AboutTask(1));
    EXPECT_EQ(host.Await(TC::kTaskDownloadStat).String("p2pSourceInfo").size(), running);
    EXPECT_EQ(host.Await(TC::kTaskResultStat).String("p2pSourceInfo").size(), result);
  }
}

// The core counts two sources, so two are listed, although the second one is all zeros.
TEST(TaskStatistics, OfPlayingListAsManySourcesAsWereCounted) {
  ServiceProcess service(R"({"tasks":1,"sources":2})");
  TestHost host(service.OpenSession());
  // The times are texts that hold numbers. "12abc" isn't a number and comes back as "0", while a
  // good one comes back unchanged.
  host.Send(TC::kTaskPlayStat, AboutTask(1, R"({"sendOccasion":77,"playStartTime":"1234567890123",
      "downloadStartTime":"12abc","secondBufStartTime":"5000000000"})"));
  const TestHost::Answer answer = host.Await(TC::kTaskPlayStat);
  EXPECT_EQ(answer.json.size(), 30u);
  // The hash is that of task 1, the same text as kBase64.
  EXPECT_EQ(answer.text, ToText(Numbered(kPlayStat, R"({"type":103,"sendOccasion":77,
      "hash":"AAECAwQFBgcICQoLDA0ODw==","playStartTime":"1234567890123","downloadStartTime":"0",
      "sourceList":[{"ip":"16777343","port":60000,"sourceType":1,"natType":2,"currentStatus":3,
                     "downloadSpeed":50000,"downloadSize":40000},
                    {"ip":"0","port":0,"sourceType":0,"natType":0,"currentStatus":0,
                     "downloadSpeed":0,"downloadSize":0}]})")));
  // 5,000,000,000 doesn't fit into 32 bits, so this line also shows that the time reaches the core
  // uncut.
  EXPECT_THAT(service.CoreLog(), testing::HasSubstr("GetTaskPlayStat 2 5000000000\n"));
}

// The source statistics come back as a plain reply, with the request's serialID. The music's
// details have a message type of their own and carry no serialID.
TEST(TaskStatistics, TheSmallAnswers) {
  ServiceProcess service(R"({"tasks":1})");
  TestHost host(service.OpenSession());
  host.Send(TC::kTaskSourceStat, AboutTask(1));
  EXPECT_EQ(host.Await(TC::kReply).text,
            ToText(Numbered("seaFileCount seaFileTimeout srcTotal srcValid srcHasDownload",
                            R"({"type":74,"serialID":"5","result":true})")));
  host.Send(TC::kTaskMusicInfo, AboutTask(1));
  EXPECT_EQ(host.Await(TC::kTaskMusicInfo).text,
            ToText(Numbered("isp $hash $musicName $fileSource bitRate cloudBufferFlag",
                            R"({"type":100})")));
  host.Send(TC::kCloudRequestInfos, R"({"serialID":"5"})");
  // The expected text is put together by hand, so its members have to stand in the order in which
  // the writer puts them, which is alphabetical. The request names no task, and the list holds one
  // record.
  EXPECT_EQ(host.Await(TC::kReply).text, R"({"info":[)" + ToText(Numbered(kCloudRequest, "{}")) +
                                             R"(],"serialID":"5","type":74})");
}

// Nothing is asked for here: these reports come by themselves, once in each period.
TEST(Counters, OfDownloadsCoverOnePeriodAndThoseOfUploadsGoOn) {
  ServiceProcess service;
  TestHost host(service.OpenSession());
  EXPECT_EQ(host.Await(TC::kMusicCdnStat).text,
            R"({"cloudBufDownCount":1,"cloudDownKBCount":3,"cloudFileDownCount":2,"type":85})");
  EXPECT_EQ(host.Await(TC::kMVStat).text, ToText(Numbered(kSpeedStat, R"({"type":86})")));
  // Nothing was counted since the first report, so a second one that still told 1 would count the
  // same download twice.
  EXPECT_EQ(host.Await(TC::kMusicCdnStat).Integer("cloudBufDownCount"), 0);
  EXPECT_EQ(host.Await(TC::kMVStat).Integer("hasFlagCount"), 0);
  // The upload counters are expected with the same values twice, so reporting them must not reset
  // them.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(host.Await(TC::kCloudUploadStat).text,
              ToText(Numbered(kUploadCounters, R"({"type":87})")));
  }
  EXPECT_THAT(service.CoreLog(), testing::Not(testing::HasSubstr("ResetTimeStat")));
}

}  // namespace
}  // namespace transfer

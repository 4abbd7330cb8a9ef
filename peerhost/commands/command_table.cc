#include "peerhost/commands/command_table.h"

#include <algorithm>

#include "peerhost/commands/topics.h"

namespace transfer {
namespace {

// The object of the core without which a handler isn't called.
enum Needs { kNothing, kNetwork, kKeys, kP2P, kUploader };

struct Row {
  MessageId id;
  Needs needs;
  void (*handler)(Topics*, const Request&);
};

template <class One>
One& TopicOf(void (One::*)(const Request&), Topics* topics) {
  return topics->Get<One>();
}

template <auto handler>
void Call(Topics* topics, const Request& request) {
  (TopicOf(handler, topics).*handler)(request);
}

// A block for each topic.
constexpr Row kRows[] = {
    {CC::kGreeting, kNothing, Call<&StartCommands::OnGreeting>},
    {CC::kInitialise, kNetwork, Call<&StartCommands::StartNetworkCore>},

    {C::kDNSQuery, kNetwork, Call<&ServerRequests::AsyncDNSQuery>},
    {C::kHttpRequestByCommand, kNetwork, Call<&ServerRequests::HttpRequestByCommand>},
    {C::kHttpRequestWithHostPort, kNetwork, Call<&ServerRequests::HttpRequestWithHostPort>},
    {C::kPostToCommandServer, kNetwork, Call<&ServerRequests::PostToCommandServer>},
    {C::kServerCommand, kNetwork, Call<&ServerRequests::SendServerCommand>},
    {C::kServerCommandWithSerial, kNetwork, Call<&ServerRequests::SendServerCommandWithSerial>},
    {C::kCommandToHost, kNetwork, Call<&ServerRequests::SendCommandToHost>},
    {C::kNoOperation, kNothing, Call<&ServerRequests::NoOperation>},
    {TC::kIpcStatistics, kNetwork, Call<&ServerRequests::ReportIpcStatistics>},

    {C::kHttpRequest, kNetwork, Call<&HttpRequests::HttpRequest>},
    {C::kHttpStreamDownload, kNetwork, Call<&HttpRequests::HttpStreamDownload>},
    {C::kCurlGet, kNetwork, Call<&HttpRequests::CurlGet>},
    {C::kCurlPost, kNetwork, Call<&HttpRequests::CurlPost>},
    {C::kCurlPostData, kNetwork, Call<&HttpRequests::CurlPostData>},
    {CC::kStopHttpRequest, kNetwork, Call<&HttpRequests::StopHttpRequest>},

    {CC::kNatType, kNetwork, Call<&NetworkQueries::ReportNatType>},
    {CC::kPublicAddress, kNetwork, Call<&NetworkQueries::ReportPublicAddress>},
    {CC::kPublicPort, kNetwork, Call<&NetworkQueries::ReportPublicAddress>},
    {CC::kConnectType, kNetwork, Call<&NetworkQueries::ReportConnectType>},
    {CC::kUPnPPorts, kNetwork, Call<&NetworkQueries::ReportUPnPPorts>},
    {CC::kBandwidth, kNothing, Call<&NetworkQueries::ReportBandwidth>},
    {CC::kUnansweredServers, kNetwork, Call<&NetworkQueries::ReportAnsweredServers>},
    {CC::kQueryHostMap, kNetwork, Call<&NetworkQueries::QueryHostMap>},
    {TC::kCheckConnectivity, kNetwork, Call<&NetworkQueries::SetCheckConnectivity>},
    {TC::kWriteConnectivityFile, kNetwork, Call<&NetworkQueries::WriteConnectivityFile>},
    {TC::kStartInterval, kNetwork, Call<&NetworkQueries::ReportStartInterval>},
    {TC::kServerInfos, kNetwork, Call<&NetworkQueries::ReportServerInfos>},

    {TC::kStartNatCheck, kNetwork, Call<&NetworkNotices::StartNatCheck>},

    {CC::kStartDetect, kNothing, Call<&NetworkDiagnosis::StartNetworkDetect>},
    {CC::kStopDetect, kNothing, Call<&NetworkDiagnosis::StopNetworkDetect>},

    {TC::kTracert, kNothing, Call<&RouteCommands::StartTracert>},
    {TC::kISPOrder, kNothing, Call<&RouteCommands::ISPOrderControl>},

    {TC::kSourceCountLimit, kP2P, Call<&EngineQueries::SetSourceCountLimit>},
    {TC::kDownloadTimes, kP2P, Call<&EngineQueries::ReportDownloadTimes>},
    {TC::kUserInfo, kNothing, Call<&EngineQueries::SetUserInfo>},
    {TC::kP2PEnabled, kP2P, Call<&EngineQueries::SetP2PEnabled>},
    {TC::kCloudDownStat, kP2P, Call<&EngineQueries::ReportCloudDownStat>},
    {TC::kTaskCloudFlag, kP2P, Call<&EngineQueries::ReportTaskCloudFlag>},
    {TC::kTaskSourceCounts, kP2P, Call<&EngineQueries::ReportTaskSourceCounts>},
    {TC::kWanSourceCount, kP2P, Call<&EngineQueries::ReportWanSourceCount>},
    {TC::kUploadTimeStat, kP2P, Call<&EngineQueries::ReportUploadTimeStat>},
    {TC::kAreaCode, kP2P, Call<&EngineQueries::SetAreaCode>},
    {TC::kAreaCodeChanged, kP2P, Call<&EngineQueries::SetAreaCode>},

    {TC::kQueryKey, kKeys, Call<&KeyCommands::QueryKey>},

    {TC::kTransferConfig, kNothing, Call<&TransferConfigCommand::ApplyTransferConfig>},

    {TC::kNextPlaying, kP2P, Call<&TaskCommands::SetNextPlaying>},
    {TC::kLowMode, kP2P, Call<&TaskCommands::SetLowMode>},
    {TC::kSleep, kP2P, Call<&TaskCommands::SetSleep>},
    {TC::kTransferMode, kP2P, Call<&TaskCommands::SetTransferMode>},
    {TC::kTaskFlagA, kP2P, Call<&TaskCommands::ReportTaskFlagA>},
    {TC::kTaskFlagB, kP2P, Call<&TaskCommands::ReportTaskFlagB>},
    {TC::kTaskDownloadedKB, kP2P, Call<&TaskCommands::ReportTaskDownloadedKB>},
    {TC::kStopTasksOnClose, kNothing, Call<&TaskCommands::SetStopTasksOnClose>},

    {TC::kObserveTaskDetail, kP2P, Call<&TaskDetails::ObserveTaskDetail>},
    {TC::kUnobserveTaskDetail, kP2P, Call<&TaskDetails::UnobserveTaskDetail>},

    {TC::kObserveLocalFiles, kNothing, Call<&LocalFileCheck::SetObserveLocalFiles>},
    {TC::kLocalFileCheck, kP2P, Call<&LocalFileCheck::AnswerLocalFileCheck>},

    {TC::kTaskSourceStat, kP2P, Call<&TaskStatistics::QueryTaskSourceStat>},
    {TC::kCloudRequestInfos, kP2P, Call<&TaskStatistics::TakeCloudRequestInfos>},
    {TC::kTaskMusicInfo, kP2P, Call<&TaskStatistics::QueryTaskMusicInfo>},
    {TC::kTaskDownloadStat, kP2P, Call<&TaskStatistics::ReportTaskDownloadStat>},
    {TC::kTaskResultStat, kP2P, Call<&TaskStatistics::ReportTaskResultStat>},
    {TC::kTaskPlayStat, kP2P, Call<&TaskStatistics::ReportTaskPlayStat>},

    {kP2PTestControl, kNothing, Call<&P2PTestControl::HandleP2PDownloadTestControl>},

    {TC::kUploadChannelCount, kP2P, Call<&UploadLimits::SetUploadChannelCount>},
    {TC::kUploadBandLimit, kP2P, Call<&UploadLimits::SetUploadBandLimit>},
    {TC::kUploadStatistics, kP2P, Call<&UploadLimits::ReportUploadStatistics>},

    {CU::kEnable, kUploader, Call<&CloudUpload::EnableCloudUpload>},
    {CU::kDisable, kUploader, Call<&CloudUpload::DisableCloudUpload>},
    {CU::kUploadUrls, kUploader, Call<&CloudUpload::SetCloudUploadUrls>},
    {CU::kAddFile, kUploader, Call<&CloudUpload::AddCloudUploadFile>},
    {CU::kRemoveFile, kUploader, Call<&CloudUpload::RemoveCloudUploadFile>},
    {CU::kPauseFile, kUploader, Call<&CloudUpload::PauseCloudUploadFile>},
    {CU::kPauseSession, kUploader, Call<&CloudUpload::PauseCloudUploadSession>},
    {CU::kResumeFile, kUploader, Call<&CloudUpload::ResumeCloudUploadFile>},
    {CU::kResumeSession, kUploader, Call<&CloudUpload::ResumeCloudUploadSession>},
    {CU::kQueryFileInfo, kUploader, Call<&CloudUpload::QueryCloudUploadFileInfo>},

    {TC::kExceptionTest, kNothing, Call<&CrashTest::ExceptionTest>},
};

static_assert(std::ranges::all_of(kRows,
                                  [](const Row& row) {
                                    return std::ranges::count(kRows, row.id, &Row::id) == 1;
                                  }),
              "a message has two rows");

bool Has(const NetworkCore& core, Needs object) {
  switch (object) {
    case kNothing: return true;
    case kNetwork: return core.network != nullptr;
    case kKeys: return core.keys != nullptr;
    case kP2P: return core.p2p != nullptr;
    case kUploader: return core.uploader != nullptr;
  }
  return false;
}

}  // namespace

void DispatchCommand(MessageId id, const Request& request, const NetworkCore& core,
                     Topics* topics) {
  const Row* const row = std::ranges::find(kRows, id, &Row::id);
  if (row != std::end(kRows) && Has(core, row->needs)) row->handler(topics, request);
}

}  // namespace transfer

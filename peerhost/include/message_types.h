// The "type"s of JSON messages between a host and the transfer service. Each kind of
// message counts its own. What the service sends is marked "out". The other members are told
// by the handler of each, which peerhost/commands/command_table.cc names.
#pragma once

#include "peerhost/include/message.h"

namespace transfer {

// Out, on every control message: the answer to the request with the same "serialID".
inline constexpr int kReplyType = 74;

enum class CommunicationControl {
  kGreeting = 1,
  kLocalNetwork = 5,  // out
  kInitialise = 18,
  kDetectLog = 43,    // out, a line of the network diagnosis
  kDetectState = 44,  // out, the end of one of its checks
  kStartDetect = 47,
  kStopDetect = 49,
  kNetworkStatus = 51,  // out
  kReply = kReplyType,
  kStopHttpRequest = 80,
  kNatType = 109,
  kPublicAddress = 110,
  kPublicPort = 111,  // the same answer
  kConnectType = 112,
  kUPnPPorts = 113,
  kBandwidth = 116,  // also out, when a figure has been measured
  kUnansweredServers = 119,
  kCommandRetryCounts = 124,  // out
  kQueryHostMap = 132,
  kHostMap = 133,  // out
};

// These have a body beside their JSON.
enum class Communicate {
  kDNSQuery = 64,
  kDNSReply = 65,  // out
  kHttpRequestByCommand = 66,
  kHttpRequestWithHostPort = 67,
  kHttpRequest = 68,
  kHttpReply = 69,  // out
  kPostToCommandServer = 70,
  kServerCommand = 71,
  kServerCommandWithSerial = 72,
  kCommandToHost = 73,
  kSyncReply = 75,   // out, under the host's serial
  kAsyncReply = 76,  // out, under the core's serial
  kHttpStreamDownload = 78,
  kHttpStream = 79,  // out: a piece, or the end
  kCurlGet = 95,
  kCurlPost = 96,
  kCurlPostData = 97,
  kNoOperation = 123,
};

enum class TransportControl {
  kTaskInfo = 6,  // out, before the task's IPC::kTransportDownDetail
  kP2PReady = 8,  // out
  kNextPlaying = 16,
  kTransferConfig = 18,
  kLowMode = 24,
  kSleep = 25,
  kTransferMode = 26,
  kUploadChannelCount = 29,
  kUploadBandLimit = 30,
  kUploadStatistics = 34,
  kTaskFlagA = 38,
  kTaskFlagB = 39,
  kTaskSourceStat = 40,
  kTaskDownloadedKB = 41,
  kStopTasksOnClose = 50,
  kObserveLocalFiles = 53,
  kLocalFileCheck = 54,  // out, and the host's answer
  kObserveTaskDetail = 55,
  kUnobserveTaskDetail = 56,
  kReply = kReplyType,
  kDownloadReport = 84,   // out
  kMusicCdnStat = 85,     // out, on connecting and every two seconds
  kMVStat = 86,           // likewise
  kCloudUploadStat = 87,  // likewise, and after each finished upload
  kExceptionTest = 88,
  kCloudRequestInfos = 92,
  kQueryKey = 93,
  kKeyInfo = 94,         // out
  kISPOrder = 98,        // also out, with the result
  kSendIdMismatch = 99,  // out
  kTaskMusicInfo = 100,  // these four are answered under their own "type"
  kTaskDownloadStat = 101,
  kTaskResultStat = 102,
  kTaskPlayStat = 103,
  kIpcStatistics = 104,
  kCheckConnectivity = 105,
  kWriteConnectivityFile = 106,
  kStartInterval = 107,
  kSourceCountLimit = 108,
  kTracert = 114,  // also out, with the result
  kDownloadTimes = 115,
  kUserInfo = 117,
  kP2PEnabled = 118,
  kServerInfos = 120,  // answered on CommunicationControl
  kCloudDownStat = 121,
  kTaskCloudFlag = 122,
  kTaskSourceCounts = 127,
  kHttpRequestReport = 128,  // out
  kStartNatCheck = 129,
  kNatTypeFound = 130,  // out
  kWanSourceCount = 131,
  kUploadTimeStat = 134,
  kAreaCode = 135,
  kAreaCodeChanged = 136,  // the same effect
};

enum class CloudUploadControl {
  kEnable = 2,
  kDisable = 3,
  kUploadNotify = 7,  // out
  kUploadUrls = 31,
  kAddFile = 57,
  kRemoveFile = 58,
  kPauseFile = 59,
  kPauseSession = 60,
  kResumeFile = 61,
  kResumeSession = 62,
  kQueryFileInfo = 63,
  kReply = kReplyType,
};

// A kind of message with one of its "type"s. Each of the names above becomes one.
struct MessageId {
  constexpr MessageId(IPC::MessageType kind, int type) : kind(kind), type(type) {}
  constexpr MessageId(CommunicationControl type)
      : MessageId(IPC::kCommunicationControl, static_cast<int>(type)) {}
  constexpr MessageId(Communicate type) : MessageId(IPC::kCommunicate, static_cast<int>(type)) {}
  constexpr MessageId(TransportControl type)
      : MessageId(IPC::kTransportControl, static_cast<int>(type)) {}
  constexpr MessageId(CloudUploadControl type)
      : MessageId(IPC::kCloudUploadControl, static_cast<int>(type)) {}

  constexpr bool operator==(const MessageId&) const = default;

  IPC::MessageType kind;
  int type;
};

// These messages have no "type", and the host's aren't numbered.
inline constexpr MessageId kP2PTestControl(IPC::kP2PDownloadTestControl, 0);

// Short names, for tables and tests.
using CC = CommunicationControl;
using C = Communicate;
using TC = TransportControl;
using CU = CloudUploadControl;

}  // namespace transfer

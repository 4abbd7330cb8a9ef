// The "type"s of JSON messages between a host and the transfer service. Each kind of
// message counts its own.
//
// What the service sends is marked "out". Beside each other "type" stand the members that a
// host sends with it, besides "ipcSendId"; those in brackets may be missing.
//
//   serialID*          the host's own number for the request; the answer brings it back
//   hash               of a file: 16 bytes in Base64
//   msTimeout          -1 for the network core's default, 0 for none; six silent seconds end an
//                      attempt by HTTP all the same, twelve that of an upload
//   headers, queries   objects whose members are texts
//   TransmissionType   0 plain, 2 scrambled frames both ways, 3 gzip
//   flags              what to diagnose: 1 web pages, 2 services, 4 peers, 8 the machine, 16 a
//                      test login with it, 32 a cloud download; 0 is all
//   net_detect_config  with what; nothing starts unless all four objects and the list are there:
//       {"www": {"url_list": [{"url": "http://..."}]}, "cloud_download": {"url": ...},
//        "p2p": {"hash": (hexadecimal)}, "zenmo_service": {"lyric_service_search_url",
//        "lyric_service_download_url", "lyric_service_song_name", "lyric_service_song_hash",
//        "lyric_service_song_duration", "song_search_url", "song_search_keyword",
//        "http_login_url", "app_id", "app_key", "public_key"}}
//                      The two keys are cipher text in hexadecimal digits, of DesCbcEncrypt
//                      (common/des.h) with the settings LOGIN_DES_KEY and LOGIN_DES_VECTOR
//
// A number marked * has 64 bits and travels as text: "7".
#pragma once

#include "peerhost/include/message.h"

namespace transfer {

// Out, on every control message: the answer to the request with the same "serialID".
inline constexpr int kReplyType = 74;

enum class CommunicationControl {
  kGreeting = 1,      // asks for kNetworkStatus, kLocalNetwork and TransportControl::kP2PReady
  kLocalNetwork = 5,  // out
  kInitialise = 18,   // those of zenmo_network::NetworkConfig, each of which may be missing
  kDetectLog = 43,    // out, a line of the network diagnosis
  kDetectState = 44,  // out, the end of one of its checks
  kStartDetect = 47,  // net_detect_config, [flags]
  kStopDetect = 49,
  kNetworkStatus = 51,  // out
  kReply = kReplyType,
  kStopHttpRequest = 80,      // download_task_id*
  kNatType = 109,             // serialID
  kPublicAddress = 110,       // serialID
  kPublicPort = 111,          // the same, with the same answer
  kConnectType = 112,         // serialID
  kUPnPPorts = 113,           // serialID
  kBandwidth = 116,           // serialID; also out, when a figure has been measured
  kUnansweredServers = 119,   // serialID
  kCommandRetryCounts = 124,  // out
  kQueryHostMap = 132,        // serialID, url_host, http_port, https_port
  kHostMap = 133,             // out
};

// These have a body beside their JSON, which is empty where none is named.
enum class Communicate {
  kDNSQuery = 64,                 // serialID, domain
  kDNSReply = 65,                 // out
  kHttpRequestByCommand = 66,     // serialID, msTimeout, filterID, commandID, [getMethod]; body
  kHttpRequestWithHostPort = 67,  // serialID, msTimeout, host, port, [getMethod, keepAlive]; body
  // serialID, url, msTimeout, [isGetMethod, queries, headers, keepAlive, uploadFile,
  // uploadFileContentType]; body. With "blockReply" true the answer comes as kHttpStream.
  kHttpRequest = 68,
  kHttpReply = 69,                // out
  kPostToCommandServer = 70,      // filterID, commandID, [serialID with returnHost]; body
  kServerCommand = 71,            // serialID, msTimeout, filterID, commandID; body
  kServerCommandWithSerial = 72,  // serialID, msTimeout, filterID, commandID, retryTimes; body
  kCommandToHost = 73,  // serialID, msTimeout, host (a number), port, commandID, retryTimes; body
  kSyncReply = 75,      // out, under the host's serial
  kAsyncReply = 76,     // out, under the core's serial
  // serialID, url, [headers, TransmissionType]. What the host doesn't read waits in memory.
  kHttpStreamDownload = 78,
  // Out. "action" 0 is a piece, with content_total_length (-1 when unknown) and download_task_id*;
  // 1 is the end, with error_code and status_code, which are 0 and 404 for a missing file.
  kHttpStream = 79,
  kCurlGet = 95,       // serialID, url, [headers, TransmissionType]
  kCurlPost = 96,      // the same, and [queries]
  kCurlPostData = 97,  // serialID, url, [headers, TransmissionType]; body
  kNoOperation = 123,
};

enum class TransportControl {
  kTaskInfo = 6,              // out, before the task's IPC::kTransportDownDetail
  kP2PReady = 8,              // out
  kNextPlaying = 16,          // [hash, nextPlaying]
  kTransferConfig = 18,       // those of zenmo_p2p::TransferConfig, each of which may be missing
  kLowMode = 24,              // low
  kSleep = 25,                // sleep
  kTransferMode = 26,         // mode: 0, 1 or 2
  kUploadChannelCount = 29,   // uploadChannel
  kUploadBandLimit = 30,      // maxUpBand
  kUploadStatistics = 34,     // serialID
  kTaskFlagA = 38,            // serialID, hash
  kTaskFlagB = 39,            // serialID, hash
  kTaskSourceStat = 40,       // serialID, hash
  kTaskDownloadedKB = 41,     // serialID, hash
  kStopTasksOnClose = 50,     // stop
  kObserveLocalFiles = 53,    // observe
  kLocalFileCheck = 54,       // out; the host answers with hash, exists, path, size
  kObserveTaskDetail = 55,    // hash
  kUnobserveTaskDetail = 56,  // hash
  kReply = kReplyType,
  kDownloadReport = 84,     // out
  kMusicCdnStat = 85,       // out, on connecting and every two seconds
  kMVStat = 86,             // likewise
  kCloudUploadStat = 87,    // likewise, and after each finished upload
  kExceptionTest = 88,      // command: 1, 2, 4 or 5, a way to crash
  kCloudRequestInfos = 92,  // serialID
  kQueryKey = 93,           // [keyid], without which it is the current key
  kKeyInfo = 94,            // out
  kISPOrder = 98,           // serialNumber, command: 1 starts, 0 stops; also out, with the result
  kSendIdMismatch = 99,     // out
  kTaskMusicInfo = 100,     // hash; these four are answered under their own "type"
  kTaskDownloadStat = 101,  // hash
  kTaskResultStat = 102,    // hash
  // hash, [sendOccasion, secondBufStartTime*, playStartTime*, downloadStartTime*]
  kTaskPlayStat = 103,
  kIpcStatistics = 104,      // serialID, userID, clientVersion, sendCount*, recvCount*, msTimeout
  kCheckConnectivity = 105,  // checkConnectivity
  kWriteConnectivityFile = 106,
  kStartInterval = 107,     // serialID
  kSourceCountLimit = 108,  // count
  kTracert = 114,           // serialNumber, host, length; also out, with the result
  kDownloadTimes = 115,     // serialID
  // userId, userToken, vipType, vipToken, availableVip, musicPackageUserNotExpired
  kUserInfo = 117,
  kP2PEnabled = 118,         // enable
  kServerInfos = 120,        // serialID, filterID, commandID; answered on CommunicationControl
  kCloudDownStat = 121,      // serialID, hash
  kTaskCloudFlag = 122,      // serialID, hash
  kTaskSourceCounts = 127,   // serialID, hash
  kHttpRequestReport = 128,  // out
  kStartNatCheck = 129,      // check_server_ip (text), check_server_port
  kNatTypeFound = 130,       // out
  kWanSourceCount = 131,     // serialID, hash
  kUploadTimeStat = 134,     // serialID, report_time*, duration_of_stat
  kAreaCode = 135,           // area_code
  kAreaCodeChanged = 136,    // the same, with the same effect
};

enum class CloudUploadControl {
  kEnable = 2,          // [sessionID*]
  kDisable = 3,         // sessionID*: -1 for all
  kUploadNotify = 7,    // out
  kUploadUrls = 31,     // urls, separated by ";"
  kAddFile = 57,        // sessionID*, hash, path, userID
  kRemoveFile = 58,     // sessionID*, hash
  kPauseFile = 59,      // sessionID*, hash
  kPauseSession = 60,   // sessionID*
  kResumeFile = 61,     // sessionID*, hash
  kResumeSession = 62,  // sessionID*
  kQueryFileInfo = 63,  // serialID, hash, [userID]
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

// These messages have no "type", and the host's aren't numbered. {"commandID":0} asks for a test
// of downloads from peers; the service starts none and doesn't answer.
inline constexpr MessageId kP2PTestControl(IPC::kP2PDownloadTestControl, 0);

// Short names, for tables and tests.
using CC = CommunicationControl;
using C = Communicate;
using TC = TransportControl;
using CU = CloudUploadControl;

}  // namespace transfer

// The scripted uploader. It logs what it is asked, and its counters are numbered.
//
// Notices:  "upload": {"sent": 5, "paused": true, "finished": true}   of task 1's file
//           "fileInfo": {}
#include <algorithm>

#include "nettrans/include/nettrans.h"
#include "peerhost/testing/scripted_nettrans/notice_thread.h"
#include "peerhost/testing/scripted_nettrans/numbered_record.h"
#include "peerhost/testing/scripted_nettrans/script.h"
#include "peerhost/testing/scripted_nettrans/silent_uploader.h"
#include "platform/base/native_library.h"

namespace scripted {
namespace {

using namespace zenmo_p2p;

class Uploader : public SilentUploader {
 public:
  bool Enable() override {
    LogCall(__func__);
    return true;
  }
  void CancelAll() override { LogCall(__func__); }
  void SetUploadUrls(const std::vector<std::string>& urls) override {
    std::string all;
    for (const std::string& url : urls) all += "<" + url + ">";
    LogCall(__func__, all);
  }
  void AddTask(int64_t id, const Hash& hash, const wchar_t* path, int32_t user,
               int32_t reserved) override {
    LogCall(__func__, id, hash, std::wstring(path), user, reserved);
  }
  void RemoveTask(int64_t id, const Hash& hash) override { LogCall(__func__, id, hash); }
  void PauseTask(int64_t id, const Hash& hash) override { LogCall(__func__, id, hash); }
  void ResumeTask(int64_t id, const Hash& hash) override { LogCall(__func__, id, hash); }
  void PauseSession(int64_t id) override { LogCall(__func__, id); }
  void ResumeSession(int64_t id) override { LogCall(__func__, id); }
  void QueryUploadFileInfo(int64_t serial, const Hash& hash, int32_t user) override {
    LogCall(__func__, serial, hash, user);
  }
  void GetTimeStat(UploadTimeStat* stat) override { *stat = Numbered<UploadTimeStat>(); }
  void ResetTimeStat() override { LogCall(__func__); }

  void SetUploadNotifyCallback(std::function<void(const UploadNotifyInfo&)> notify) override {
    DefineNotice("upload", [notify](const base::DictionaryValue& step) {
      notify({5'000'000'000, HashOfTask(1), 1, IsSet("finished", step), IsSet("paused", step), 2,
              L"错", 3, Number("sent", step), 4, 5});
    });
  }
  void SetFileInfoCallback(std::function<void(const UploadFileInfo&)> answer) override {
    DefineNotice("fileInfo", [answer](const base::DictionaryValue&) {
      answer({5'000'000'000, 1, HashOfTask(1), 2, L"错", "html", "flash"});
    });
  }
};

}  // namespace
}  // namespace scripted

ZENMO_EXPORT HRESULT CreateUploaderInstance(INetwork*, IUploader** out) {
  return scripted::Create<scripted::Uploader>(__func__, out);
}

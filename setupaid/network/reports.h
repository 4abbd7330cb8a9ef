// The requests that tell the maker's servers how an installation goes.
#pragma once

#include <string>

#include "platform/base/file_path.h"
#include "setupaid/machine/internet_cafe.h"
#include "setupaid/network/worker_threads.h"

namespace setupaid {

struct ReportContext {
  // Set by the installer's script.
  base::FilePath base_folder;
  std::wstring channel;
  std::wstring version;
  std::wstring guid;
  int install_type = 0;

  // Collected by the first request other than the lifecycle report.
  bool collected = false;
  std::wstring mac_list;
  std::wstring processor_id;
  std::wstring disk_serial;
  int internet_cafe_code = kNoInternetCafe;

  bool is_net_bar() const { return internet_cafe_code >= 0; }
};

// Each request is a GET on a worker thread, and takes its caller 100 ms. True when the thread
// has started: what becomes of it is never known. A request that lacks a setting names it on
// standard error, and sends nothing. For the installer's thread.
class Reports {
 public:
  explicit Reports(WorkerThreads* workers) : workers_(workers) {}

  ReportContext& context() { return context_; }

  bool SendStatistics(int type, int state);
  bool SendInstallReport(int type);
  bool SendLogReport(int id, int sub);
  bool SendLinkReport(int id);
  bool SendLifecycleReport();

 private:
  void CollectReportIds();
  base::FilePath InstallIni() const;
  // A time of the install INI, or else the present one.
  std::wstring TimeText(const wchar_t* key) const;
  std::wstring InstallQuery(int type, const std::wstring& salt) const;
  bool SendReportUrl(const std::wstring& host, const std::wstring& target);

  WorkerThreads* const workers_;
  ReportContext context_;
};

}  // namespace setupaid

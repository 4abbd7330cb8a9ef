#include "peerhost/net_detect/services/service_result.h"

#include "platform/base/strings.h"

namespace zenmo::net_detect {

std::string HttpErrorText(const HttpResult& result) {
  if (result.is_2xx()) return "";
  return base::StringPrintf("http请求失败,err_code=%d,status_code=%d", result.error, result.status);
}

void ReportServiceResult(const ServiceResultCallback& on_result, const std::string& test,
                         const std::string& error, const std::string& particulars) {
  const bool succeeded = error.empty();
  std::string detail = test + zenmo_network::ResultText(succeeded);
  if (!succeeded) detail += ",err_msg={" + error + "}";
  on_result({test, succeeded}, detail + particulars);
}

}  // namespace zenmo::net_detect

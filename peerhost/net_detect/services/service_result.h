// How the checkers of the services report a request.
#pragma once

#include <functional>
#include <string>

#include "peerhost/net_detect/http_waiter.h"
#include "peerhost/net_detect/net_detect_report.h"

namespace zenmo::net_detect {

// A row for the table, and a line for the log.
using ServiceResultCallback =
    std::function<void(const zenmo_network::ResultRow& row, const std::string& detail)>;

// Empty for an answer of 2xx.
std::string HttpErrorText(const HttpResult& result);

// A test without an error text has succeeded. The line ends with `particulars`.
void ReportServiceResult(const ServiceResultCallback& on_result, const std::string& test,
                         const std::string& error, const std::string& particulars = "");

}  // namespace zenmo::net_detect

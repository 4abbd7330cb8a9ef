// When the line is measured: the section [bandwidth] of network_log/network_bandwidth_test.ini
// in the data folder.
//
//   config      0 switches the tests off
//   completed   the end of the last run, in seconds since 1970; the only key that is written
//   time_limit  the seconds between runs; a week by default
#pragma once

#include "platform/base/time.h"

namespace zenmo_network {

// False while the tests are off, or none of their hosts is set. A "completed" that is unreadable
// or in the future counts as none.
bool IsBandwidthRunDue(base::Time now);

// When the file can't be written, the next start measures again.
void RecordBandwidthRun(base::Time now);

}  // namespace zenmo_network

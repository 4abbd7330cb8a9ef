#include "peerhost/records/format_local_time.h"

#include "platform/base/strings.h"

std::string FormatLocalTime(base::Time time) {
  base::Time::Exploded t;
  time.LocalExplode(&t);
  return base::StringPrintf("%04d-%02d-%02d_%02d_%02d_%02d", t.year, t.month, t.day_of_month,
                            t.hour, t.minute, t.second);
}

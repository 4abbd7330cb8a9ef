#include "status_lines.h"

#include <cstdio>
#include <string>

#include "platform/base/strings.h"
#include "platform/graph/media_time.h"

namespace {

const char* SampleName(int32_t kind) {
  switch (kind) {
    case kFloatSamples: return "float";
    case kDsdSamples: return "DSD";
    default: return "integer";
  }
}

std::string TimeText(int64_t time) {
  const long long seconds = time / kUnitsPerSecond;
  return base::StringPrintf("%lld:%02lld", seconds / 60, seconds % 60);
}

void Overwrite(const std::string& line) {
  printf("\r%-24s", line.c_str());
  fflush(stdout);
}

}  // namespace

void StatusLines::PrintOpened(const PlayInfo& info) {
  duration_ = info.duration;
  if (info.channels == 0) {
    puts("No sound");
    return;
  }
  printf("%s, %d channel%s, %d Hz, %d-bit %s samples, %d kbit/s\n", info.format_name, info.channels,
         info.channels == 1 ? "" : "s", info.sample_rate, info.bits_per_sample,
         SampleName(info.sample_kind), info.bit_rate / 1000);
}

void StatusLines::PrintPosition(int64_t position) {
  const int64_t second = position / kUnitsPerSecond;
  if (second == printed_second_) return;
  printed_second_ = second;
  const bool is_known = duration_ > 0 && duration_ != kUnknownDuration;
  Overwrite(TimeText(position) + (is_known ? " of " + TimeText(duration_) : ""));
}

void StatusLines::PrintWaiting(int64_t percent) {
  printed_second_ = -1;
  Overwrite("Waiting for data: " + std::to_string(percent) + " %");
}

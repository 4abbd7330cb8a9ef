// The three reports of counters that a host gets when it connects, and every two seconds from
// then on. One whose object the core lacks isn't sent.
#pragma once

#include "peerhost/commands/topic.h"
#include "platform/base/timer.h"

namespace transfer {

class StatisticsTimers final : public Topic {
 public:
  using Topic::Topic;

  void Init() override { Report(); }
  void Stop() override { timer_.Stop(); }

 private:
  void Report();
  // These two clear their counters, so each covers one period.
  void SendMusicCdnStat();
  void SendMVStat();

  base::Timer timer_;
};

}  // namespace transfer

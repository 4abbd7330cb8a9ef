#include "playcore/engine/control/device_recovery.h"

#include "playcore/include/player_settings.h"

namespace playcore {
namespace {

// A device that was only restarted is back soon. One that stays away mustn't cost much.
constexpr base::TimeDelta kHurry = base::TimeDelta::FromSeconds(1);
constexpr base::TimeDelta kPause = base::TimeDelta::FromMilliseconds(100);

}  // namespace

DeviceRecovery::DeviceRecovery(intptr_t cookie, base::TimeDelta slow,
                               scoped_refptr<base::SequencedTaskRunner> runner, Actions actions)
    : cookie_(cookie), slow_(slow), runner_(std::move(runner)), actions_(std::move(actions)) {}

bool DeviceRecovery::OnFailure(const Failure& failure) {
  failed_at_ = base::TimeTicks::Now();
  const int limit = PlayerSettings::GetInstance()->GetRetryLimit();
  if (limit < 0 || ++failures_ < limit) {
    PostRetry(failure);
    return true;
  }
  actions_.give_up(failure.code);
  if (auto listener = actions_.listener()) {
    listener->OnPlaybackFailure(cookie_, failure.code, failure.param1, failure.param2);
  }
  return false;
}

// Without an end, until the device is back. Other commands get their turn in between; after a stop
// there is nothing left to recover, and after a newer open no `this`.
void DeviceRecovery::PostRetry(const Failure& failure) {
  const auto retry = [weak = weak_from_this(), failure, renderer = renderer_] {
    const std::shared_ptr<DeviceRecovery> self = weak.lock();
    if (self && self->renderer_ == renderer) self->Retry(failure);
  };
  const bool hurries = base::TimeTicks::Now() - failed_at_ < kHurry;
  runner_->PostDelayedTask(FROM_HERE, retry, hurries ? base::TimeDelta() : kPause);
}

void DeviceRecovery::Retry(const Failure& failure) {
  if (start_.is_null()) start_ = base::TimeTicks::Now();
  if (auto listener = actions_.listener()) {
    listener->OnPlaybackFailure(cookie_, failure.code, failure.param1, failure.param2);
  }
  const PlaybackControl::Recovery result = actions_.try_once();
  if (result == PlaybackControl::Recovery::kHopeless) return actions_.give_up(failure.code);
  if (result == PlaybackControl::Recovery::kFailed) PostRetry(failure);
  TellListener();
}

void DeviceRecovery::TellListener() {
  const bool is_slow = base::TimeTicks::Now() - start_ > slow_;
  const bool first = !std::exchange(told_start_, true);
  const bool first_slow = is_slow && !std::exchange(told_slow_, true);
  auto listener = actions_.listener();
  if (listener && first) listener->OnRecoveryStarted(cookie_);
  if (listener && first_slow) listener->OnRecoverySlow(cookie_);
}

}  // namespace playcore

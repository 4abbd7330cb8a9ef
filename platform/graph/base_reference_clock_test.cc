/*
 * Checks against the running clock that an advice doesn't signal early and that a cancelled one
 * stays silent.
 */
#include "platform/graph/base_reference_clock.h"

#include <gtest/gtest.h>

namespace base_classes_port {
namespace {

TEST(BaseReferenceClock, AdvisesWhenTheTimeHasComeAndNotWhenCancelled) {
  auto clock = zenmo::Make<BaseReferenceClock>("Test", nullptr, nullptr);
  REFERENCE_TIME base, after;
  clock->GetTime(&base);
  constexpr REFERENCE_TIME kWait = kUnitsPerSecond;  // a busy machine may need most of it
  base::WaitableEvent due(false, false), cancelled(false, false);
  intptr_t due_cookie, cancelled_cookie;
  // This one would come due first, so a signal that slipped through would show by the time the
  // other wait ends.
  ASSERT_EQ(S_OK, clock->AdviseTime(base, kWait / 2, &cancelled, &cancelled_cookie));
  ASSERT_EQ(S_OK, clock->AdviseTime(base, kWait, &due, &due_cookie));
  EXPECT_EQ(S_OK, clock->Unadvise(cancelled_cookie));
  due.Wait();
  clock->GetTime(&after);
  EXPECT_GE(after, base + kWait);
  EXPECT_FALSE(cancelled.IsSignaled());
  // Serve signals and erases under one lock, so the cookie is gone once Unadvise gets in.
  EXPECT_EQ(S_FALSE, clock->Unadvise(due_cookie));
}

}  // namespace
}  // namespace base_classes_port

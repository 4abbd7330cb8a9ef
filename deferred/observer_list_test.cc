/*
 * Checks that an observer list can be changed, and notified again, from inside a notification.
 */
#include "deferred/observer_list.h"

#include <gtest/gtest.h>

#include <functional>

namespace lyric::internal {
namespace {

struct Observer {
  void OnEvent() {
    ++heard;
    if (then) then();
  }
  std::function<void()> then;
  int heard = 0;
};

TEST(ObserverList, ChangesDuringANotification) {
  ObserverList<Observer> list;
  Observer leaving, last, added;
  list.Add(&leaving);
  list.Add(&last);
  // The inner run skips the emptied place and reaches last and added once each. The outer run then
  // goes on to both, which makes 2.
  leaving.then = [&] {
    list.Remove(&leaving);
    list.Add(&added);
    list.Notify(&Observer::OnEvent);  // the places stay for the outer one
  };
  list.Notify(&Observer::OnEvent);
  EXPECT_EQ(leaving.heard, 1);
  EXPECT_EQ(last.heard, 2);
  EXPECT_EQ(added.heard, 2);
  list.Remove(&last);
  list.Notify(&Observer::OnEvent);
  EXPECT_EQ(last.heard, 2);
  EXPECT_EQ(added.heard, 3);
}

}  // namespace
}  // namespace lyric::internal

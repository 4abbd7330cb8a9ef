#include "platform/base/callback.h"

#include <gtest/gtest.h>

#include <thread>

namespace base {
namespace {

class Counter : public RefCountedThreadSafe<Counter> {
 public:
  explicit Counter(bool* destroyed) : destroyed_(destroyed) {}
  void Add(int a, int b) { sum += a + b; }
  WeakPtr<Counter> GetWeakPtr() { return weak_factory_.GetWeakPtr(); }
  int sum = 0;

 private:
  friend class RefCountedThreadSafe<Counter>;
  ~Counter() { *destroyed_ = true; }
  bool* const destroyed_;
  WeakPtrFactory<Counter> weak_factory_{this};
};

TEST(Bind, KeepsACountedObjectUntilTheCallbackIsDropped) {
  bool destroyed = false;
  Callback<void(int)> callback =
      Bind(&Counter::Add, scoped_refptr<Counter>(new Counter(&destroyed)), 1);
  callback(2);
  EXPECT_FALSE(destroyed);
  callback = nullptr;
  EXPECT_TRUE(destroyed);
}

TEST(Bind, DropsACallWhoseObjectHasGone) {
  bool destroyed = false;
  scoped_refptr<Counter> counter(new Counter(&destroyed));
  Callback<void(int)> callback = Bind(&Counter::Add, counter->GetWeakPtr(), 1);
  callback(2);
  EXPECT_EQ(counter->sum, 3);
  counter = nullptr;
  EXPECT_TRUE(destroyed);
  callback(2);
}

TEST(WeakPtr, LocksWhileAnotherThreadDropsTheLastReference) {
  for (int i = 0; i < 500; ++i) {
    bool destroyed = false;
    scoped_refptr<Counter> counter(new Counter(&destroyed));
    WeakPtr<Counter> weak = counter->GetWeakPtr();
    std::thread other([&] {
      while (scoped_refptr<Counter> held = weak.Lock()) held->sum = 1;
    });
    counter = nullptr;
    other.join();
    EXPECT_TRUE(destroyed);
  }
}

}  // namespace
}  // namespace base

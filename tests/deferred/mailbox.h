// What one thread hears, for another one to wait for.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <vector>

template <class Letter>
class Mailbox {
 public:
  void Put(Letter letter) {
    std::lock_guard hold(lock_);
    letters_.push_back(std::move(letter));
    arrived_.notify_all();
  }

  // The oldest one; fails the test when none comes.
  Letter Take() {
    std::unique_lock hold(lock_);
    if (!arrived_.wait_for(hold, std::chrono::seconds(30), [this] { return !letters_.empty(); })) {
      ADD_FAILURE() << "nothing came";
      return Letter();
    }
    Letter letter = std::move(letters_.front());
    letters_.pop_front();
    return letter;
  }

  std::vector<Letter> TakeAll() {
    std::lock_guard hold(lock_);
    std::vector<Letter> all(letters_.begin(), letters_.end());
    letters_.clear();
    return all;
  }

 private:
  std::mutex lock_;
  std::condition_variable arrived_;
  std::deque<Letter> letters_;
};

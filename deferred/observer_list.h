// Observers that may add and remove themselves while they are being notified.
#pragma once

#include <algorithm>
#include <vector>

namespace lyric::internal {

// Not owned, and not locked.
template <class Observer>
class ObserverList {
 public:
  void Add(Observer* observer) {
    if (std::ranges::find(observers_, observer) == observers_.end()) {
      observers_.push_back(observer);
    }
  }

  // During a notification its place stays, so that the others keep theirs.
  void Remove(Observer* observer) {
    std::ranges::replace(observers_, observer, nullptr);
    DropEmptyPlaces();
  }

  // Reaches those that are added meanwhile, and skips those that are removed.
  template <class Operation, class... Arguments>
  void Notify(Operation operation, const Arguments&... arguments) {
    ++running_;
    for (size_t i = 0; i < observers_.size(); ++i) {
      if (Observer* observer = observers_[i]) (observer->*operation)(arguments...);
    }
    --running_;
    DropEmptyPlaces();
  }

 private:
  void DropEmptyPlaces() {
    if (running_ == 0) std::erase(observers_, nullptr);
  }

  std::vector<Observer*> observers_;
  int running_ = 0;  // notifications inside each other
};

}  // namespace lyric::internal

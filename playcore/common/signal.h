// Tells several listeners of an event, in the order in which they connected.
//
//   Signal<int> level;
//   Signal<int>::Connection connection = level.Connect([](int value) { ... });
//   level.Emit(100);
//
// Any thread may emit, connect and disconnect; a slot runs on the thread that
// emits, one call at a time. When Disconnect returns, no other thread is in
// the slot and none will be; in the slot itself it is legal, too.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

namespace playcore {

template <class... Args>
class Signal {
  struct Slot {
    std::recursive_mutex running;
    std::function<void(Args...)> function;
    bool connected = true;
  };
  using Slots = std::vector<std::shared_ptr<Slot>>;

 public:
  // Disconnects when it goes. It may outlive the signal.
  class Connection {
   public:
    Connection() = default;
    Connection(Connection&& other) noexcept = default;
    Connection& operator=(Connection&& other) noexcept {
      Disconnect();
      slot_ = std::move(other.slot_);
      return *this;
    }
    ~Connection() { Disconnect(); }

    void Disconnect() {
      if (!slot_) return;
      {
        std::lock_guard wait(slot_->running);
        slot_->connected = false;
      }
      slot_ = nullptr;
    }

   private:
    friend class Signal;
    explicit Connection(std::shared_ptr<Slot> slot) : slot_(std::move(slot)) {}
    std::shared_ptr<Slot> slot_;
  };

  [[nodiscard]] Connection Connect(std::function<void(Args...)> function) {
    auto slot = std::make_shared<Slot>();
    slot->function = std::move(function);
    std::lock_guard hold(lock_);
    auto slots = std::make_shared<Slots>();
    for (const auto& old : *slots_) {
      if (old.use_count() > 1) slots->push_back(old);  // else its connection has gone
    }
    slots->push_back(slot);
    slots_ = std::move(slots);
    return Connection(std::move(slot));
  }

  void Emit(Args... args) {
    std::shared_ptr<const Slots> slots;
    {
      std::lock_guard hold(lock_);
      slots = slots_;
    }
    for (const auto& slot : *slots) {
      std::lock_guard running(slot->running);
      if (slot->connected) slot->function(args...);
    }
  }

 private:
  std::mutex lock_;
  std::shared_ptr<const Slots> slots_ = std::make_shared<Slots>();
};

}  // namespace playcore

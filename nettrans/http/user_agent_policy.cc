#include "nettrans/http/user_agent_policy.h"

#include <algorithm>
#include <optional>
#include <string>

#include "common/unknown.h"
#include "platform/base/numbers.h"

namespace nettrans_http {
namespace {

constexpr char kKey[] = "Network\\UserAgent";
constexpr char kShouldRemove[] = "should_remove_ua";
constexpr char kRecordDate[] = "record_date";
constexpr int64_t kLatestDate = int64_t{1} << 40;  // seconds; base::Time has room for them

class StringSink : public zenmo::Implements<IStringSink> {
 public:
  const char* GetString() override { return text_.c_str(); }
  void SetString(const char* text) override { text_ = text ? text : ""; }

 private:
  std::string text_;
};

std::optional<std::string> GetValue(IRegistryStore* store, const char* name) {
  const auto sink = zenmo::Make<StringSink>();
  if (!store->GetValue(kKey, name, sink.get())) return std::nullopt;
  return sink->GetString();
}

bool IsFresh(base::Time date) { return base::Time::Now() - date < base::TimeDelta::FromDays(7); }

}  // namespace

void UserAgentPolicy::SetStore(scoped_refptr<IRegistryStore> store) {
  scoped_refptr<IRegistryStore> previous;
  {
    std::lock_guard hold(store_mutex_);
    previous = std::exchange(store_, store);
  }
  if (store) Load(store.get());
}

void UserAgentPolicy::OnSuccessWithoutUserAgent() {
  if (!should_remove_.exchange(true)) Save();
}

void UserAgentPolicy::Load(IRegistryStore* store) {
  const std::optional<std::string> date = GetValue(store, kRecordDate);
  if (!date) return;
  int64_t seconds = 0;
  base::StringToInt64(*date, &seconds);  // the leading digits count
  record_date_ = base::Time::FromTimeT(std::clamp<int64_t>(seconds, 0, kLatestDate));
  if (!IsFresh(record_date_)) {
    should_remove_ = false;
  } else if (const std::optional<std::string> decision = GetValue(store, kShouldRemove)) {
    should_remove_ = *decision == "true";
  }
}

void UserAgentPolicy::Save() {
  std::unique_lock hold(store_mutex_);
  const scoped_refptr<IRegistryStore> store = store_;
  hold.unlock();
  if (!store || IsFresh(record_date_)) return;
  store->SetValue(kKey, kShouldRemove, "true");
  store->SetValue(kKey, kRecordDate, std::to_string(base::Time::Now().ToTimeT()).c_str());
}

}  // namespace nettrans_http

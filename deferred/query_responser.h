// What a store calls with its records.
#pragma once

#include <functional>
#include <vector>

#include "common/unknown.h"
#include "deferred/include/host_contexts.h"

namespace lyric::internal {

template <class Interface, class Record>
class QueryResponserHelper : public zenmo::Implements<Interface> {
 public:
  using Function = std::function<void(const std::vector<Record>&)>;

  explicit QueryResponserHelper(Function function) : function_(std::move(function)) {}

  void OnQueryResult(const std::vector<Record>& records) override { function_(records); }

 private:
  const Function function_;
};

using LyricInfoPersistenceQueryResponserHelper =
    QueryResponserHelper<ILyricInfoPersistenceQueryResponser, std::shared_ptr<LyricInfo>>;
using SongLanguagePersistenceQueryResponserHelper =
    QueryResponserHelper<ISongLanguagePersistenceQueryResponser, SongLanguageInfo>;

}  // namespace lyric::internal

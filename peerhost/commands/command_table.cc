#include "peerhost/commands/command_table.h"

#include <algorithm>

#include "peerhost/commands/topics.h"

namespace transfer {
namespace {

// The object of the core without which a handler isn't called.
enum Needs { kNothing, kNetwork, kKeys, kP2P, kUploader };

struct Row {
  MessageId id;
  Needs needs;
  void (*handler)(Topics*, const Request&);
};

template <class One>
One& TopicOf(void (One::*)(const Request&), Topics* topics) {
  return topics->Get<One>();
}

template <auto handler>
void Call(Topics* topics, const Request& request) {
  (TopicOf(handler, topics).*handler)(request);
}

// A block for each topic.
constexpr Row kRows[] = {
    {CC::kGreeting, kNothing, Call<&StartCommands::OnGreeting>},
    {CC::kInitialise, kNetwork, Call<&StartCommands::StartNetworkCore>},
};

static_assert(std::ranges::all_of(kRows,
                                  [](const Row& row) {
                                    return std::ranges::count(kRows, row.id, &Row::id) == 1;
                                  }),
              "a message has two rows");

bool Has(const NetworkCore& core, Needs object) {
  switch (object) {
    case kNothing: return true;
    case kNetwork: return core.network != nullptr;
    case kKeys: return core.keys != nullptr;
    case kP2P: return core.p2p != nullptr;
    case kUploader: return core.uploader != nullptr;
  }
  return false;
}

}  // namespace

void DispatchCommand(MessageId id, const Request& request, const NetworkCore& core,
                     Topics* topics) {
  const Row* const row = std::ranges::find(kRows, id, &Row::id);
  if (row != std::end(kRows) && Has(core, row->needs)) row->handler(topics, request);
}

}  // namespace transfer

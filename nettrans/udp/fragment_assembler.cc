#include "nettrans/udp/fragment_assembler.h"

#include <algorithm>

namespace zenmo_network::detail {

std::optional<RecvPackage> FragmentAssembler::Add(const FragmentHeader& header,
                                                  RecvPackage fragment) {
  if (fragment.length() > static_cast<int32_t>(kLargestFramePayload)) return std::nullopt;
  if (header.count < 2) return fragment;

  const Key key{header.serial, fragment.socket.ip, fragment.proxy.ip};
  std::lock_guard hold(mutex_);
  Assembly* assembly = FindOrBegin(key, header);
  if (!assembly || header.number >= assembly->fragments.size()) return std::nullopt;
  assembly->missing &= ~(1u << header.number);
  assembly->fragments[header.number] = std::move(fragment);
  if (assembly->missing != 0) return std::nullopt;

  RecvPackage whole = assembly->fragments[header.number];
  whole.buffer.clear();
  whole.payloadOffset = 0;
  for (const RecvPackage& part : assembly->fragments) {
    whole.buffer.insert(whole.buffer.end(), part.data(), part.data() + part.length());
  }
  const bool complete = whole.buffer.size() == assembly->total_length;
  assemblies_.erase(key);
  return complete ? std::optional(std::move(whole)) : std::nullopt;
}

uint32_t FragmentAssembler::Missing(uint64_t serial, uint32_t sender) const {
  std::lock_guard hold(mutex_);
  auto found = assemblies_.find(Key{serial, sender, 0});
  return found == assemblies_.end() ? 0 : found->second.missing;
}

FragmentAssembler::Assembly* FragmentAssembler::FindOrBegin(const Key& key,
                                                            const FragmentHeader& header) {
  // First: a serial may come again, and its old fragments are no part of the new message.
  const base::TimeTicks now = base::TimeTicks::Now();
  std::erase_if(assemblies_,
                [&](const auto& entry) { return now - entry.second.begun > longest_wait_; });
  auto found = assemblies_.find(key);
  if (found != assemblies_.end()) return &found->second;
  if (header.count > kMostFragments) return nullptr;
  MakeRoom();
  return &assemblies_
              .emplace(key, Assembly{now, 0xFFFFFFFFu >> (kMostFragments - header.count),
                                     header.total_length, std::vector<RecvPackage>(header.count)})
              .first->second;
}

void FragmentAssembler::MakeRoom() {
  if (assemblies_.size() < kMostMessages) return;
  assemblies_.erase(std::min_element(
      assemblies_.begin(), assemblies_.end(),
      [](const auto& a, const auto& b) { return a.second.begun < b.second.begun; }));
}

}  // namespace zenmo_network::detail

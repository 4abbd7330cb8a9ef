// Hands the body of one answer to a stream receiver, in the pieces that it asks for.
#pragma once

#include <span>
#include <vector>

#include "nettrans/own_http/outgoing_request.h"

namespace zenmo_network::detail {

// Only what doesn't fill a piece is copied. A caller that has abandoned its request
// hears nothing more.
class BodyStream {
 public:
  // The caller has a receiver. The total is the whole resource's size, or -1.
  BodyStream(HttpCaller caller, int32_t total);

  // Of less than 2 GiB in all.
  void Append(std::span<const uint8_t> bytes);
  // For a body that ends with its connection: it tells the total unless that is known.
  void TakeSizeAsTotal();
  // Delivers the rest, and then the length that tells the end: 0, or an error below 0.
  void Finish(int32_t result);

 private:
  void AppendInBlocks(std::span<const uint8_t> bytes);
  void Deliver(std::span<const uint8_t> piece);
  void DeliverWaiting();
  void Call(const uint8_t* data, int32_t length);

  const HttpCaller caller_;
  const size_t block_size_;  // 0 for any
  int32_t total_;
  int32_t offset_ = 0;
  std::vector<uint8_t> waiting_;
};

}  // namespace zenmo_network::detail

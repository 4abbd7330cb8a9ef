/*
 * Makes a blocking call out of the network's callback: the command goes out under a new serial
 * number, and the caller waits for the value that the callback delivers.
 */
#include "peerhost/core/server_command.h"

#include "peerhost/core/awaited.h"

namespace transfer {

using zenmo::NetworkError;

std::optional<std::vector<uint8_t>> SendCommandAndWait(INetwork& network, int32_t filter_id,
                                                       int32_t command_id,
                                                       std::span<const uint8_t> body,
                                                       int32_t timeout_ms,
                                                       const std::stop_token& stop) {
  using Answer = std::optional<std::vector<uint8_t>>;
  if (stop.stop_requested()) return std::nullopt;
  const Awaited<Answer> answer;
  const uint64_t serial = network.NewSerialID();
  const NetworkError refusal = network.SendCommand(
      filter_id, command_id, serial, body.data(), static_cast<int32_t>(body.size()), timeout_ms,
      [answer](uint64_t, NetworkError result, const uint8_t* data, int32_t length) {
        // A failed command delivers an inner none, which Wait's outer none, for a stopped job, can
        // be told from. The copied `answer` keeps the shared state alive for a late callback.
        answer.Deliver(result == NetworkError::kOk ? Answer({data, data + length}) : std::nullopt);
      });
  if (refusal != NetworkError::kOk) return std::nullopt;
  std::optional<Answer> ended = answer.Wait(stop);
  // Only a stopped job gets here with its command perhaps still under way.
  if (!ended) network.CancelCommand(serial);
  return ended.value_or(std::nullopt);
}

}  // namespace transfer

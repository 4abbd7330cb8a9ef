#include "peerhost/testing/test_host.h"

#include <stdexcept>

namespace transfer {
namespace {

base::DictionaryValue Parse(const std::string& text) {
  const auto value = base::JSONReader::Read(text);
  if (!value || !value->AsDictionary()) throw std::runtime_error("no JSON object: " + text);
  return *value->AsDictionary();
}

TestHost::Answer ToAnswer(HostChannel::Received message) {
  TestHost::Answer answer{Parse(message.text), {}, std::move(message.body)};
  base::DictionaryValue steady = answer.json;
  steady.Remove("ipcSendId");
  steady.Remove("stat_RecvTick");
  base::JSONWriter::Write(steady, &answer.text);
  return answer;
}

}  // namespace

int TestHost::Answer::Integer(std::string_view key) const {
  int value;
  if (!json.GetInteger(key, &value)) throw std::runtime_error(std::string(key) + " in " + text);
  return value;
}

std::string TestHost::Answer::String(std::string_view key) const {
  std::string value;
  if (!json.GetString(key, &value)) throw std::runtime_error(std::string(key) + " in " + text);
  return value;
}

void TestHost::Send(MessageId id, const std::string& members, const std::string& body) {
  base::DictionaryValue message = Parse(members);
  message.SetInteger("type", id.type);
  message.SetString("ipcSendId", std::to_string(id == kP2PTestControl ? 0 : ++sent_));
  std::string text;
  base::JSONWriter::Write(message, &text);
  channel_->Send(id.kind, text, body);
}

TestHost::Answer TestHost::Await(MessageId id) {
  auto message = channel_->Next(id, kLimit);
  if (!message) throw std::runtime_error("no message of type " + std::to_string(id.type));
  return ToAnswer(std::move(*message));
}

TransportDownDetail TestHost::AwaitDetail() {
  const auto detail = channel_->NextDetail(kLimit);
  if (!detail) throw std::runtime_error("no detail of a task");
  return *detail;
}

std::vector<std::string> TestHost::Rest() {
  // The report of a gap comes behind all that the service has sent before. It may read on
  // in the same turn of its loop, though, and run its tasks only afterwards.
  constexpr int kMoreThanATurn = 17;
  for (int i = 0; i < kMoreThanATurn; ++i) {
    ++sent_;
    Send(TC::kReply);
    Await(TC::kSendIdMismatch);
  }
  std::vector<std::string> texts;
  while (auto message = channel_->NextButCounters(base::TimeDelta())) {
    const bool is_json = message->type != IPC::kTransportDownDetail;
    texts.push_back(is_json ? ToAnswer(std::move(*message)).text : "a task's detail");
  }
  return texts;
}

}  // namespace transfer

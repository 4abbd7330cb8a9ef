// What the tests of this folder share.
#pragma once

#include <gmock/gmock.h>

#include <string>

#include "peerhost/records/json_fields.h"
#include "peerhost/testing/scripted_nettrans/numbered_record.h"
#include "platform/base/numbers.h"
#include "tests/peerhost/service_process.h"

namespace transfer {

using scripted::HashOfTask;

// The hash of task 1.
inline const std::string kHex = "000102030405060708090A0B0C0D0E0F";
// The same 16 bytes, for messages that carry the hash in this form.
inline const std::string kBase64 = "AAECAwQFBgcICQoLDA0ODw==";

// Objects with equal members give equal texts, which is what the tests compare.
inline std::string ToText(const base::DictionaryValue& object) {
  std::string text;
  base::JSONWriter::Write(object, &text);
  return text;
}

// Throws for text that isn't an object, so a mistake in a test's literal shows at once and not as
// a strange answer.
inline base::DictionaryValue ToJson(const std::string& text) {
  const auto value = base::JSONReader::Read(text);
  if (!value || !value->AsDictionary()) throw std::runtime_error("no JSON object: " + text);
  return *value->AsDictionary();
}

// These members, with the task's "hash" and "serialID" 5.
inline std::string AboutTask(int task, const std::string& members = "{}") {
  // The hash and the serialID are set last and replace any that the members bring along.
  base::DictionaryValue request = ToJson(members);
  SetHashField(&request, "hash", HashOfTask(task));
  request.SetString("serialID", "5");
  return ToText(request);
}

}  // namespace transfer

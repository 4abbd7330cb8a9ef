#include "peerhost/testing/scripted_nettrans/script.h"

#include <stdlib.h>

#include <fstream>
#include <mutex>

namespace scripted {

const base::DictionaryValue& Script() {
  static const std::unique_ptr<base::Value> script = [] {
    const char* text = getenv("CORE_SCRIPT");
    return base::JSONReader::Read(text ? text : "{}");
  }();
  return *script->AsDictionary();
}

bool IsSet(std::string_view key, const base::DictionaryValue& members) {
  bool set = false;
  members.GetBoolean(key, &set);
  return set;
}

int Number(std::string_view key, const base::DictionaryValue& members) {
  int number = 0;
  members.GetInteger(key, &number);
  return number;
}

std::string Text(std::string_view key, const base::DictionaryValue& members) {
  std::string text;
  members.GetString(key, &text);
  return text;
}

void Log(const std::string& line) {
  static std::mutex mutex;
  std::lock_guard hold(mutex);
  if (const char* path = getenv("CORE_LOG")) std::ofstream(path, std::ios::app) << line << '\n';
}

}  // namespace scripted

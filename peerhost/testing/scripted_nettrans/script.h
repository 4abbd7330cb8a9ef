// A network core that answers as a test has written it down. It takes the place of the
// real one beside a copy of the service. Each object has a file, which names its members
// of the script and its notices.
//
// CORE_SCRIPT holds the script, a JSON object:
//   "results": {"CreateP2PInstance": -2147467263}   of factories; the others work
// What the service does with the core is appended to the file CORE_LOG, a line each.
#pragma once

#include <string>

#include "common/unknown.h"
#include "platform/base/encodings.h"
#include "platform/base/md5.h"
#include "platform/base/numbers.h"
#include "platform/base/values.h"

namespace scripted {

// All from any thread.
const base::DictionaryValue& Script();
// False and 0 for what the script doesn't say.
bool IsSet(std::string_view key, const base::DictionaryValue& members = Script());
int Number(std::string_view key, const base::DictionaryValue& members = Script());
std::string Text(std::string_view key, const base::DictionaryValue& members = Script());

void Log(const std::string& line);

inline std::string Word(int64_t number) { return std::to_string(number); }
inline std::string Word(const std::string& text) { return text; }
inline std::string Word(const std::wstring& text) { return '"' + base::WideToUTF8(text) + '"'; }
inline std::string Word(const base::MD5Digest& hash) {
  return base::HexEncode(&hash, sizeof(hash));
}

// One line: the name and the arguments, with blanks between.
template <class... Args>
void LogCall(const std::string& name, const Args&... args) {
  Log((name + ... + (' ' + Word(args))));
}

template <class Object, class Interface>
HRESULT Create(const std::string& factory, Interface** out) {
  const HRESULT result = Number("results." + factory);
  *out = result == S_OK ? zenmo::Make<Object>().Detach() : nullptr;
  return result;
}

}  // namespace scripted

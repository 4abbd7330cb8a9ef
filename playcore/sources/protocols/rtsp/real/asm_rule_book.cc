#include "playcore/sources/protocols/rtsp/real/asm_rule_book.h"

#include <algorithm>
#include <string>

#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace playcore {
namespace {

constexpr int kDeepestNesting = 32;
constexpr std::string_view kDigits = "0123456789";
constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

// condition  = comparison [("&&" | "||") comparison], and what follows is ignored
// comparison = operand [("<" | "<=" | "==" | ">=" | ">") operand]
// operand    = "$" letters | digits | "(" condition ")", and a missing one is 0
class Evaluator {
 public:
  Evaluator(std::string_view text, int64_t bandwidth) : rest_(text), bandwidth_(bandwidth) {}

  bool IsTrue() { return Condition(0) != 0 && !too_deep_; }

 private:
  int64_t Condition(int depth) {
    const int64_t left = Comparison(depth);
    if (Take("&&")) return Comparison(depth) && left;
    if (Take("||")) return Comparison(depth) || left;
    return left;
  }

  int64_t Comparison(int depth) {
    const int64_t left = Operand(depth);
    if (Take("<=")) return left <= Operand(depth);
    if (Take(">=")) return left >= Operand(depth);
    if (Take("==")) return left == Operand(depth);
    if (Take("<")) return left < Operand(depth);
    if (Take(">")) return left > Operand(depth);
    return left;
  }

  int64_t Operand(int depth) {
    if (Take("$")) return TakeAll(kLetters) == "Bandwidth" ? bandwidth_ : 0;
    int64_t value = 0;
    if (!Take("(")) {
      base::StringToInt64(TakeAll(kDigits), &value);
    } else if (depth == kDeepestNesting) {
      too_deep_ = true;
    } else {
      value = Condition(depth + 1);
      LeaveParentheses();
    }
    return value;
  }

  void LeaveParentheses() {
    for (int open = 1; open > 0 && !rest_.empty(); rest_.remove_prefix(1)) {
      open += (rest_[0] == '(') - (rest_[0] == ')');
    }
  }

  bool Take(std::string_view token) {
    TakeAll(" ");
    if (!rest_.starts_with(token)) return false;
    rest_.remove_prefix(token.size());
    return true;
  }

  std::string_view TakeAll(std::string_view characters) {
    const std::string_view taken = rest_.substr(0, rest_.find_first_not_of(characters));
    rest_.remove_prefix(taken.size());
    return taken;
  }

  std::string_view rest_;
  const int64_t bandwidth_;
  bool too_deep_ = false;
};

bool Matches(std::string_view rule, int64_t bandwidth) {
  if (!rule.starts_with('#')) return true;
  return Evaluator(rule.substr(0, rule.find(',')).substr(1), bandwidth).IsTrue();
}

}  // namespace

std::vector<size_t> ParseAsmRuleBook(std::string_view book, int64_t bandwidth) {
  std::vector<std::string> rules = base::SplitString(book, ';');
  if (!rules.empty() && base::TrimWhitespace(rules.back()).empty()) rules.pop_back();
  std::vector<size_t> matching;
  for (size_t i = 0; i < rules.size(); ++i) {
    if (Matches(rules[i], bandwidth)) matching.push_back(i);
  }
  return matching;
}

}  // namespace playcore

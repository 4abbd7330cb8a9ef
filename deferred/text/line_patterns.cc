#include "deferred/text/line_patterns.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace lyric::internal {
namespace {

constexpr std::wstring_view kTagKeys[] = {L"id",     L"al",    L"ar",    L"ti",
                                          L"by",     L"hash",  L"total", L"sign",
                                          L"offset", L"album", L"qq",    L"language"};

// Takes a text apart from left to right.
class Scanner {
 public:
  explicit Scanner(std::wstring_view rest) : rest_(rest) {}

  bool Skip(wchar_t c) {
    if (!rest_.starts_with(c)) return false;
    rest_.remove_prefix(1);
    return true;
  }
  std::wstring_view TakeAll(wchar_t c) {
    return Take(std::min(rest_.find_first_not_of(c), rest_.size()));
  }
  // Empty when there is none.
  std::wstring_view TakeDigits(size_t most = std::wstring_view::npos) {
    return Take(std::min({rest_.find_first_not_of(L"0123456789"), rest_.size(), most}));
  }
  std::wstring_view rest() const { return rest_; }

 private:
  std::wstring_view Take(size_t length) {
    std::wstring_view taken = rest_.substr(0, length);
    rest_.remove_prefix(length);
    return taken;
  }

  std::wstring_view rest_;
};

// Held at the limits of the type.
int Number(std::wstring_view digits) {
  int value = 0;
  base::StringToInt(digits, &value);
  return value;
}

// "[01:02.50]", in milliseconds.
std::optional<int> TakeLrcTime(Scanner* text) {
  if (!text->Skip(L'[')) return {};
  std::wstring_view minutes = text->TakeDigits(3);
  if (minutes.empty() || !text->Skip(L':')) return {};
  std::wstring_view seconds = text->TakeDigits(2);
  if (seconds.empty() || !text->Skip(L'.')) return {};
  std::wstring_view hundredths = text->TakeDigits(2);
  if (hundredths.empty() || !text->Skip(L']')) return {};
  return Number(minutes) * 60'000 + Number(seconds) * 1000 + Number(hundredths) * 10;
}

// Calls `match` with what follows each `opening`.
template <class Match>
void ForEach(std::wstring_view line, wchar_t opening, Match match) {
  for (size_t at = line.find(opening); at != line.npos; at = line.find(opening, at + 1)) {
    match(Scanner(line.substr(at + 1)));
  }
}

}  // namespace

std::optional<Tag> MatchTag(std::wstring_view line) {
  if (!line.ends_with(L']') || line.find(L'\r') != line.npos) return {};
  line.remove_suffix(1);
  for (size_t open = line.rfind(L'['); open != line.npos;
       open = open > 0 ? line.rfind(L'[', open - 1) : line.npos) {
    std::wstring_view inside = line.substr(open + 1);
    for (std::wstring_view key : kTagKeys) {
      if (inside.size() > key.size() && inside[key.size()] == L':' &&
          base::EqualsIgnoreCase(inside.substr(0, key.size()), key)) {
        return Tag{key, inside.substr(key.size() + 1)};
      }
    }
  }
  return {};
}

std::vector<LineTime> FindLineTimes(std::wstring_view line) {
  std::vector<LineTime> times;
  ForEach(line, L'[', [&](Scanner text) {
    std::wstring_view start = text.TakeDigits();
    if (start.empty() || !text.Skip(L',')) return;
    text.TakeAll(L' ');
    std::wstring_view duration = text.TakeDigits();
    if (duration.empty() || !text.Skip(L']')) return;
    times.push_back({Number(start), Number(duration)});
  });
  return times;
}

std::vector<LyricWord> FindWords(std::wstring_view line) {
  std::vector<LyricWord> words;
  ForEach(line, L'<', [&](Scanner text) {
    std::wstring_view offset = text.TakeDigits();
    if (offset.empty() || !text.Skip(L',')) return;
    bool negative = !text.TakeAll(L'-').empty();
    std::wstring_view duration = text.TakeDigits();
    if (duration.empty() || !text.Skip(L',')) return;
    std::wstring_view extra = text.TakeDigits();
    if (extra.empty() || !text.Skip(L'>')) return;
    std::wstring_view word = text.rest().substr(0, text.rest().find(L'<'));
    if (word.empty()) return;
    int length;
    if (!base::StringToInt(duration, &length) || negative) length = 0;
    words.push_back({Number(offset), length, Number(extra), std::wstring(word)});
  });
  return words;
}

std::optional<LrcLine> MatchLrcLine(std::wstring_view line) {
  if (line.find(L'\r') != line.npos) return {};
  std::optional<int> start;
  Scanner text(line);
  for (Scanner next = text; std::optional<int> time = TakeLrcTime(&next); text = next) start = time;
  if (!start) return {};
  return LrcLine{*start, text.rest()};
}

}  // namespace lyric::internal

#include "deferred/language/song_languages.h"

#include <algorithm>
#include <iterator>

#include "platform/base/strings.h"

namespace lyric::internal {
namespace {

// By number.
constexpr std::wstring_view kNames[] = {
    L"国语",          // Mandarin
    L"粤语",          // Cantonese
    L"韩语",          // Korean
    L"日语",          // Japanese
    L"英语",          // English
    L"伴奏",          // accompaniment
    L"闽南语",        // Southern Min
    L"纯音乐",        // instrumental music
    L"方言",          // dialect
    L"法语",          // French
    L"俄语",          // Russian
    L"拉丁语",        // Latin
    L"藏语",          // Tibetan
    L"小语种",        // another minor language
    L"西班牙语",      // Spanish
    L"德语",          // German
    L"葡萄牙语",      // Portuguese
    L"蒙古语",        // Mongolian
    L"意大利语",      // Italian
    L"瑞典语",        // Swedish
    L"客家语",        // Hakka
    L"音乐",          // music
    L"泰语",          // Thai
    L"印尼语",        // Indonesian
    L"越南语",        // Vietnamese
    L"维吾尔语",      // Uyghur
    L"巴西",          // Brazil
    L"芬兰语",        // Finnish
    L"马来语",        // Malay
    L"加泰罗尼亚语",  // Catalan
    L"匈牙利语",      // Hungarian
    L"其他",          // other
};
static_assert(std::size(kNames) == kOtherLanguage + 1);

}  // namespace

std::wstring GetSongLanguageName(SongLanguage language) {
  bool known = language >= 0 && language < kOtherLanguage;
  return std::wstring(kNames[known ? language : kOtherLanguage]);
}

SongLanguage GetSongLanguageByName(std::wstring_view name) {
  auto found = std::ranges::find(kNames, base::TrimString(name, L" "));
  return found == std::end(kNames) ? kOtherLanguage
                                   : static_cast<SongLanguage>(found - std::begin(kNames));
}

}  // namespace lyric::internal

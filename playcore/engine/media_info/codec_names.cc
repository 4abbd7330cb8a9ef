/*
 * Finds the short codec name for a media subtype by a linear search through a table that is fixed
 * at compile time. Several subtypes may share a name; if a subtype stood in two rows, the first
 * would win.
 */
#include "playcore/engine/media_info/codec_names.h"

#include <algorithm>
#include <iterator>

#include "platform/graph/media_type.h"
#include "playcore/formats/vorbis/vorbis_format.h"

namespace playcore {
namespace {

// Packs four characters into a tag, the first in the lowest byte: "RV10" becomes 0x30315652. The
// array length of 5 counts the closing zero, so a text of another length doesn't compile.
constexpr GUID Code(const char (&text)[5]) {
  return SubtypeOfTag(text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24);
}

constexpr struct {
  GUID subtype;
  const wchar_t* name;
} kCodecNames[] = {
    {SubtypeOfTag(0x0003), L"wav"},
    {SubtypeOfTag(0x0001), L"wav"},
    {SubtypeOfTag(0x0002), L"wav"},
    {SubtypeOfTag(0x0011), L"wav"},
    {SubtypeOfTag(0x0055), L"mp3"},
    {SubtypeOfTag(0x0050), L"mp3"},
    {SubtypeOfTag(0x0160), L"wma"},
    {SubtypeOfTag(0x0161), L"wma"},
    {SubtypeOfTag(0x0162), L"wma"},
    {SubtypeOfTag(0x0163), L"wma"},
    {GUID::Parse("57428EC6-C2B2-44A2-AA9C-28F0B6A5C48E"), L"rm"},
    {Code("RV10"), L"rm"},
    {Code("RV20"), L"rm"},
    {Code("RV30"), L"rm"},
    {Code("RV40"), L"rm"},
    {Code("RV41"), L"rm"},
    {Code("14_4"), L"rm"},
    {Code("28_8"), L"rm"},
    {Code("ATRC"), L"rm"},
    {Code("COOK"), L"rm"},
    {Code("DNET"), L"rm"},
    {Code("SIPR"), L"rm"},
    {Code("RAAC"), L"rm"},
    {Code("RACP"), L"rm"},
    {GUID::Parse("2AD55C5E-9404-48A5-A61F-72F437652FEF"), L"ape"},
    {GUID::Parse("05B7F8B7-7588-4984-9B57-E9E826E56532"), L"aiff"},
    {SubtypeOfTag(0xF1AC), L"flac"},
    {MEDIASUBTYPE_Vorbis, L"vorbis"},
    {MEDIASUBTYPE_VorbisHeaders, L"vorbis"},
    {SubtypeOfTag(0x00FF), L"aac"},
    {GUID::Parse("64AF4FD0-A77F-493C-AE69-921FDB7B1BD1"), L"mpc"},
    {GUID::Parse("E06D8033-DB46-11CF-B4D1-00805F6CBBEA"), L"dts"},
    {GUID::Parse("E06D80E4-DB46-11CF-B4D1-00805F6CBBEA"), L"ac3"},
};

}  // namespace

// The result is a literal: it is never null, lives as long as the module and must not be freed.
const wchar_t* GetCodecName(const GUID& subtype) {
  auto found = std::ranges::find(kCodecNames, subtype, [](const auto& row) { return row.subtype; });
  return found == std::end(kCodecNames) ? L"" : found->name;
}

}  // namespace playcore

/*
 * Remembers in a file which output subtypes work. A subtype is written down as pending when the
 * output connects, and as confirmed after enough pictures. Disconnecting in time takes the pending
 * mark back, so one is left over if the process ended before either. Load then rules that subtype
 * out for the next run. The public methods take mutex_; ReadLine, Confirm and Save rely on their
 * caller for it.
 */
#include "playcore/formats/h264/video_media_type_record.h"

#include <algorithm>
#include <cstdio>
#include <optional>

#include "platform/base/at_exit.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "playcore/include/player_settings.h"

namespace playcore {
namespace {

constexpr int kFramesToConfirm = 120;
constexpr int64_t kLargestFile = 1 << 16;
// These numbers are written to the file, so they must keep their values.
enum State { kPending = 0, kConfirmed = 1 };

bool Contains(const std::vector<GUID>& list, const GUID& subtype) {
  return std::ranges::count(list, subtype) > 0;
}

// NV12 gives {3231564E-0000-0010-8000-00AA00389B71}.
std::string GuidToText(const GUID& id) {
  char front[32];
  std::snprintf(front, sizeof(front), "{%08X-%04X-%04X-", id.Data1, id.Data2, id.Data3);
  return front + base::HexEncode(id.Data4, 2) + "-" + base::HexEncode(id.Data4 + 2, 6) + "}";
}

std::optional<GUID> TextToGuid(std::string text) {
  // The form is checked while the dashes are still there. A dash too many leaves fewer than 32
  // digits, which the size of b shows.
  const bool has_form = text.size() == 38 && text[0] == '{' && text[37] == '}' && text[9] == '-' &&
                        text[14] == '-' && text[19] == '-' && text[24] == '-';
  std::erase_if(text, [](char c) { return c == '{' || c == '-' || c == '}'; });
  std::vector<uint8_t> b;
  if (!has_form || !base::HexStringToBytes(text, &b) || b.size() != sizeof(GUID)) return {};
  GUID id{uint32_t{b[0]} << 24 | b[1] << 16 | b[2] << 8 | b[3],
          static_cast<uint16_t>(b[4] << 8 | b[5]),
          static_cast<uint16_t>(b[6] << 8 | b[7]),
          {}};
  std::copy(b.begin() + 8, b.end(), id.Data4);
  return id;
}

}  // namespace

VideoMediaTypeRecord* VideoMediaTypeRecord::Get() {
  return base::LazyInstance<VideoMediaTypeRecord>::Get();
}

void VideoMediaTypeRecord::Load(std::span<const GUID> defaults) {
  std::lock_guard hold(mutex_);
  // A later filter must not wipe out what the first one's connection has noted.
  if (enabled()) return;
  // Set before anything can fail, so that without a folder or a file the defaults hold.
  allowed_.assign(defaults.begin(), defaults.end());
  const base::FilePath folder(PlayerSettings::GetInstance()->GetDataFolder());
  if (folder.empty() || !base::DirectoryExists(folder)) return;
  path_ = folder.Append(L"video_mediatype_record.dat");

  std::string text;
  if (!base::ReadFileToString(path_, &text, kLargestFile)) return;
  for (const std::string& line : base::SplitString(text, '\n')) ReadLine(line);
  // If the file rules out every default, it is forgotten and all of them get another chance.
  if (std::ranges::find_first_of(allowed_, defaults) == allowed_.end()) {
    allowed_.assign(defaults.begin(), defaults.end());
    pending_.clear();
    confirmed_ = GUID_NULL;
  }
}

void VideoMediaTypeRecord::ReadLine(std::string_view line) {
  if (line.ends_with('\r')) line.remove_suffix(1);
  const std::vector<std::string> fields = base::SplitString(line, '|');
  int state = 0;
  if (fields.size() != 2 || !base::StringToInt(fields[1], &state)) return;
  const std::optional<GUID> subtype = TextToGuid(fields[0]);
  if (!subtype) return;
  // Any state takes the subtype off the list at first; only a confirmed one is put back.
  std::erase(allowed_, *subtype);
  if (state == kPending) pending_.push_back(*subtype);
  if (state == kConfirmed) Confirm(*subtype);
}

void VideoMediaTypeRecord::Confirm(const GUID& subtype) {
  std::erase(allowed_, subtype);
  allowed_.insert(allowed_.begin(), subtype);
  confirmed_ = subtype;
}

bool VideoMediaTypeRecord::IsAllowed(const GUID& subtype) const {
  std::lock_guard hold(mutex_);
  return Contains(allowed_, subtype);
}

void VideoMediaTypeRecord::OnOutputConnected(const GUID& subtype) {
  std::lock_guard hold(mutex_);
  if (!enabled()) return;
  frame_count_ = 0;
  // A confirmed subtype needs no second trial, so it is neither marked nor written.
  if (subtype == confirmed_) return;
  current_ = subtype;
  if (Contains(pending_, subtype)) return;
  pending_.push_back(subtype);
  // Written before the first picture, since there may be no chance to do so once one has gone
  // wrong.
  Save();
}

void VideoMediaTypeRecord::OnFrameDelivered() {
  std::lock_guard hold(mutex_);
  // Goes on only at the 120th picture. The count stops at 121, so longer play neither confirms
  // again nor overflows it.
  if (!enabled() || frame_count_ > kFramesToConfirm || ++frame_count_ != kFramesToConfirm) return;
  if (std::erase(pending_, current_) == 0 || !Contains(allowed_, current_)) return;
  Confirm(current_);
  Save();
}

void VideoMediaTypeRecord::OnOutputDisconnected() {
  std::lock_guard hold(mutex_);
  if (!enabled()) return;
  // An orderly end after a few pictures says nothing against the subtype, so its mark goes. From
  // 120 on OnFrameDelivered has dealt with it.
  if (frame_count_ < kFramesToConfirm && std::erase(pending_, current_) > 0) Save();
  frame_count_ = 0;
  current_ = GUID_NULL;
}

void VideoMediaTypeRecord::Save() const {
  std::string text;
  const auto add = [&text](const GUID& subtype, State state) {
    text += GuidToText(subtype) + "|" + std::to_string(state) + "\n";
  };
  for (const GUID& subtype : pending_) add(subtype, kPending);
  if (confirmed_ != GUID_NULL) add(confirmed_, kConfirmed);
  // The file is written as a whole each time, so marks that were taken back vanish from it.
  base::ReplaceFile(path_, text);
}

}  // namespace playcore

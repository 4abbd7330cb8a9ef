#include "dsp/plugins/vst_plugin_host.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "dsp/plugins/outside_call.h"
#include "platform/base/encodings.h"

namespace dsp {
namespace {

constexpr int kFirstBlockSize = 32;  // until there is sound
// Many effects write past their own buffers when blocks are longer, whatever they were told.
constexpr int kLongestBlock = 4096;
constexpr int kTextCodePage = 936;

}  // namespace

VSTPluginHost::~VSTPluginHost() { VSTPluginHost::unLoad(); }

bool VSTPluginHost::load() {
  base::AutoLock hold(lock_);
  if (effect_) return true;
  std::shared_ptr<VSTEffect> effect = VSTEffect::Load(path_);
  if (!effect || !CallOutside([&] { Open(*effect); })) return false;
  effect_ = std::move(effect);
  return true;
}

void VSTPluginHost::Open(VSTEffect& effect) {
  effect.Request(kVstOpen);
  effect.Request(kVstSetBlockSize, 0, kFirstBlockSize);
  effect.Request(kVstResume, 0, 1);

  std::string name = effect.GetText(kVstVendor);
  if (!name.empty()) name += " - ";
  name += effect.GetText(kVstEffectName);
  // The same text stays where it is: someone may hold it.
  if (std::wstring wide = base::SysMultiByteToWide(name, kTextCodePage); wide != name_) {
    name_ = std::move(wide);
  }

  if (parameters_.empty()) {
    std::vector<float> parameters(std::max(effect.record()->numParams, 0));
    ReadParameters(effect, parameters);
    parameters_ = std::move(parameters);
  } else {
    WriteParameters(effect);
  }
}

bool VSTPluginHost::unLoad() {
  Enable(false);
  editor_.Close();
  base::AutoLock hold(lock_);
  if (effect_) CallOutside([this] { ReadParameters(*effect_, parameters_); });
  effect_ = nullptr;
  sample_rate_ = 0;
  block_size_ = 0;
  samples_ = std::vector<float>();
  channels_ = std::vector<float*>();
  return true;
}

// An effect that rests forgets what it has heard.
void VSTPluginHost::flush() {
  base::AutoLock hold(lock_);
  if (!effect_) return;
  CallOutside([this] {
    effect_->Request(kVstResume, 0, 0);
    effect_->Request(kVstResume, 0, 1);
  });
}

// The library may have changed since the parameters were counted.
void VSTPluginHost::ReadParameters(VSTEffect& effect, std::vector<float>& values) {
  const int count = std::min<int>(values.size(), effect.record()->numParams);
  for (int i = 0; i < count; ++i) values[i] = effect.GetParameter(i);
}

void VSTPluginHost::WriteParameters(VSTEffect& effect) {
  const int count = std::min<int>(parameters_.size(), effect.record()->numParams);
  for (int i = 0; i < count; ++i) effect.SetParameter(i, parameters_[i]);
}

int VSTPluginHost::process(void* data, int channels, int frames, int, int sample_rate) {
  if (frames <= 0) return frames;
  base::AutoLock hold(lock_);
  if (!IsActive() || !effect_ || !effect_->Has(VstEffectRecord::kCanReplace)) return frames;
  Prepare(channels, std::min(frames, kLongestBlock), sample_rate);
  for (int done = 0; done < frames; done += kLongestBlock) {
    ProcessBlock(static_cast<float*>(data) + int64_t{done} * channels, channels,
                 std::min(frames - done, kLongestBlock));
  }
  return frames;
}

void VSTPluginHost::ProcessBlock(float* samples, int channels, int frames) {
  VstEffectRecord* const record = effect_->record();
  const int inputs = std::min<int>(record->numInputs, channels_.size());
  const int used = std::min(channels, inputs);
  for (int c = 0; c < used; ++c) {
    for (int i = 0; i < frames; ++i) channels_[c][i] = samples[i * channels + c];
  }
  // These hold what the effect made of the last block.
  for (int c = used; c < inputs; ++c) std::fill_n(channels_[c], frames, 0.0f);
  record->processReplacing(record, channels_.data(), channels_.data(), frames);
  for (int c = 0; c < used; ++c) {
    for (int i = 0; i < frames; ++i) samples[i * channels + c] = channels_[c][i];
  }
}

void VSTPluginHost::Prepare(int channels, int frames, int sample_rate) {
  VSTEffect& effect = *effect_;
  if (sample_rate != sample_rate_ || frames > block_size_) {
    effect.Request(kVstResume, 0, 0);
    if (sample_rate != sample_rate_) {
      effect.Request(kVstSetSampleRate, 0, 0, nullptr, static_cast<float>(sample_rate));
    }
    if (frames > block_size_) effect.Request(kVstSetBlockSize, 0, frames);
    effect.Request(kVstResume, 0, 1);
    sample_rate_ = sample_rate;
  }
  VstEffectRecord& record = *effect_->record();
  if (record.numInputs <= 0) record.numInputs = channels;
  const size_t count = std::max({record.numInputs, record.numOutputs, 0});
  if (frames <= block_size_ && count <= channels_.size()) return;
  const int size = std::max(frames, block_size_);
  std::vector<float> samples(count * size);
  channels_.resize(count);
  for (size_t c = 0; c < count; ++c) channels_[c] = &samples[c * size];
  samples_ = std::move(samples);
  block_size_ = size;
}

bool VSTPluginHost::Config(HWND parent) {
  if (!IsActive() || !load()) return false;
  std::shared_ptr<VSTEffect> effect;
  {
    base::AutoLock hold(lock_);
    effect = effect_;
  }
  return editor_.Open(parent, std::move(effect));
}

bool VSTPluginHost::DestroyConfigWindow() {
  editor_.Close();
  return true;
}

bool VSTPluginHost::GetSize(SIZE* size) { return editor_.GetSize(size); }
void VSTPluginHost::Idle() { editor_.Idle(); }

const wchar_t* VSTPluginHost::GetName() {
  base::AutoLock hold(lock_);
  return name_.c_str();
}

bool VSTPluginHost::GetPersistenceData(void* data, int* size) {
  base::AutoLock hold(lock_);
  if (parameters_.empty()) return false;
  const int length = static_cast<int>(parameters_.size() * sizeof(float));
  const int room = size ? *size : length;
  if (size) *size = length;
  if (!data) return true;
  if (room < length) return false;
  if (effect_ && !CallOutside([this] { ReadParameters(*effect_, parameters_); })) return false;
  std::memcpy(data, parameters_.data(), length);
  return true;
}

bool VSTPluginHost::SetPersistenceData(const void* data, int size) {
  base::AutoLock hold(lock_);
  if (!data || parameters_.empty() || size != int(parameters_.size() * sizeof(float))) return false;
  std::vector<float> parameters(parameters_.size());
  std::memcpy(parameters.data(), data, size);
  const auto is_finite = [](float value) { return std::isfinite(value); };
  // Many effects crash, hang or fall silent for good over anything else.
  if (!std::ranges::all_of(parameters, is_finite)) return false;
  parameters_ = std::move(parameters);
  return !effect_ || CallOutside([this] { WriteParameters(*effect_); });
}

bool VSTPluginHost::GetAllPrograms(std::vector<std::wstring>* names) {
  base::AutoLock hold(lock_);
  if (!effect_ || !names) return false;
  const bool answered = CallOutside([&] {
    for (int i = 0; i < effect_->record()->numPrograms; ++i) {
      names->push_back(
          base::SysMultiByteToWide(effect_->GetText(kVstProgramName, i, -1), kTextCodePage));
    }
  });
  if (!answered) return false;
  for (const VSTProgramEntry& program : added_programs_) names->push_back(program.name);
  return true;
}

bool VSTPluginHost::GetProgram(int* index) {
  base::AutoLock hold(lock_);
  if (!index) return false;
  *index = current_program_;
  return true;
}

bool VSTPluginHost::SetProgram(int index) {
  base::AutoLock hold(lock_);
  if (!effect_ || index < 0) return false;
  const int own_programs = std::max(effect_->record()->numPrograms, 0);
  if (index < own_programs) {
    const bool answered = CallOutside([&] {
      effect_->Request(kVstBeginSetProgram);
      effect_->Request(kVstSetProgram, 0, index);
      effect_->Request(kVstEndSetProgram);
      effect_->Request(kVstIdle);
    });
    if (!answered) return false;
  } else {
    const size_t added = index - own_programs;
    if (added >= added_programs_.size()) return false;
    const std::vector<uint8_t>& data = added_programs_[added].data;
    if (!SetPersistenceData(data.data(), static_cast<int>(data.size()))) return false;
  }
  current_program_ = index;
  return true;
}

bool VSTPluginHost::AddProgram(const std::wstring& name, const std::vector<uint8_t>& data) {
  base::AutoLock hold(lock_);
  added_programs_.push_back({name, data});
  return true;
}

}  // namespace dsp

// Runs an outside VST 2 effect as a plug-in of the chain.
//
// The host's threads call everything but `process`. One lock guards it all, and
// the audio thread waits for it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "dsp/include/dsp_plugin.h"
#include "dsp/plugins/vst_editor_dialog.h"
#include "dsp/plugins/vst_effect.h"
#include "platform/base/lock.h"

namespace dsp {

// Unloading makes it inactive and keeps the parameters, the added programs and
// the name for the next time. The effect itself closes when its editor has let
// go of it too. What an effect throws makes the operation fail, except in
// `process`, which leaves that to the chain.
class VSTPluginHost : public DSPPlugin {
 public:
  explicit VSTPluginHost(std::wstring path) : path_(std::move(path)) {}
  ~VSTPluginHost() override;

  // The effect's own editor, or a panel with its parameters. False while
  // inactive.
  bool Config(HWND parent) override;
  bool DestroyConfigWindow() override;
  bool GetSize(SIZE* size) override;
  void Idle() override;

  // "Vendor - Effect"
  const wchar_t* GetName() override;
  const wchar_t* GetDllPath() override { return path_.c_str(); }
  ZDSPType GetDspType() const override { return kDspFloat; }

  // The parameters as 32-bit floats, once the effect has been loaded. Without
  // data the first only tells the size, as it does with too little room.
  bool GetPersistenceData(void* data, int* size) override;
  bool SetPersistenceData(const void* data, int size) override;

  // The effect's own programs, and behind them the added ones.
  bool GetAllPrograms(std::vector<std::wstring>* names) override;
  bool GetProgram(int* index) override;
  bool SetProgram(int index) override;
  bool AddProgram(const std::wstring& name, const std::vector<uint8_t>& data) override;

 protected:
  void flush() override;
  bool load() override;
  bool unLoad() override;
  int process(void* data, int channels, int frames, int bits_per_sample, int sample_rate) override;

 private:
  struct VSTProgramEntry {
    std::wstring name;
    std::vector<uint8_t> data;
  };

  void Open(VSTEffect& effect);
  static void ReadParameters(VSTEffect& effect, std::vector<float>& values);
  void WriteParameters(VSTEffect& effect);
  // Before a block: what the effect must know, and the arrays for its channels.
  void Prepare(int channels, int frames, int sample_rate);
  void ProcessBlock(float* samples, int channels, int frames);

  const std::wstring path_;
  mutable base::Lock lock_;
  std::shared_ptr<VSTEffect> effect_;  // while loaded
  std::wstring name_;
  std::vector<float> parameters_;  // as they were last read or set; empty before the first load
  std::vector<VSTProgramEntry> added_programs_;
  int current_program_ = 0;

  // What the effect was told last.
  int sample_rate_ = 0;
  int block_size_ = 0;
  std::vector<float> samples_;    // block_size_ for each channel
  std::vector<float*> channels_;  // where they begin

  VSTEditorDialog editor_;
};

}  // namespace dsp

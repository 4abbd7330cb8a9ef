// Runs an outside VST 2 effect as a plug-in of the chain.
//
// The host's threads call everything but `process`. One lock guards it all, and
// the audio thread waits for it.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "dsp/engine/block_queue.h"
#include "dsp/include/dsp_plugin.h"
#include "dsp/plugins/unload_at_exit.h"
#include "dsp/plugins/vst_editor_dialog.h"
#include "dsp/plugins/vst_effect.h"
#include "platform/base/lock.h"

namespace dsp {

// Unloading makes it inactive and keeps the parameters, the added programs and
// the name for the next time. The effect itself closes when its editor has let
// go of it too. What an effect throws makes the operation fail; a block of sound
// then stays as it is.
//
// The effect always gets blocks of one length, whatever the player sends: many
// make noise of others, or crash. What waits for its block outlasts the effect; a
// flush drops it, and so does sound of another format.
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

  // What was played since the last flush.
  struct Sound {
    int channels, sample_rate;
    BlockQueue queue;
  };

  void Open(VSTEffect& effect);
  // The effect stays open while the editor is.
  void LetGo();
  static void ReadParameters(VSTEffect& effect, std::vector<float>& values);
  static void SelectProgram(VSTEffect& effect, int index);
  void WriteParameters(VSTEffect& effect);

  bool CanWork() const { return effect_ && effect_->Has(VstEffectRecord::kCanReplace); }
  // In place. A block over which the effect throws stays as it is.
  void WorkOn(float* block);
  void ProcessReplacing(float* block);
  void SetSampleRate(int sample_rate);
  // Puts a new effect with the same settings into the place of the old one, if it can.
  void Reopen();
  void RingOut();

  const std::wstring path_;
  mutable base::Lock lock_;
  std::shared_ptr<VSTEffect> effect_;  // while loaded
  std::wstring name_;
  std::vector<float> parameters_;  // as they were last read or set; empty before the first load
  std::vector<VSTProgramEntry> added_programs_;
  int current_program_ = 0;

  int sample_rate_ = 0;  // that the effect was told last
  std::optional<Sound> sound_;
  std::vector<float> samples_;    // a block for each channel of the effect
  std::vector<float*> channels_;  // where they begin

  VSTEditorDialog editor_;
  UnloadAtExit at_exit_{lock_, [this] {
                          editor_.Close();
                          LetGo();
                        }};
};

}  // namespace dsp

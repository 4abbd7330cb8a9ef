// The player object's face for equaliser, spectrum and effects.
//
// A member of the player, which answers for it:
//   if (iid == IDSPConfig2::kIid) return Answer<IDSPConfig2>(&dsp_config_, out);
#pragma once

#include "playcore/audio/asp_manager.h"
#include "playcore/include/dsp_config.h"

namespace playcore {

class DSPConfig final : public IDSPConfig2 {
 public:
  // The owner's references count, this object has none of its own.
  DSPConfig(IUnknown* owner, scoped_refptr<ASPManager> manager)
      : owner_(owner), manager_(std::move(manager)) {
    manager_->AddPlayer();
  }
  DSPConfig(const DSPConfig&) = delete;
  DSPConfig& operator=(const DSPConfig&) = delete;
  ~DSPConfig() { manager_->RemovePlayer(); }

  HRESULT QueryInterface(REFIID iid, void** out) override {
    return owner_->QueryInterface(iid, out);
  }
  ULONG AddRef() override { return owner_->AddRef(); }
  ULONG Release() override { return owner_->Release(); }

  void SetPreamp(float) override {}
  float GetPreamp() override { return 0; }
  void Reserved5(int) override {}
  int Reserved6() override { return -1; }
  void Reserved7(float) override {}
  void EnableEqualizer(int enable) override { manager_->SetEqualizerEnabled(enable != 0); }
  void SetEqualizerBand(int band, float gain) override { manager_->SetEqualizerBand(band, gain); }
  void SetSpectrumEnabled(int enable) override { manager_->SetSpectrumEnabled(enable != 0); }
  void Reserved11(int) override {}
  void SetExternalDSPSet(IExternalDSPSet* set) override { manager_->SetExternalDSP(set); }

 private:
  IUnknown* const owner_;
  const scoped_refptr<ASPManager> manager_;
};

}  // namespace playcore

// The window for the settings of one VST 2 effect: the effect's own editor
// within the host's window, or else a panel with a list of its parameters, a
// slider and a text.
//
// The host's user-interface thread calls it; Close may come from any thread.
// An open editor holds the effect.
#pragma once

#include <memory>
#include <optional>

#include "dsp/plugins/panel/panel_window.h"
#include "dsp/plugins/vst_effect.h"
#include "platform/base/lock.h"
#include "platform/win32/types.h"

namespace dsp {

class VSTEditorDialog final : public PanelWindow::Listener {
 public:
  ~VSTEditorDialog() { Close(); }

  // False without an effect, or when it throws; when the parent is no window; and for an
  // effect with an editor, when the parent can't hold a native window.
  bool Open(HWND parent, std::shared_ptr<VSTEffect> effect);
  void Close();
  // Of what was opened first. False before that.
  bool GetSize(SIZE* size) const;
  void Idle();

  // None before the first effect without an editor, and after Close.
  std::optional<ParameterPanel> panel() const;
  void OnParameterSelected(int index) override;
  void OnSliderReleased(int position) override;

 private:
  enum Direction { kShow, kApply };

  void OpenOwnEditor(HWND parent);
  void CloseOwnEditor();
  bool OpenPanel(HWND parent);
  void ClosePanel();
  void FillParameterList();
  // Brings the slider to the parameter's value or the other way round, and shows
  // the value as text. False when there is no such parameter.
  bool SyncParameter(int index, Direction direction);

  const std::shared_ptr<base::Lock> lock_ = std::make_shared<base::Lock>();
  std::shared_ptr<VSTEffect> effect_;  // while open
  std::optional<ParameterPanel> panel_;
  std::shared_ptr<PanelWindow> window_;  // that shows the panel
  std::optional<SIZE> size_;
};

}  // namespace dsp

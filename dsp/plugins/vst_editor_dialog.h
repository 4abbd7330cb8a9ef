// The window for the settings of one VST 2 effect: the effect's own editor
// within the host's window, or else a panel with a list of its parameters, a
// slider and a text.
//
// The host's user-interface thread calls it; Close may come from any thread.
// An open editor holds the effect.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "dsp/plugins/vst_effect.h"
#include "platform/base/lock.h"
#include "platform/win32/types.h"

namespace dsp {

// What the panel shows. Whoever draws it shows these values, at the parent's
// top-left corner, and tells the dialog what the user does.
struct ParameterPanel {
  static constexpr int kSliderEnd = 10000;

  HWND parent = nullptr;
  SIZE size{416, 102};  // 277 x 63 dialog units of 1.5 x 1.625 pixels
  bool visible = false;
  std::vector<std::wstring> parameters;
  int selected = 0;
  int slider = 0;  // from 0 to kSliderEnd
  std::wstring text;
};

class VSTEditorDialog {
 public:
  ~VSTEditorDialog() { Close(); }

  // False without an effect, or when it throws.
  bool Open(HWND parent, std::shared_ptr<VSTEffect> effect);
  void Close();
  // Of what was opened first. False before that.
  bool GetSize(SIZE* size) const;
  void Idle();

  // None before the first effect without an editor, and after Close.
  std::optional<ParameterPanel> panel() const;
  void OnParameterSelected(int index);
  void OnSliderReleased(int position);

 private:
  enum Direction { kShow, kApply };

  void OpenOwnEditor(HWND parent);
  void CloseOwnEditor();
  void OpenPanel(HWND parent);
  void FillParameterList();
  // Brings the slider to the parameter's value or the other way round, and shows
  // the value as text. False when there is no such parameter.
  bool SyncParameter(int index, Direction direction);

  mutable base::Lock lock_;
  std::shared_ptr<VSTEffect> effect_;  // while open
  std::optional<ParameterPanel> panel_;
  std::optional<SIZE> size_;
};

}  // namespace dsp

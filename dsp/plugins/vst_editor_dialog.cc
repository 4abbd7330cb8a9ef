/*
 * Shows an effect in a host's window: through the effect's own editor if it has one, else through
 * a PanelWindow with a parameter list and a slider. Open chooses between them and first puts away
 * what belonged to another effect. The window draws from `panel_`, which SyncParameter brings in
 * line with the effect when the user selects a parameter or lets go of the slider. Calls from the
 * host and from the window hold the lock that both share.
 */
#include "dsp/plugins/vst_editor_dialog.h"

#include <algorithm>
#include <utility>

#include "dsp/plugins/outside_call.h"
#include "platform/base/encodings.h"

namespace dsp {
namespace {

constexpr int kSmallestEditor = 100;

}  // namespace

bool VSTEditorDialog::Open(HWND parent, std::shared_ptr<VSTEffect> effect) {
  base::AutoLock hold(*lock_);
  const bool has_editor = effect && effect->Has(VstEffectRecord::kHasEditor);
  // Editors crash without a display, and end the process on a parent that it doesn't know.
  if (has_editor && !CanHoldNativeWindow(parent)) return false;
  if (effect != effect_) {
    if (window_) ShowWindow(window_->handle(), FALSE);
    // The old editor must close while `effect_` still points to its effect.
    CloseOwnEditor();
    effect_ = std::move(effect);
  }
  if (!effect_) return false;
  return has_editor ? CallOutside([&] { OpenOwnEditor(parent); }) : OpenPanel(parent);
}

void VSTEditorDialog::OpenOwnEditor(HWND parent) {
  SurviveXlibErrors();
  effect_->Request(kVstOpenEditor, 0, 0, parent);
  if (size_) return;
  VstRectangle* area = nullptr;
  effect_->Request(kVstEditorSize, 0, 0, &area);
  // The effect may leave the pointer null; GetSize then goes on answering false.
  if (!area) return;
  size_ = SIZE{std::max(area->right - area->left, kSmallestEditor),
               std::max(area->bottom - area->top, kSmallestEditor)};
}

void VSTEditorDialog::CloseOwnEditor() {
  if (!effect_ || !effect_->Has(VstEffectRecord::kHasEditor)) return;
  CallOutside([this] { effect_->Request(kVstCloseEditor); });
}

bool VSTEditorDialog::OpenPanel(HWND parent) {
  if (window_ && !IsWindow(window_->handle())) ClosePanel();  // it went with its parent
  // The window keeps this address, so `panel_` must stay filled until the window is destroyed.
  // ClosePanel keeps to that order.
  if (!window_) window_ = PanelWindow::Create(parent, lock_, &panel_.emplace(), this);
  RECT rect;
  if (!window_ || !GetWindowRect(window_->handle(), &rect)) {
    ClosePanel();
    return false;
  }
  if (!CallOutside([this] { FillParameterList(); })) return false;
  if (!size_) size_ = SIZE{Width(rect), Height(rect)};
  window_->Show();
  return true;
}

void VSTEditorDialog::ClosePanel() {
  if (window_) std::exchange(window_, nullptr)->Destroy();
  panel_.reset();
}

void VSTEditorDialog::Close() {
  base::AutoLock hold(*lock_);
  CloseOwnEditor();
  effect_ = nullptr;
  ClosePanel();
}

bool VSTEditorDialog::GetSize(SIZE* size) const {
  base::AutoLock hold(*lock_);
  if (!size || !size_) return false;
  *size = *size_;
  return true;
}

void VSTEditorDialog::Idle() {
  base::AutoLock hold(*lock_);
  if (effect_) CallOutside([this] { effect_->Request(kVstIdle); });
}

std::optional<ParameterPanel> VSTEditorDialog::panel() const {
  base::AutoLock hold(*lock_);
  return panel_;
}

void VSTEditorDialog::OnParameterSelected(int index) {
  // The window already holds this lock while it handles the message that leads here, so one thread
  // takes it twice.
  base::AutoLock hold(*lock_);
  if (!panel_) return;
  panel_->selected = index;
  CallOutside([=, this] { SyncParameter(index, kShow); });
}

void VSTEditorDialog::OnSliderReleased(int position) {
  base::AutoLock hold(*lock_);
  if (!panel_) return;
  panel_->slider = std::clamp(position, 0, ParameterPanel::kSliderEnd);
  CallOutside([this] { SyncParameter(panel_->selected, kApply); });
}

void VSTEditorDialog::FillParameterList() {
  *panel_ = {};
  for (int i = 0; i < effect_->record()->numParams; ++i) {
    panel_->parameters.push_back(base::SysNativeMBToWide(effect_->GetText(kVstParameterName, i)));
  }
  // Without parameters this changes nothing, and the text stays empty.
  SyncParameter(0, kShow);
}

bool VSTEditorDialog::SyncParameter(int index, Direction direction) {
  if (!effect_ || index < 0 || index >= effect_->record()->numParams) return false;
  if (direction == kApply) {
    // A slider at 2500 sets the parameter to 0.25. The other way, 0.25 shows as 2500, and values
    // above 1 show as the end.
    effect_->SetParameter(index, static_cast<float>(panel_->slider) / ParameterPanel::kSliderEnd);
  } else {
    const float position = effect_->GetParameter(index) * ParameterPanel::kSliderEnd;
    // What is no number compares false.
    panel_->slider = position > 0 ? std::min<float>(position, ParameterPanel::kSliderEnd) : 0;
  }
  // Asked for after setting too, since the effect itself puts the new value into words.
  panel_->text = base::SysNativeMBToWide(effect_->GetText(kVstParameterText, index) + " " +
                                         effect_->GetText(kVstParameterLabel, index));
  return true;
}

}  // namespace dsp

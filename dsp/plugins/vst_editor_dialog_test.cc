#include "dsp/plugins/vst_editor_dialog.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <thread>

#include "platform/shared/testing/test_window.h"

namespace dsp {
namespace {

// Without an editor: the parameters "P0", "P1" and so on.
struct Effect {
  Effect() {
    record.object = this;
    record.dispatcher = [](VstEffectRecord* record, int32_t opcode, int32_t index, intptr_t,
                           void* pointer, float) -> intptr_t {
      auto* self = static_cast<Effect*>(record->object);
      auto* text = static_cast<char*>(pointer);
      if (opcode == kVstClose) self->is_closed = true;
      if (opcode == kVstParameterName) std::sprintf(text, "P%d", index);
      if (opcode == kVstParameterText) std::sprintf(text, "%.4f", self->parameters[index]);
      if (opcode == kVstParameterLabel) std::sprintf(text, "dB");
      return 0;
    };
    record.getParameter = [](VstEffectRecord* record, int32_t index) {
      return static_cast<Effect*>(record->object)->parameters[index];
    };
    record.setParameter = [](VstEffectRecord* record, int32_t index, float value) {
      static_cast<Effect*>(record->object)->parameters[index] = value;
    };
    record.numParams = 4;
  }

  std::shared_ptr<VSTEffect> Share() {
    return std::make_shared<VSTEffect>(base::ScopedNativeLibrary(), &record);
  }

  VstEffectRecord record{};
  float parameters[300] = {0.12345f, 2, NAN, 1};
  bool is_closed = false;
};

TEST(VSTEditorDialog, ShowsAndSetsParametersOfAnEffectWithoutEditor) {
  Effect effect;
  VSTEditorDialog dialog;
  test::TestWindow parent;
  ASSERT_TRUE(dialog.Open(parent.handle(), effect.Share()));
  EXPECT_EQ(dialog.panel()->parameters, (std::vector<std::wstring>{L"P0", L"P1", L"P2", L"P3"}));

  const struct {
    int parameter, slider;
    const wchar_t* text;
  } cases[] = {{3, 10000, L"1.0000 dB"},
               {2, 0, L"nan dB"},
               {1, 10000, L"2.0000 dB"},
               {0, 1234, L"0.1235 dB"}};
  for (const auto& c : cases) {
    dialog.OnParameterSelected(c.parameter);
    EXPECT_EQ(dialog.panel()->slider, c.slider);
    EXPECT_EQ(dialog.panel()->text, c.text);
  }
  dialog.OnSliderReleased(1234);
  EXPECT_EQ(effect.parameters[0], 0.1234f);
  EXPECT_EQ(dialog.panel()->text, L"0.1234 dB");

  for (int nothing : {-1, 4}) {
    dialog.OnParameterSelected(nothing);
    dialog.OnSliderReleased(5000);
  }
  EXPECT_EQ(effect.parameters[0], 0.1234f);
  EXPECT_EQ(effect.parameters[3], 1);
}

TEST(VSTEditorDialog, HoldsTheEffectUntilItCloses) {
  Effect effect, other;
  other.record.numParams = 0;
  VSTEditorDialog dialog;
  EXPECT_FALSE(dialog.Open(nullptr, nullptr));
  ASSERT_TRUE(dialog.Open(nullptr, effect.Share()));
  EXPECT_FALSE(effect.is_closed);
  ASSERT_TRUE(dialog.Open(nullptr, other.Share()));
  EXPECT_TRUE(effect.is_closed);
  EXPECT_TRUE(dialog.panel()->parameters.empty());
  dialog.OnSliderReleased(5000);

  dialog.Close();
  EXPECT_TRUE(other.is_closed);
  EXPECT_FALSE(dialog.panel());
  dialog.OnParameterSelected(0);
  dialog.OnSliderReleased(1);
  SIZE size{};
  EXPECT_TRUE(dialog.GetSize(&size));
  EXPECT_EQ(size.cx, 416);
  EXPECT_EQ(size.cy, 102);
}

// The panel as a user meets it, off screen.
class Panel : public testing::Test {
 protected:
  Panel() { effect_.record.numParams = 300; }

  bool Open(HWND parent) { return dialog_.Open(parent, shared_); }
  test::Picture Look() {
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) DispatchMessageW(&message);
    return test::ReadPicture(host_.handle());
  }
  bool IsShown() { return Look().At(0, 0) != 0; }
  void Click(const RECT& rect, int down = 5) {
    test::Click(host_.handle(), (rect.left + rect.right) / 2, rect.top + down);
    Look();
  }
  void ClickRow(int row) { Click(panel_layout::kRows, row * panel_layout::kRowHeight + 5); }

  Effect effect_, other_;
  const std::shared_ptr<VSTEffect> shared_ = effect_.Share();
  test::TestWindow host_{416, 102};
  VSTEditorDialog dialog_;
};

TEST_F(Panel, EveryOneOfHundredsOfParametersCanBeChosen) {
  using namespace panel_layout;
  ASSERT_TRUE(Open(host_.handle()));
  for (int wanted = 1; wanted < 300; ++wanted) {
    // The list opens at the selected one.
    test::Click(host_.handle(), kList.left, kList.top);
    const int row = wanted - std::min(wanted - 1, 300 - kRowCount);
    test::Click(host_.handle(), kRows.left, kRows.top + row * kRowHeight);
    for (MSG m; PeekMessageW(&m, nullptr, WM_MOUSEMOVE, WM_LBUTTONUP, PM_REMOVE);) {
      DispatchMessageW(&m);
    }
    ASSERT_EQ(dialog_.panel()->selected, wanted);
  }

  const test::Picture closed = Look();
  Click(kList);
  EXPECT_NE(Look(), closed);
  Click(kScrollTrack, 0);
  for (const RECT& arrow : {kPageUp, kPageDown, kPageDown, kPageUp}) Click(arrow);
  ClickRow(2);
  EXPECT_EQ(dialog_.panel()->selected, kRowCount + 2);
  EXPECT_NE(Look(), closed);  // by its name alone
  EXPECT_EQ(effect_.parameters[0], 0.12345f);
}

TEST_F(Panel, OnlyAReleasedSliderApplies) {
  ASSERT_TRUE(Open(host_.handle()));
  const test::Picture before = Look();
  UsePointer(host_.handle(), 100, 52, TRUE);
  UsePointer(host_.handle(), 300, 90, TRUE);
  EXPECT_NE(Look(), before);
  EXPECT_EQ(effect_.parameters[0], 0.12345f);
  UsePointer(host_.handle(), 2000, 90, FALSE);
  Look();
  EXPECT_EQ(effect_.parameters[0], 1);
  Click(panel_layout::kSlider);
  EXPECT_NEAR(effect_.parameters[0], 0.5, 0.002);
}

TEST_F(Panel, ComesAndGoesWithEffectAndParent) {
  EXPECT_FALSE(Open(&effect_));
  {
    test::TestWindow first_parent;
    ASSERT_TRUE(Open(first_parent.handle()));
  }
  ASSERT_TRUE(Open(host_.handle()));
  EXPECT_TRUE(IsShown());
  EXPECT_FALSE(dialog_.Open(host_.handle(), nullptr));
  EXPECT_FALSE(IsShown());

  other_.record.numParams = 0;
  ASSERT_TRUE(dialog_.Open(host_.handle(), other_.Share()));
  const test::Picture empty = Look();
  Click(panel_layout::kList);
  ClickRow(0);
  EXPECT_EQ(Look(), empty);
  dialog_.Close();
  EXPECT_FALSE(IsShown());
  ASSERT_TRUE(Open(host_.handle()));
  EXPECT_TRUE(IsShown());
}

TEST_F(Panel, MayBeFreedByAnotherThreadAmidItsMessages) {
  for (int round = 0; round < 100; ++round) {
    auto dialog = std::make_unique<VSTEditorDialog>();
    ASSERT_TRUE(dialog->Open(host_.handle(), shared_));
    for (int i = 0; i < 50; ++i) test::Click(host_.handle(), 208, 52);
    std::thread unloader([&] { dialog = nullptr; });
    Look();
    unloader.join();
    EXPECT_FALSE(IsShown());
  }
}

}  // namespace
}  // namespace dsp

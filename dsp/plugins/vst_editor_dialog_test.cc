#include "dsp/plugins/vst_editor_dialog.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>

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
  float parameters[4] = {0.12345f, 2, NAN, 1};
  bool is_closed = false;
};

TEST(VSTEditorDialog, ShowsAndSetsParametersOfAnEffectWithoutEditor) {
  Effect effect;
  VSTEditorDialog dialog;
  int parent;
  ASSERT_TRUE(dialog.Open(&parent, effect.Share()));
  EXPECT_TRUE(dialog.panel()->visible);
  EXPECT_EQ(dialog.panel()->parent, &parent);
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

}  // namespace
}  // namespace dsp

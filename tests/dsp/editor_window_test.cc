// The windows of outside effects on a real server, and without one.
#include "platform/shared/testing/x_server.h"
#include "tests/dsp/effect_host.h"
#include "tests/dsp/effects/editor_effect.h"

namespace {

using namespace test;

scoped_refptr<DSPPlugin> LoadEffect(const std::wstring& name) {
  scoped_refptr<DSPPlugin> plugin;
  EXPECT_TRUE(DSPPlugin::CreatePlugin(EffectPath(name).c_str(), true, plugin.Receive()));
  plugin->Enable(true);
  return plugin;
}

TEST(EditorWindow, AnEffectsOwnEditorShowsInTheHostsWindow) {
  XServer server;
  TestWindow host(300, 200);
  const auto plugin = LoadEffect(L"editor_effect.so");
  ASSERT_TRUE(plugin->Config(host.handle()));
  const Picture picture = server.Screenshot(host.handle());
  EXPECT_EQ(picture.At(kEditorWidth - 1, kEditorHeight - 1), kEditorColour);
  EXPECT_EQ(picture.At(kEditorWidth, kEditorHeight), 0u);
}

TEST(EditorWindow, AnEditorMayOutliveItsWindow) {
  XServer server;
  const struct {
    const char* what;
    std::function<void(scoped_refptr<DSPPlugin>&)> close;
  } cases[] = {{"closed", [](auto& plugin) { plugin->DestroyConfigWindow(); }},
               {"unloaded", [](auto& plugin) { plugin->UnLoad(); }},
               {"released", [](auto& plugin) { plugin = nullptr; }}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    auto plugin = LoadEffect(L"editor_effect.so");
    {
      TestWindow host;
      ASSERT_TRUE(plugin->Config(host.handle()));
    }
    c.close(plugin);
  }
}

TEST(EditorWindow, ThePanelShowsAndTakesAClick) {
  XServer server;
  TestWindow host(500, 200);
  const auto plugin = LoadEffect(L"gain_effect.so");
  ASSERT_TRUE(plugin->Config(host.handle()));
  SIZE size{};
  EXPECT_TRUE(plugin->GetSize(&size));
  EXPECT_EQ(std::pair(size.cx, size.cy), std::pair(416, 102));
  const auto is_on_screen = [&] {
    DispatchWaitingMessages();
    return server.Screenshot(host.handle()) == ReadPicture(host.handle());
  };
  EXPECT_TRUE(ServeMessagesUntil(is_on_screen));
  const Picture before = ReadPicture(host.handle());
  EXPECT_NE(before.At(415, 101), 0u);
  EXPECT_EQ(before.At(416, 101) | before.At(415, 102), 0u);

  ASSERT_TRUE(server.Do("mousemove --window %w 208 52 click 1", host.handle()));
  float parameters[2] = {};
  EXPECT_TRUE(ServeMessagesUntil(
      [&] { return plugin->GetPersistenceData(parameters, nullptr) && parameters[0] != 1; }));
  EXPECT_NEAR(parameters[0], 0.5, 0.01);
  EXPECT_TRUE(ServeMessagesUntil(is_on_screen));
  EXPECT_NE(ReadPicture(host.handle()), before);
}

TEST(EditorWindow, NoEditorOpensWhereItWouldEndTheProcess) {
  const auto editor = LoadEffect(L"editor_effect.so");
  const auto module = LoadEffect(L"doubling_effect.so");
  DSPManager manager;
  manager.AddPlugin(editor.get(), 0);
  manager.AddPlugin(module.get(), 0);
  const auto expect_refused = [&](const char* what, HWND parent) {
    SCOPED_TRACE(what);
    EXPECT_FALSE(editor->Config(parent));
    EXPECT_FALSE(module->Config(parent));
    EXPECT_EQ(Play(manager.InitDspManager(), std::vector<int16_t>(512, 1024)),
              std::vector<int16_t>(512, 1024));
  };
  expect_refused("off screen", TestWindow().handle());
  expect_refused("off screen, no parent", nullptr);

  XServer server;
  TestWindow host;
  expect_refused("a pointer", &host);
  const HWND dead = TestWindow().handle();
  expect_refused("a dead window", dead);
  EXPECT_TRUE(module->Config(nullptr));
  server.Kill();
  expect_refused("the server has gone", host.handle());
  EXPECT_TRUE(LoadEffect(L"gain_effect.so")->Config(host.handle()));
  manager.UpdateOrder({}, 0);
}

}  // namespace

// What the player gets from a chain of the host's own plug-ins.
#include <algorithm>
#include <cstring>
#include <thread>

#include "tests/dsp/effect_host.h"

namespace {

using Sizes = std::vector<int>;

class PluginChain : public testing::Test {
 protected:
  scoped_refptr<OwnPlugin> Add(ZDSPType type, OwnPlugin::Work work, int group = 0) {
    scoped_refptr<OwnPlugin> plugin(new OwnPlugin(type, std::move(work)));
    manager_.AddPlugin(plugin.get(), group);
    return plugin;
  }
  // Appends its name to the order in which plug-ins ran.
  scoped_refptr<OwnPlugin> AddNamed(char name, int group) {
    return Add(
        kDspInteger, [=, this](void*, int frames) { return order_ += name, frames; }, group);
  }
  std::string Order() {
    order_.clear();
    Play(chain_, Ramp(2));
    return order_;
  }

  DSPManager manager_;
  IExternalDSPSet* const chain_ = manager_.InitDspManager();
  std::string order_;
};

TEST_F(PluginChain, IntegerPluginsGetPiecesAndLeaveNoGaps) {
  Sizes pieces;
  Add(kDspInteger, [&](void*, int frames) {
    pieces.push_back(frames);
    return pieces.size() == 1 ? 4000 : frames;
  });
  const std::vector<int16_t> output = Play(chain_, Ramp(20000));
  EXPECT_EQ(pieces, (Sizes{4096, 4096, 1808}));
  ASSERT_EQ(output.size(), 2 * 9904u);
  for (int i = 0; i < 2 * 9904; ++i) ASSERT_EQ(output[i], i < 8000 ? i : i + 192);
}

TEST_F(PluginChain, FloatPluginsKeepEveryBit) {
  for (int i = 0; i < 2; ++i) Add(kDspFloat, [](void*, int frames) { return frames; });
  const std::vector<int16_t> every_value = Ramp(65536);
  EXPECT_EQ(Play(chain_, every_value), every_value);

  std::vector<uint8_t> samples(6 * 10000);
  for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<uint8_t>(i * i / 7);
  std::vector<uint8_t> output(samples.size());
  int size = 0;
  chain_->Process(std::vector(samples).data(), 60000, output.data(), &size, 44100, 2, 24, 0);
  EXPECT_EQ(size, 60000);
  EXPECT_EQ(output, samples);
}

TEST_F(PluginChain, AnswersWithFloatsWhenAsked) {
  const auto halve = [](void* data, int frames) {
    for (int i = 0; i < 2 * frames; ++i) static_cast<float*>(data)[i] /= 2;
    return frames;
  };
  const auto negate = [](void* data, int frames) {
    for (int i = 0; i < 2 * frames; ++i) static_cast<int16_t*>(data)[i] *= -1;
    return frames;
  };
  // The working area is the output for 1 and the chain's own for others.
  for (int float_output : {1, 2}) {
    for (bool in_place : {false, true}) {
      for (const char* plugins : {"", "f", "i", "if", "fi", "fif"}) {
        SCOPED_TRACE(testing::Message() << plugins << float_output << in_place);
        DSPManager manager;
        float expected = 8000 / 32768.0f;
        for (const char* plugin = plugins; *plugin; ++plugin) {
          manager.AddPlugin(
              *plugin == 'f' ? new OwnPlugin(kDspFloat, halve) : new OwnPlugin(kDspInteger, negate),
              0);
          expected *= *plugin == 'f' ? 0.5f : -1;
        }
        std::vector<float> buffer(200), other(200);
        std::vector<int16_t> samples(200, 8000);
        std::memcpy(buffer.data(), samples.data(), 400);
        std::vector<float>& output = in_place ? buffer : other;
        int size = 0;
        manager.InitDspManager()->Process(buffer.data(), 400, output.data(), &size, 44100, 2, 16,
                                          float_output);
        EXPECT_EQ(size, 800);
        EXPECT_EQ(output, std::vector<float>(200, expected));
      }
    }
  }
}

TEST_F(PluginChain, RunsGroupAfterGroup) {
  AddNamed('d', 7);
  AddNamed('c', 2);
  const auto a = AddNamed('a', 0);
  const auto b = AddNamed('b', 0);
  manager_.AddPlugin(nullptr, 1);
  EXPECT_EQ(Order(), "abcd");
  EXPECT_TRUE(manager_.UpdateOrder({b, a}, 0));
  EXPECT_EQ(Order(), "bacd");
  EXPECT_TRUE(manager_.UpdateOrder({}, 0));
  EXPECT_EQ(Order(), "cd");
  EXPECT_EQ(a->GetRefCount(), 1);
  EXPECT_TRUE(manager_.UpdateOrder({a}, 2));
  EXPECT_EQ(Order(), "ad");

  a->Enable(false);
  EXPECT_EQ(Order(), "d");
  const int flushes = a->flushes;
  chain_->Flush();
  EXPECT_EQ(a->flushes, flushes + 1);
}

TEST_F(PluginChain, KeepsPlayingWhenAPluginFails) {
  const struct {
    const char* what;
    ZDSPType type;
    OwnPlugin::Work work;
    size_t frames;
    const char* order;
  } cases[] = {
      {"integers end the chain", kDspInteger, [](void*, int) { return -1; }, 100, "a"},
      {"floats are left out", kDspFloat, [](void*, int) { return -1; }, 100, "abc"},
      {"thrown integers", kDspInteger, [](void*, int) -> int { throw 1; }, 100, "abc"},
      {"thrown floats", kDspFloat, [](void*, int) -> int { throw 1; }, 100, "abc"},
      {"integers say too much", kDspInteger, [](void*, int n) { return 2 * n; }, 100, "abc"},
      {"floats say too much", kDspFloat, [](void*, int) { return 1 << 30; }, 100, "abc"},
      {"nothing is ready", kDspFloat, [](void*, int) { return 0; }, 0, "a"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    manager_.UpdateOrder({}, 0);
    order_.clear();
    AddNamed('a', 0);
    Add(c.type, c.work);
    AddNamed('b', 0);
    Add(kDspFloat, [&](void*, int frames) { return order_ += 'c', frames; });
    const std::vector<int16_t> output = Play(chain_, Ramp(200));
    EXPECT_EQ(output, Ramp(static_cast<int>(2 * c.frames)));
    EXPECT_EQ(order_, c.order);
  }
}

TEST_F(PluginChain, SurvivesAPluginThatCannotForget) {
  struct Plugin : OwnPlugin {
    Plugin() : OwnPlugin(kDspInteger, [](void*, int frames) { return frames; }) {}
    void flush() override { throw 1; }
  };
  manager_.AddPlugin(new Plugin, 0);
  EXPECT_EQ(Play(chain_, Ramp(200)), Ramp(200));
  EXPECT_TRUE(chain_->Flush());
}

TEST_F(PluginChain, MayChangeWhileAPluginWorks) {
  bool changes = false;
  Add(kDspFloat, [&](void* data, int frames) {
    if (changes) manager_.UpdateOrder({}, 1);
    for (int i = 0; i < 2 * frames; ++i) static_cast<float*>(data)[i] *= 2;
    return frames;
  });
  Add(
      kDspFloat, [&](void*, int frames) { return changes ? frames : 0; }, 1);
  const std::vector<int16_t> block(200, 100);
  EXPECT_TRUE(Play(chain_, block).empty());
  changes = true;
  Play(chain_, block);  // what waited
  EXPECT_EQ(Play(chain_, block), std::vector<int16_t>(200, 200));
}

TEST_F(PluginChain, PlaysWhatWaitedInItsOrder) {
  // Holds 100 frames back.
  const auto hold = [waiting = std::vector<int16_t>()](void* data, int frames) mutable {
    auto* const samples = static_cast<int16_t*>(data);
    waiting.insert(waiting.end(), samples, samples + 2 * frames);
    if (waiting.size() < 2u * frames + 200) return 0;
    std::copy_n(waiting.begin(), 2 * frames, samples);
    waiting.erase(waiting.begin(), waiting.begin() + 2 * frames);
    return frames;
  };
  Add(kDspInteger, hold, 0);
  const auto last = Add(kDspInteger, hold, 1);
  std::vector<int16_t> heard;
  for (int16_t block = 1; block <= 6; ++block) {
    if (block == 4) {  // a host changes to other effects
      last->Enable(false);
      manager_.UpdateOrder({}, 0);
    }
    const std::vector<int16_t> output = Play(chain_, std::vector<int16_t>(200, block));
    if (!output.empty()) heard.push_back(output.front());
  }
  EXPECT_EQ(heard, (std::vector<int16_t>{1, 2, 3, 4}));
}

TEST_F(PluginChain, PassesStreamsThatNoPluginTakes) {
  Add(kDspInteger, [](void*, int) -> int { return ADD_FAILURE(), 0; });
  const struct { int channels, bits; } cases[] = {{2, 4}, {0, 16}, {2, 0}, {2, 64}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.channels << " channels, " << c.bits << " bits");
    std::vector<int16_t> samples = Ramp(50), output(50);
    int size = 0;
    EXPECT_TRUE(
        chain_->Process(samples.data(), 100, output.data(), &size, 44100, c.channels, c.bits, 0));
    EXPECT_EQ(size, 100);
    EXPECT_EQ(output, Ramp(50));
  }
}

TEST_F(PluginChain, OutlivesItsManagers) {
  scoped_refptr<IExternalDSPSet> held;
  void* face = nullptr;
  {
    DSPManager manager;
    EXPECT_FALSE(manager.UpdateOrder({}, 0));
    held = manager.InitDspManager();
    DSPManager copy(manager), assigned;
    assigned.InitDspManager();
    assigned = copy;
    EXPECT_EQ(held, assigned.InitDspManager());
    assigned.AddPlugin(new OwnPlugin(kDspInteger, [](void*, int) { return 1; }), 0);
    EXPECT_EQ(held->QueryInterface(IExternalDSPSet::kIid, nullptr), E_POINTER);
    EXPECT_EQ(held->QueryInterface(IExternalDSPSet::kIid, &face), S_OK);
  }
  EXPECT_EQ(held, scoped_refptr<IExternalDSPSet>::Adopt(static_cast<IExternalDSPSet*>(face)));
  EXPECT_EQ(Play(held.get(), Ramp(100)), Ramp(2));
}

TEST_F(PluginChain, ChangesWhileSoundPlays) {
  const auto a = AddNamed('a', 0), b = AddNamed('b', 0);
  std::thread player([&] {
    for (int i = 0; i < 2000; ++i) {
      const std::string order = Order();
      ASSERT_TRUE(order == "ab" || order == "ba" || order == "b") << order;
      if (i % 100 == 0) chain_->Flush();
    }
  });
  for (int i = 0; i < 2000; ++i) {
    manager_.UpdateOrder({b, a}, 0);
    manager_.UpdateOrder({b}, 0);
    manager_.UpdateOrder({a, b}, 0);
  }
  player.join();
}

TEST(OwnPlugins, CopiesCountTheirOwnReferences) {
  scoped_refptr<OwnPlugin> plugin(new OwnPlugin(kDspInteger, nullptr));
  OwnPlugin copy(*plugin);
  EXPECT_EQ(copy.GetRefCount(), 0);
  EXPECT_TRUE(copy.IsActive());
  copy.Enable(false);
  static_cast<DSPPlugin&>(*plugin) = copy;
  EXPECT_EQ(plugin->GetRefCount(), 1);
  EXPECT_FALSE(plugin->IsActive());
}

}  // namespace

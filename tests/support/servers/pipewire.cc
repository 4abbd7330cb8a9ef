/*
 * Runs a PipeWire server with two null sinks and records what each plays into a WAVE file, from
 * which Heard takes the samples. Start writes the recordings' empty files and the configuration
 * into the server's folder, and the server then launches the session manager and the recorders
 * itself. The environment points all of them at that folder, which keeps them apart from a desktop
 * session. Start returns only when both recordings hold samples.
 */
#include "tests/support/servers/pipewire.h"

#include <cstring>
#include <filesystem>

namespace test {
namespace {

// The server starts the session manager, which links streams to sinks, and a recorder for
// each sink. They end with it.
constexpr char kServer[] = R"(
context.properties = {
  core.daemon = true
  core.name = pipewire-0
  support.dbus = false
  default.clock.rate = 48000
}
context.spa-libs = {
  audio.convert.* = audioconvert/libspa-audioconvert
  support.* = support/libspa-support
}
context.modules = [
  { name = libpipewire-module-protocol-native }
  { name = libpipewire-module-client-node }
  { name = libpipewire-module-metadata }
  { name = libpipewire-module-adapter }
  { name = libpipewire-module-link-factory }
  { name = libpipewire-module-session-manager }
  { name = libpipewire-module-access }
]
context.objects = [
  { factory = adapter
    args = {
      factory.name = support.null-audio-sink
      node.name = stereo
      media.class = Audio/Sink
      audio.position = [ FL FR ]
    } }
  { factory = adapter
    args = {
      factory.name = support.null-audio-sink
      node.name = surround
      media.class = Audio/Sink
      audio.position = [ FL FR FC LFE RL RR ]
    } }
]
context.exec = [
  { path = wireplumber args = "" }
  { path = pw-cat
    args = "-r -P {stream.capture.sink=true} --rate 48000 --format s16 --channels 2 --target stereo stereo.wav" }
  { path = pw-cat
    args = "-r -P {stream.capture.sink=true} --rate 48000 --format s16 --channels 6 --target surround surround.wav" }
]
)";

// WirePlumber finds this through WIREPLUMBER_CONFIG_DIR. Its last component loads policy.lua, so
// that name must match the one under which Start writes kPolicy.
constexpr char kSessionManager[] = R"(
context.properties = {
  wireplumber.script-engine = lua-scripting
  support.dbus = false
}
context.spa-libs = {
  audio.convert.* = audioconvert/libspa-audioconvert
  support.* = support/libspa-support
}
context.modules = [
  { name = libpipewire-module-protocol-native }
  { name = libpipewire-module-client-node }
  { name = libpipewire-module-adapter }
  { name = libpipewire-module-metadata }
  { name = libpipewire-module-session-manager }
]
wireplumber.components = [
  { name = libwireplumber-module-lua-scripting, type = module }
  { name = policy.lua, type = config/lua }
]
)";

constexpr char kPolicy[] = R"(
components = {
  { "libwireplumber-module-metadata", type = "module" },
  { "libwireplumber-module-si-node", type = "module" },
  { "libwireplumber-module-si-audio-adapter", type = "module" },
  { "libwireplumber-module-si-audio-endpoint", type = "module" },
  { "libwireplumber-module-si-standard-link", type = "module" },
  { "libwireplumber-module-default-nodes-api", type = "module" },
  { "create-item.lua", type = "script/lua", args = {} },
  { "policy-node.lua", type = "script/lua", args = {} },
}
)";

}  // namespace

// Looks for the configuration of ALSA's PipeWire plugin, because the names that Device gives mean
// something only to that plugin.
bool PipeWire::IsInstalled() {
  return std::filesystem::exists("/usr/share/alsa/alsa.conf.d/50-pipewire.conf");
}

void PipeWire::Start() {
  // After a Stop the files still hold the last run's samples. Unless they are emptied here, the
  // check at the end of Start could pass before the new recorders run.
  for (const char* name : {"stereo.wav", "surround.wav"}) process_.Write(name, "");
  process_.Write("wireplumber.conf", kSessionManager);
  process_.Write("policy.lua", kPolicy);
  const std::string folder = process_.PathOf("");
  // env replaces itself with pipewire, so the process that Stop kills is the server itself.
  process_.Start(
      {"env", "-u", "DBUS_SESSION_BUS_ADDRESS", "HOME=" + folder, "PIPEWIRE_RUNTIME_DIR=" + folder,
       "XDG_RUNTIME_DIR=" + folder, "XDG_STATE_HOME=" + folder, "WIREPLUMBER_CONFIG_DIR=" + folder,
       "pipewire", "-c", process_.Write("pipewire.conf", kServer)},
      [&] { return !Heard(kStereo).empty() && !Heard(kSurround).empty(); });
}

std::string PipeWire::Device(Sink sink) const {
  return "pipewire:SERVER=" + process_.PathOf("pipewire-0") +
         ",NODE=" + (sink == kStereo ? "stereo" : "surround");
}

std::vector<int16_t> PipeWire::Heard(Sink sink) const {
  const std::string file = process_.Read(sink == kStereo ? "stereo.wav" : "surround.wav");
  const size_t header = file.find("data");
  // Samples begin 8 bytes after the start of "data": four for the chunk's name and four for its
  // length. Until the recorder has written that much there is nothing to give.
  if (header == file.npos || file.size() < header + 8) return {};
  // The file may be read while it grows, so a partial frame at its end is dropped. A sample has 2
  // bytes and the Sink's value is its channel count: for kSurround a frame has 12 bytes, and 100
  // bytes of sound give 8 frames, or 48 samples, with 4 bytes left out.
  const size_t frames = (file.size() - header - 8) / (2 * sink);
  std::vector<int16_t> samples(frames * sink);
  if (frames > 0) std::memcpy(samples.data(), file.data() + header + 8, 2 * samples.size());
  return samples;
}

}  // namespace test

/*
 * Runs whole_host as a process of its own and judges it by its exit code, its printed lines, the
 * recorded sound and the files it leaves. A scripted server in the test answers its requests for
 * lyrics and a page. The recording holds the tone with effects and then the unchanged noise, so
 * the noise is compared from the end and cut off before the effects are measured.
 */
#include "tests/whole_system/whole_run.h"

#include <gmock/gmock.h>

#include <cstring>
#include <sstream>

#include "platform/base/numbers.h"
#include "platform/win32/console_capture.h"
#include "tests/deferred/lyric_host.h"
#include "tests/support/media.h"
#include "tests/support/servers/scripted_server.h"

namespace test {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;

constexpr char kLyricLine[] = "[0,1000]<0,500,0>la<500,500,0>la";
constexpr char kPage[] = "A page for the service";
constexpr int kToneLevel = 3000;

// The download is answered only for id 7, which the client can know only from the answer to its
// search. A request that fits nothing leaves the body empty and gets a 404.
ScriptedServer::Then Serve(const HttpRequest& request, TcpConnection& client) {
  std::string body;
  if (request.target.starts_with("/search?") &&
      request.target.find("=Singer%20-%20Title&") != body.npos) {
    body = R"({"status":200,"info":"OK","keyword":"k","proposal":"0","candidates":[{"id":"7",)"
           R"("uid":"1","accesskey":"key","singer":"Singer","song":"Title","duration":2000,)"
           R"("score":60,"adjust":0}]})";
  } else if (request.target.starts_with("/download?") &&
             request.target.find("&id=7&") != body.npos) {
    body = R"({"status":200,"info":"","fmt":"krc","charset":"utf8","content":")" +
           base::Base64Encode(PackKrc(kLyricLine)) + "\"}";
  } else if (request.target == "/page") {
    body = kPage;
  }
  client.Send(HttpAnswer(body.empty() ? 404 : 200, body));
  return ScriptedServer::kKeepOpen;
}

struct Frame {
  int16_t left, right;
  bool operator==(const Frame&) const = default;
};

// Of a WAVE file, without silence: on a busy machine the device may run dry.
std::vector<Frame> SoundOf(const fs::path& path) {
  // The header has to be exactly 44 bytes long, with no further chunks before the samples.
  const std::string samples = ReadFile(path).substr(44);
  std::vector<Frame> frames(samples.size() / sizeof(Frame));
  memcpy(frames.data(), samples.data(), frames.size() * sizeof(Frame));
  // Silent frames go from the noise file as well as from the recording, so the two can still be
  // compared frame by frame.
  std::erase(frames, Frame{});
  return frames;
}

// The tone is the same in both channels, until the effects come.
void ExpectEffects(const std::vector<Frame>& heard) {
  // The tone peaks at 3000, and the 12 dB of the equaliser make that about four times as much, so
  // 6000 is passed clearly. Left minus right is 0 as long as the channels are equal; a delay of
  // one of them makes it grow.
  int peak = 0, widest = 0;
  for (const Frame& frame : heard) {
    peak = std::max<int>(peak, frame.left);
    widest = std::max(widest, frame.left - frame.right);
  }
  EXPECT_GT(peak, 2 * kToneLevel) << "the equaliser";
  EXPECT_GT(widest, kToneLevel / 2) << "the surround effect";
}

std::vector<std::string> FilesBelow(const fs::path& folder) {
  std::vector<std::string> names;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    if (!entry.is_directory()) names.push_back(entry.path().lexically_relative(folder));
  }
  return names;
}

std::string LyricsIn(const fs::path& folder) {
  for (const std::string& name : FilesBelow(folder)) {
    if (name.ends_with(".krc")) return UnpackKrc(ReadFile(folder / name));
  }
  // An empty text fails the caller's check, so a missing file needs no error of its own.
  return "";
}

std::vector<std::string> Leftovers(const std::string& output) {
  std::vector<std::string> things;
  std::istringstream lines(output);
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with("left: ")) things.push_back(line.substr(6));
  }
  return things;
}

}  // namespace

Outcome RunCommand(const std::string& command) {
  // A command that hangs is ended after 300 seconds, and `timeout` then gives the exit code 124.
  auto shell = ConsoleCapture::Launch({"timeout", "300", "sh", "-c", command}).value();
  // The output is read to its end before the exit code is asked for, since a process can block
  // while nobody empties its full pipe.
  std::string output = shell.ReadToEnd();
  return {shell.process->exit_code().value(), std::move(output)};
}

void ExpectThatAllWorkTogether(const fs::path& folder) {
  const std::string song =
      MakeMedia("song.flac", "-f lavfi -i 'aevalsrc=" + std::to_string(kToneLevel) +
                                 "/32768*sin(2*PI*1000*t):c=stereo:s=44100:d=2' -sample_fmt s16");
  // The last options keep ffmpeg from writing a chunk of metadata, which would move the samples
  // away from byte 44.
  const std::string file = MakeMedia(
      "file.wav", "-f lavfi -i anoisesrc=r=44100:d=0.5 -ac 2 -map_metadata -1 -fflags +bitexact");
  const fs::path results = PathForMedia("results"), temporary = PathForMedia("tmp");
  fs::create_directory(results);
  fs::create_directory(temporary);
  ScriptedServer server(&Serve);

  // Only the program's path is quoted, as its folder may have a space in its name. The other paths
  // must not have one.
  const Outcome run =
      RunCommand("export TMPDIR=" + temporary.string() + " XDG_RUNTIME_DIR=" + temporary.string() +
                 " ZENMO_SOUND=file:" + (results / "heard.wav").string() + "; exec '" +
                 (folder / "whole_host").string() + "' " + song + " " + file + " " + server.Url() +
                 " " + results.string());
  SCOPED_TRACE(run.output);
  ASSERT_EQ(run.exit_code, 0);
  EXPECT_THAT(run.output, Not(HasSubstr("Sanitizer")));

  std::vector<Frame> heard = SoundOf(results / "heard.wav");
  const std::vector<Frame> noise = SoundOf(file);
  // The comparison below reads as many frames of the recording as the noise has, so there must be
  // at least that many; one more shows that something was played before it.
  ASSERT_GT(heard.size(), noise.size());
  EXPECT_TRUE(std::equal(noise.rbegin(), noise.rend(), heard.rbegin())) << "the core's stream";
  // What remains is the tone: about 88200 frames for its 2 s, after the 22050 of the noise are
  // gone.
  heard.resize(heard.size() - noise.size());
  ExpectEffects(heard);
  EXPECT_THAT(LyricsIn(results), HasSubstr(kLyricLine));
  EXPECT_EQ(ReadFile(results / "page"), kPage);

  // These two are made to stay; see their CMakeLists.txt.
  EXPECT_THAT(Leftovers(run.output),
              testing::ElementsAre("library codecs.so", "library platform.so"));
  // A lock's file stays, empty: deleting it would let two processes hold two files of one name.
  EXPECT_THAT(FilesBelow(temporary), testing::Each(testing::StartsWith("zenmo_kelo/MUTEX_")));
}

}  // namespace test

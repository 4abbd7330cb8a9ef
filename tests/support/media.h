// Media files for tests, made when a test runs.
#pragma once

#include <string>

namespace test {

// The path of a file in the test program's own folder:
//   MakeMedia("tone.mp3", "-f lavfi -i sine=440:r=44100 -t 3 -b:a 128k")
// Throws when ffmpeg fails. A clip that is made of nothing but its arguments is taken from the
// folder ZENMO_TEST_CLIPS, if that is set and an earlier test has made it.
std::string MakeMedia(const std::string& name, const std::string& ffmpeg_arguments);

// The same folder, for what a test writes itself.
std::string PathForMedia(const std::string& name);

std::string ReadFile(const std::string& path);
std::string WriteFile(const std::string& name, const std::string& bytes);

}  // namespace test

// The player on the streams of the built network core.
#include <gmock/gmock.h>

#include "nettrans/include/nettrans.h"
#include "platform/base/encodings.h"
#include "platform/base/path_service.h"
#include "tests/playcore/player_host.h"
#include "tests/support/media.h"

namespace {

using namespace test;

class NetworkStreams : public testing::Test {
 protected:
  const base::ScopedNativeLibrary core_{base::OwnModuleFolder().Append(L"nettrans.dll")};
  Sink sink_;
  const scoped_refptr<ICorePlayer2> player_ = CreatePlayer(&sink_);
  void* const cookie_ = reinterpret_cast<void*>(1);
};

TEST_F(NetworkStreams, AFileIsHeardSampleForSample) {
  // The player fades in during the silence before the noise.
  const std::string path =
      MakeMedia("late_noise.wav",
                "-f lavfi -i anoisesrc=r=44100:a=0.3:seed=7:d=1 -af adelay=2000 -ac 2 "
                "-c:a pcm_s16le -map_metadata -1 -fflags +bitexact");
  scoped_refptr<ISourceStream> stream;
  auto* create = core_.Get<decltype(CreateISourceStream)>("CreateISourceStream");
  ASSERT_EQ(create(base::UTF8ToWide(path).c_str(), nullptr, stream.Receive()), S_OK);

  Ear ear;
  player_->OpenStream(stream.get(), cookie_, nullptr);
  player_->Play();
  ASSERT_TRUE(sink_.WaitFor("ended 1", 30));
  const std::vector<uint32_t> song = ReadFrames(path), heard = ear.Heard();
  ASSERT_EQ(song.size(), 3 * 44100u);
  ASSERT_EQ(heard.size(), song.size());
  EXPECT_TRUE(heard == song);
}

TEST_F(NetworkStreams, APeerStreamIsNoMedium) {
  scoped_refptr<IP2PDataStream> stream;
  const P2POpenRequest request{{1, 2, 3, 4}};
  auto* create = core_.Get<decltype(CreateP2PDataStream)>("CreateP2PDataStream");
  ASSERT_EQ(create(&request, nullptr, stream.Receive()), S_OK);

  player_->OpenStream(stream.get(), cookie_, nullptr);
  ASSERT_TRUE(sink_.WaitFor("stopped 1"));
  EXPECT_THAT(sink_.EventNames(),
              testing::ElementsAre("stopped 0", "opening 1", "unrecognized 1", "stopped 1"));
}

}  // namespace

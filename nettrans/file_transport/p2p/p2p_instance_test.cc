#include "nettrans/file_transport/p2p/p2p_instance.h"

#include <gtest/gtest.h>

namespace zenmo_p2p {
namespace {

TEST(P2PInstance, MergesAConfigurationButKeepsAddressesThatItLeavesEmpty) {
  const auto p2p = zenmo::Make<P2PInstance>(nullptr, nullptr, "");
  const TransferConfig first{.maxSource = 5,
                             .cloudBufferAddress = "buffer",
                             .queryMP3DownloadUrl = "songs",
                             .queryMVDownloadUrl = "videos"};
  const TransferConfig second{.maxSeaFile = 2, .queryMP3DownloadUrl = "other songs"};
  EXPECT_TRUE(p2p->SetConfig(&first));
  EXPECT_TRUE(p2p->SetConfig(&second));
  EXPECT_FALSE(p2p->SetConfig(nullptr));

  const TransferConfig config = p2p->settings().config;
  EXPECT_EQ(config.maxSource, 0);
  EXPECT_EQ(config.maxSeaFile, 2);
  EXPECT_EQ(config.cloudBufferAddress, "buffer");
  EXPECT_EQ(config.queryMP3DownloadUrl, "other songs");
  EXPECT_EQ(config.queryMVDownloadUrl, "videos");
}

TEST(P2PInstance, KeepsOnlyNumbersThatMakeSense) {
  const struct {
    int32_t given, upload_limit, count, mode;
  } steps[] = {{2, 2, 2, 2}, {3, 3, 3, 2}, {-5, -5, 3, 2}, {0, -1, 3, 0}, {1, 1, 1, 1}};
  const auto p2p = zenmo::Make<P2PInstance>(nullptr, nullptr, "");
  for (const auto& step : steps) {
    SCOPED_TRACE(step.given);
    p2p->SetUploadLimit(step.given);
    p2p->SetUploadChannel(step.given);
    p2p->SetSourceCountLimit(step.given);
    p2p->SetMode(step.given);
    const P2PSettings settings = p2p->settings();
    EXPECT_EQ(settings.upload_limit, step.upload_limit);
    EXPECT_EQ(settings.upload_channels, step.count);
    EXPECT_EQ(settings.source_count_limit, step.count);
    EXPECT_EQ(settings.mode, step.mode);
  }
}

}  // namespace
}  // namespace zenmo_p2p

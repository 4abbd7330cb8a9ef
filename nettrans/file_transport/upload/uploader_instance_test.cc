#include "nettrans/file_transport/upload/uploader_instance.h"

#include <gmock/gmock.h>

#include <set>

namespace zenmo_p2p {
namespace {

TEST(UploaderInstance, PicksAnyOfItsServersAndNoneOfAnEmptyList) {
  const auto uploader = zenmo::Make<UploaderInstance>(nullptr, "");
  std::set<std::string> picked;
  for (int i = 0; i < 200; ++i) {
    uploader->SetUploadUrls({"a", "b", "c"});
    picked.insert(uploader->upload_url());
  }
  EXPECT_THAT(picked, testing::ElementsAre("a", "b", "c"));
  uploader->SetUploadUrls({});
  EXPECT_EQ(uploader->upload_url(), "");
}

}  // namespace
}  // namespace zenmo_p2p

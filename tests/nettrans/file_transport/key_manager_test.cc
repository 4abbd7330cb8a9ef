// The key manager, as a host meets it.
#include <thread>

#include "common/unknown.h"
#include "tests/nettrans/file_transport/transfer_objects.h"

namespace nettrans_testing {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Records the id of each failed request in order, so tests can read from failures_ what was asked
// for and when. No key arrives in these tests, so success is an error, and -1 is the id of a
// prefetch of all keys.
class KeyManager : public TransferObjects {
 protected:
  void SetUp() override {
    TransferObjects::SetUp();
    keys_->SetKeyReceivedCallback([this](int32_t id, bool succeeded, const Bytes& key, bool all) {
      EXPECT_FALSE(succeeded);
      EXPECT_THAT(key, IsEmpty());
      EXPECT_EQ(all, id == -1);
      failures_.push_back(id);
    });
  }

  std::vector<int32_t> failures_;
};

TEST_F(KeyManager, PrefetchesOnceItIsNoLongerSuspended) {
  keys_->SetSuspended(1);
  keys_->SetUserId(1001);
  keys_->SetClientVersion(1010);
  // Going from 1 to 2 is still suspended; just 0 lifts it, and the prefetch then fails before the
  // call returns.
  keys_->SetSuspended(2);
  EXPECT_THAT(failures_, IsEmpty());
  keys_->SetSuspended(0);
  EXPECT_THAT(failures_, ElementsAre(-1));
}

TEST_F(KeyManager, PrefetchesOnlyWithUserAndVersion) {
  keys_->SetUserId(1001);
  // User 0 counts as no user, so the version that follows finds nothing to go with. It is
  // remembered, though, and the next real user sets off the prefetch.
  keys_->SetUserId(0);
  keys_->SetClientVersion(1010);
  EXPECT_THAT(failures_, IsEmpty());
  keys_->SetUserId(1001);
  EXPECT_THAT(failures_, ElementsAre(-1));
}

TEST_F(KeyManager, AsksAgainAfterThreeSecondsButPrefetchesOnlyOnce) {
  keys_->SetUserId(1001);
  keys_->SetClientVersion(1010);
  const base::TimeTicks start = base::TimeTicks::Now();
  // Three calls give one failure, as the repeats fall within three seconds of the first. GetKeys()
  // likewise adds no second -1.
  for (int i = 0; i < 3; ++i) EXPECT_THAT(keys_->GetKey(7), IsEmpty());
  EXPECT_EQ(keys_->GetKeys().id, -1);
  ASSERT_THAT(failures_, ElementsAre(-1, 7));

  // Keeps asking until a third failure turns up, or gives up after 30 seconds. The changed user id
  // must not start another prefetch on the way.
  while (failures_.size() == 2 && (base::TimeTicks::Now() - start).InSeconds() < 30) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    keys_->SetUserId(1002);
    keys_->GetKey(7);
  }
  EXPECT_GE((base::TimeTicks::Now() - start).InSeconds(), 3);
  keys_->SetSuspended(0);
  EXPECT_THAT(failures_, ElementsAre(-1, 7, 7));
}

TEST_F(KeyManager, LetsItsCallbackCallBack) {
  // GetKeys() fails with -1 and enters here; GetKey(7) enters again with 7, and that inner call
  // records its id first, hence 7 before -1. The inner GetKey(7) is too soon to fail again. The
  // callback also removes itself while it runs, so the manager has to keep it alive until it
  // returns.
  keys_->SetKeyReceivedCallback([this](int32_t id, auto...) {
    keys_->GetKey(7);
    keys_->SetKeyReceivedCallback(nullptr);
    failures_.push_back(id);
  });
  EXPECT_THAT(keys_->GetKeys().key, IsEmpty());
  keys_->GetKey(8);
  EXPECT_THAT(failures_, ElementsAre(7, -1));
}

TEST_F(KeyManager, IgnoresRepliesAlsoAfterItsEnd) {
  std::function<void()> reply;
  keys_->RegisterReplyReceiver(nullptr);
  keys_->RegisterReplyReceiver([&](int32_t command, auto parser, void* context) {
    EXPECT_EQ(command, 162);
    // Keeps the raw context pointer by copy, so the same reply can be played again once the key
    // manager has gone.
    reply = [=] { parser(context, command, 1, {}, kHash.a, sizeof(kHash.a)); };
  });
  ASSERT_TRUE(reply);
  reply();
  // The P2P object is let go as well, so that it can't be what keeps the key manager alive.
  p2p_ = nullptr;
  keys_ = nullptr;
  reply();
  EXPECT_THAT(failures_, IsEmpty());
}

struct KeyObserver : zenmo::Implements<IKeyObserver> {
  MOCK_METHOD(void, OnKeyData, (int32_t, int32_t, const uint8_t*, int32_t, int32_t), (override));
};

TEST_F(KeyManager, DeliversThroughAnApplicantThatOutlivesIt) {
  EXPECT_FALSE(keys_->GetKeyApplicant(nullptr));
  scoped_refptr<IKeyApplicant> applicant;
  ASSERT_TRUE(keys_->GetKeyApplicant(applicant.Receive()));
  const Bytes key = {1, 2, 3};
  keys_->DeliverKeyData(6, 1, key, 0);  // to nobody

  auto observer = zenmo::Make<KeyObserver>();
  // The pointer itself is compared, so the observer must be given the caller's bytes and not a
  // copy.
  EXPECT_CALL(*observer, OnKeyData(7, 1, key.data(), 3, 5));
  EXPECT_CALL(*observer, OnKeyData(8, 0, key.data(), 3, 1)).WillOnce([&] {
    // The applicant holds the last reference to the observer by then, so it must not let the
    // observer be destroyed until this call has returned. Key 9 afterwards reaches nobody.
    applicant->SetObserver(nullptr);
  });
  applicant->SetObserver(observer.get());
  observer = nullptr;
  keys_->DeliverKeyData(7, 1, key, 5);
  p2p_ = nullptr;
  keys_ = nullptr;
  applicant->DeliverKeyData(8, 0, key, 1);
  applicant->DeliverKeyData(9, 0, key, 1);
}

}  // namespace
}  // namespace nettrans_testing

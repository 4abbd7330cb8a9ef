/*
 * Drives the requester of server lists through whole cycles without a network. The fixture's post
 * callback queues each request in posts_; the test takes it and completes it by hand, with a
 * failure or a made-up reply. What the requester reports comes back through told_: the URL that
 * answered, or an empty string when only cached lists are left. Taking from a channel is also how
 * a test waits for the other thread. Two tests use ServersCache directly instead.
 */
#include "nettrans/ack/servers_requester.h"

#include <gmock/gmock.h>

#include <condition_variable>
#include <set>

#include "nettrans/ack/servers.h"
#include "nettrans/testing/configuration_server.h"
#include "platform/base/files.h"
#include "platform/base/path_service.h"
#include "tests/support/stay_off_the_network.h"

namespace zenmo_network::detail {
namespace {

using base::TimeDelta;
using base::TimeTicks;
using nettrans_testing::ListsReply;
using nettrans_testing::OneService;
using nettrans_testing::ParameterOf;
using nettrans_testing::WithInterval;
using testing::ElementsAre;
using zenmo::NetworkError;

// What the requester's thread tells the test, in order.
template <class T>
class Channel {
 public:
  void Put(T value) {
    std::lock_guard hold(mutex_);
    values_.push_back(std::move(value));
    changed_.notify_all();
  }
  T Take() {
    std::unique_lock hold(mutex_);
    // The time limit turns a request that never comes into a failed test instead of a hang.
    if (!changed_.wait_for(hold, std::chrono::seconds(30), [&] { return !values_.empty(); })) {
      throw std::runtime_error("nothing came");
    }
    T value = std::move(values_.front());
    values_.pop_front();
    return value;
  }
  bool empty() {
    std::lock_guard hold(mutex_);
    return values_.empty();
  }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<T> values_;
};

struct Post {
  std::string url;
  std::string body;
  HttpCompletion completion;
  // Taken when the post callback builds the Post, so intervals count from the sending and not from
  // when the test gets round to Take.
  TimeTicks time = TimeTicks::Now();

  void Fail() const { completion(NetworkError::kOk, 500, nullptr, 0); }
  void Answer(const ListsReply& reply) const {
    const std::string text = reply.For(body);
    completion(NetworkError::kOk, 200, reinterpret_cast<const uint8_t*>(text.data()), text.size());
  }
};

// Nothing is sent: the test answers each post by hand.
class ServersRequesterTest : public testing::Test {
 protected:
  ServersRequesterTest() {
    base::PathService::Get(base::DIR_APP_DATA, &folder_);
    folder_ = folder_.Append(L"requester");
    base::DeleteFile(folder_, true);
    base::CreateDirectory(folder_);
  }

  void Create(const char* host, const char* fallbacks = "") {
    setenv("ZENMO_CONFIGURATION_HOST", host, 1);
    setenv("ZENMO_FALLBACK_SERVERS", fallbacks, 1);
    // A second Create destroys the old Servers before it makes the new one, which then reads what
    // the old one saved in the same folder.
    servers_.emplace();
    test::StayOffTheNetwork();
    servers_->Init(folder_);
  }
  void Start() {
    servers_->Start(
        [this](const std::string& url, const HttpPairs&, const std::string& body,
               HttpCompletion completion) {
          // Refused at once and not queued, so a test sees no post for this host.
          if (url == "http://refused") return NetworkError::kBadUrl;
          posts_.Put({url, body, std::move(completion)});
          return NetworkError::kOk;
        },
        [this](const std::string& url) {
          servers_->Init(folder_);  // a host may configure from its callback
          // Comes last, so that a test woken by told_ finds the Init finished.
          told_.Put(url);
        });
  }
  void Restart() {
    servers_->Stop();
    Start();
  }
  std::string FailNext() {
    const Post post = posts_.Take();
    post.Fail();
    return post.url;
  }

  base::FilePath folder_;
  Channel<Post> posts_;
  Channel<std::string> told_;
  // Declared last and so destroyed first, because its callbacks write to the channels above.
  std::optional<Servers> servers_;
};

TEST_F(ServersRequesterTest, AsksOneCandidateAfterTheOther) {
  nettrans_testing::WriteServersFile(folder_,
                                     OneService(10000, {{{"a", "", 0, 81}, {"refused"}}, {{"b"}}}));
  Create("set:82", "127.0.0.2,127.0.0.3");
  std::set<std::string> first_fallbacks;
  for (int cycle = 0; cycle < 40; ++cycle) {
    Restart();
    // A braced list is evaluated from left to right, so the URLs stand in the order of the posts.
    ASSERT_THAT((std::vector{FailNext(), FailNext(), FailNext()}),
                ElementsAre("http://a:81", "http://b", "http://set:82"));
    const std::vector fallbacks{FailNext(), FailNext()};
    ASSERT_THAT(fallbacks,
                testing::UnorderedElementsAre("http://127.0.0.2:80", "http://127.0.0.3:80"));
    first_fallbacks.insert(fallbacks[0]);
    ASSERT_EQ(told_.Take(), "") << "the cached lists are all there is";
  }
  // The order of the fallbacks varies. With even chances, the same one would lead in all 40 cycles
  // only once in 2^39 runs.
  EXPECT_EQ(first_fallbacks.size(), 2u);
}

TEST_F(ServersRequesterTest, EndsACycleAtARejectedReplyAndTakesItsCodes) {
  nettrans_testing::WriteServersFile(folder_, OneService(10000, {{{"a"}, {"b"}, {"c"}}}));
  Create("");
  Start();
  FailNext();
  const Post second = posts_.Take();
  EXPECT_TRUE(told_.empty()) << "cached lists wait for the end of the cycle";
  // Status 0 rejects the request. Its service 8 is not taken, so the count below stays 0, but its
  // time is.
  second.Answer({.services = OneService(8, {{{"x"}}}), .status = 0, .time = 1700000000});
  EXPECT_EQ(told_.Take(), "http://b");
  EXPECT_EQ(servers_->GetServerCount(3), 0);
  EXPECT_NEAR(servers_->GetServerTime(), 1700000030, 30);
  Restart();
  // The next run begins with the server that answered. Had the last cycle gone on to c, that post
  // would be first in the queue here.
  EXPECT_EQ(posts_.Take().url, "http://b");
}

TEST_F(ServersRequesterTest, StaysSilentWithoutListsAndDropsTheReplyOfAnEarlierRun) {
  Create("host");
  servers_->requester().set_retry_delay(TimeDelta::FromMilliseconds(1));
  Start();
  FailNext();
  const Post early = posts_.Take();
  Restart();
  // Belongs to the run that Restart has stopped, so its service 8 must not arrive.
  early.Answer({OneService(8, {{{"x"}}})});
  const Post late = posts_.Take();
  // With no cached lists, a rejected reply tells the host nothing. The loop below therefore polls
  // the server time, which this reply sets.
  late.Answer({.status = 0, .isp = 7, .area = 8, .time = 5});
  while (servers_->GetServerTime() == 0) std::this_thread::yield();
  Restart();
  EXPECT_THAT(posts_.Take().body, testing::HasSubstr("&isp=7&area=8&"));
  EXPECT_EQ(servers_->GetServerCount(3), 0);
  EXPECT_TRUE(told_.empty());

  servers_.reset();
  // A completion may be called after Servers is gone, and here even for the second time.
  late.Answer({});
}

TEST_F(ServersRequesterTest, KeepsOneRetryPendingHoweverManyCyclesFail) {
  nettrans_testing::WriteServersFile(folder_, WithInterval(1));
  Create("refused");
  servers_->requester().set_retry_delay(TimeDelta::FromMilliseconds(100));
  const TimeTicks begun = TimeTicks::Now();
  Start();
  // The first cycle, then one a second by the timer and ten by retries.
  for (int cycle = 0; cycle < 34; ++cycle) told_.Take();
  // 1 + 3 * 11 = 34 cycles take three seconds. If every failed cycle added a retry of its own, the
  // retries would pile up and the 34 would come sooner. A slow machine only lengthens the time.
  EXPECT_GE((TimeTicks::Now() - begun).InSecondsF(), 3);
}

TEST_F(ServersRequesterTest, SoonTriesAgainInANewNetwork) {
  Create("host");
  Start();
  // The retry delay keeps its default, so each post below need only come within the 30 seconds
  // that Take waits.
  FailNext();
  servers_->requester().UpdateSoon();
  FailNext();
  FailNext();
  const Post late = posts_.Take();
  late.Answer({OneService(8, {{{"x"}}})});
  EXPECT_EQ(told_.Take(), "http://host");
}

TEST_F(ServersRequesterTest, DropsTheRetryAndTakesTheIntervalOfAnAcceptedReply) {
  nettrans_testing::WriteServersFile(folder_, WithInterval(1));
  Create("host");
  servers_->requester().set_retry_delay(TimeDelta::FromMilliseconds(1500));
  Start();
  FailNext();
  EXPECT_EQ(told_.Take(), "");
  // Due after 1 second, while the retry at 1.5 seconds is still pending.
  const Post by_timer = posts_.Take();
  by_timer.Answer({WithInterval(2)});
  EXPECT_EQ(told_.Take(), "http://host");
  while (!posts_.empty()) posts_.Take();  // on a machine so slow that the reply came late
  // A surviving retry would come after about 0.5 seconds and the old interval after 1, so 2 proves
  // both points.
  EXPECT_GE((posts_.Take().time - by_timer.time).InSecondsF(), 2);
}

TEST_F(ServersRequesterTest, TakesOnlyAnIntervalThatATimerCanHave) {
  // 2147483647 is the largest int32_t. One more, or 0, falls back to 600 seconds.
  const struct {
    uint32_t duration;
    int32_t interval;
  } cases[] = {{0, 600}, {1, 1}, {2147483647, 2147483647}, {2147483648, 600}, {4294967295, 600}};
  Servers servers;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.duration);
    ServersCache replied(&servers);
    EXPECT_TRUE(replied.Apply(
        {.status = 1,
         .data = R"([{"serverid":10000,"duration":)" + std::to_string(c.duration) + "}]"}));
    // Only service 10000 sets the interval, so the 5 of service 8 changes nothing.
    EXPECT_TRUE(replied.Apply({.status = 1, .data = R"([{"serverid":8,"duration":5}])"}));
    EXPECT_EQ(replied.interval(), c.interval);

    nettrans_testing::WriteServersFile(folder_, WithInterval(c.duration));
    ServersCache loaded(&servers);
    loaded.Init(folder_);
    EXPECT_EQ(loaded.interval(), c.interval);
  }
}

TEST_F(ServersRequesterTest, MergesRepliesButLeavesADevelopersListsAlone) {
  const std::string hosts = R"([{"host_key":"A","version":3,"url_hosts":[{"url_host":"B"}]}])";
  // The plain round comes first, since the override file stays in the folder once written.
  for (const bool overridden : {false, true}) {
    SCOPED_TRACE(overridden);
    nettrans_testing::WriteServersFile(folder_, OneService(2, {{{"cached"}}}));
    if (overridden) base::ReplaceFile(folder_.Append(L"servers.ovr.json"), R"({"debug":1})");
    Create("host");
    Start();
    posts_.Take().Answer({OneService(8, {{{"new"}}}), hosts});
    told_.Take();
    EXPECT_EQ(servers_->GetServerCount(1), 1);
    EXPECT_EQ(servers_->GetServerCount(3), overridden ? 0 : 1);

    // A new Servers on the same folder can know the host map only from disk, so the map was saved
    // in both rounds.
    Create("host");
    Start();
    EXPECT_EQ(ParameterOf(posts_.Take().body, "url_host_map"),
              R"([{"host_key":"A","version":"3"}])");
  }
}

TEST_F(ServersRequesterTest, RejectsFieldsThatAreNoLists) {
  Servers servers;
  ServersCache cache(&servers);
  cache.Init(folder_);
  EXPECT_FALSE(cache.Apply({.status = 1, .data = "[{"}));
  EXPECT_FALSE(cache.Apply({.status = 1, .data = "{}"}));
  // One bad field refuses the whole reply, the valid service 8 included.
  EXPECT_FALSE(cache.Apply({.status = 1, .url_host_map = "{}", .data = R"([{"serverid":8}])"}));
  EXPECT_EQ(servers.generation(), 0);
  EXPECT_FALSE(base::PathExists(folder_.Append(L"servers.bin")));
}

}  // namespace
}  // namespace zenmo_network::detail

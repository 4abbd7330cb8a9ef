// What only the URL request stack does: its bare headers, and the try without User-Agent.
#include <map>

#include "tests/nettrans/http_stacks/stack_host.h"

namespace nettrans_testing {
namespace {

using namespace std::string_literals;
using test::HttpAnswer;
using test::Nginx;
using test::ScriptedServer;
using testing::ElementsAre;

const HttpPairs kUserAgent = {{"User-Agent", "player"}};
// nginx takes a header that is present and not empty as true here: 403 with a User-Agent, 200
// without one.
const Nginx::Options kRefusesUserAgents = {
    .directives = "if ($http_user_agent) { return 403; } return 200 ok;"};

// Stands in for the registry and checks that each access uses the one expected key. A name without
// a value gives false and leaves the sink alone.
class Store : public zenmo::Implements<IRegistryStore> {
 public:
  void SetValue(const char* key, const char* name, const char* value) override {
    EXPECT_STREQ(key, "Network\\UserAgent");
    values[name] = value;
  }
  bool GetValue(const char* key, const char* name, IStringSink* sink) override {
    EXPECT_STREQ(key, "Network\\UserAgent");
    if (!values.contains(name)) return false;
    sink->SetString(values[name].c_str());
    return true;
  }

  std::map<std::string, std::string> values;
};

std::string DaysAgo(int days) { return std::to_string(time(nullptr) - days * 86400); }

TEST(UrlRequestStack, LearnsToLeaveTheUserAgentOutForSevenDays) {
  const Nginx nginx(kRefusesUserAgents);
  const auto store = zenmo::Make<Store>();
  // Each call makes a new object, so only the store can carry what an earlier one learned. It
  // returns the attempts of the first request. The second request must add just one, because the
  // object remembers the decision itself.
  const auto tries_of_a_new_object = [&] {
    StackHost host(Stack::kUrlRequests);
    host->SetRegistryStore(store.get());
    EXPECT_EQ(host.Get(nginx.Url(), kUserAgent), (Answer{0, 200, "ok"}));
    const size_t tries = host.Attempts().size();
    host.Get(nginx.Url(), kUserAgent);
    EXPECT_EQ(host.Attempts().size(), tries + 1);
    return tries;
  };
  // Taken before the first run, so the recorded date can't be earlier. Comparing the strings works
  // because both have the same number of digits.
  const std::string today = DaysAgo(0);
  // One attempt with the header gets 403, the next one without it gets 200. The following object
  // reads the decision from the store and needs one.
  EXPECT_EQ(tries_of_a_new_object(), 2u);
  EXPECT_EQ(store->values["should_remove_ua"], "true");
  EXPECT_GE(store->values["record_date"], today);
  EXPECT_EQ(tries_of_a_new_object(), 1u);

  // A date three days old is still good, and one attempt is enough. After eight days, or with a
  // date that is no number or too large a one, the object tries both ways again and writes a new
  // date. With "TRUE" it also tries both ways, since only the exact "true" counts, but the young
  // date stays as it is.
  const struct {
    std::string date;
    std::string decision;
    size_t tries;
    bool written;
  } cases[] = {
      {DaysAgo(3), "true", 1, false},
      {DaysAgo(8), "true", 2, true},
      {DaysAgo(3), "TRUE", 2, false},
      {"soon", "true", 2, true},
      {"-99999999999999999999", "true", 2, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.date + " " + c.decision);
    store->values = {{"record_date", c.date}, {"should_remove_ua", c.decision}};
    EXPECT_EQ(tries_of_a_new_object(), c.tries);
    EXPECT_EQ(store->values["record_date"] != c.date, c.written);
  }
}

TEST(UrlRequestStack, TriesWithoutTheUserAgentOnceInItsLife) {
  const Nginx nginx(
      {.directives = "return 500;", .addresses = {"127.0.0.1", "127.0.0.2", "127.0.0.3"}});
  // With localhost itself at the end, the first request has three servers to try, and all of them
  // answer 500.
  StackHost host(Stack::kUrlRequests, LocalhostAt({"127.0.0.2", "127.0.0.3"}, nginx.port()));
  EXPECT_EQ(host.Get(LocalhostUrl(nginx.port()), kUserAgent).status, 500);
  EXPECT_EQ(host.Get(nginx.Url(), kUserAgent).status, 500);
  // Three attempts for the first request and one for the second. A second try without the header
  // would have made five.
  ASSERT_EQ(host.Attempts().size(), 4u);
  std::vector<std::string> seen;
  for (const Nginx::Request& request : nginx.WaitForRequests(4)) {
    seen.push_back(request.address + " " + request.user_agent);
  }
  // nginx writes "-" for a missing User-Agent. Only the second attempt lacks it; the third has it
  // again, and so does the later request.
  EXPECT_THAT(
      seen, ElementsAre("127.0.0.2 player", "127.0.0.3 -", "127.0.0.1 player", "127.0.0.1 player"));
}

TEST(UrlRequestStack, SendsOnlyTheHeadersOfTheAttempt) {
  // Every answer starts with an interim 100, which must not be taken for the final status.
  ScriptedServer server("HTTP/1.1 100 Continue\r\n\r\n" + HttpAnswer(200, "ok"));
  Download download;
  StackHost host(Stack::kUrlRequests);
  const std::string large = Counted(2'000'000);
  // The later B replaces the earlier one, and is sent although its value is empty.
  EXPECT_EQ(host.Get(server.Url(), {{"B", "old"}, {"Accept", "a/b"}, {"B", ""}}),
            (Answer{0, 200, "ok"}));
  host.Post(server.Url(), large, {}, 2);
  // The stream is asked for as a POST without a body, which still announces a Content-Length of 0.
  host->HttpStreamDownload(server.Url(), 1, 0, {}, download.NewNotify());
  EXPECT_EQ(download.WaitForEnd(), (Answer{0, 200, "ok"}));

  const std::vector<test::HttpRequest> requests = server.WaitForRequests(3);
  // The whole head is compared, so any header that the stack added by itself, such as User-Agent
  // or Accept-Encoding, would fail the test.
  EXPECT_EQ(requests[0].head, "GET / HTTP/1.1\r\nHost: 127.0.0.1\r\nAccept: a/b\r\nB:\r\n\r\n");
  EXPECT_EQ(requests[1].head,
            "POST / HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Length: 2000000\r\n\r\n");
  EXPECT_TRUE(requests[1].body == large);
  EXPECT_EQ(requests[2].head, "POST / HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Length: 0\r\n\r\n");
}

TEST(UrlRequestStack, DecodesDeflate) {
  // The suffix s keeps the zero byte inside the literal; as a plain C string the body would end
  // there.
  ScriptedServer server(HttpAnswer(200, "\x78\x9C\x4B\x4C\x4A\x06\x00\x02\x4D\x01\x27"s,
                                   "Content-Encoding: deflate\r\n"));
  EXPECT_EQ(StackHost(Stack::kUrlRequests).Get(server.Url()), (Answer{0, 200, "abc"}));
}

TEST(UrlRequestStack, EndsAStreamOfAnotherSchemeWithoutAnAttempt) {
  Download download;
  StackHost host(Stack::kUrlRequests);
  host.Stream("file:///etc/passwd", &download);
  // The caller still hears an end, with an error and no status, though no attempt was made.
  EXPECT_EQ(download.WaitForEnd(), (Answer{-9, 0}));
  EXPECT_THAT(host.Attempts(), testing::IsEmpty());
}

TEST(UrlRequestStack, LeavesAChallengeUnansweredUntilTheTimeout) {
  ScriptedServer server(HttpAnswer(401, "who?", "WWW-Authenticate: Basic realm=\"x\"\r\n"));
  const auto store = zenmo::Make<Store>();
  // With this record the User-Agent is left out from the start, so no second attempt follows that
  // would wait for its own timeout.
  store->values = {{"record_date", DaysAgo(0)}, {"should_remove_ua", "true"}};  // one try
  StackHost host(Stack::kUrlRequests);
  host->SetRegistryStore(store.get());
  const base::TimeTicks start = base::TimeTicks::Now();
  // Neither the 401 nor its body reaches the caller; the request ends as a timeout with status 0.
  EXPECT_EQ(host.Get(server.Url()), (Answer{-7, 0}));
  EXPECT_GE(base::TimeTicks::Now() - start, base::TimeDelta::FromSeconds(6));
  EXPECT_THAT(host.Attempts(), ElementsAre("2(-7)(0)"));
}

}  // namespace
}  // namespace nettrans_testing

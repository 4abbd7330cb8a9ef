/*
 * Sends HTTP requests through one of the two stacks on a running network and collects what comes
 * back. Get, Post and PostForm go through Await, which starts a request and waits for one more
 * entry in answers. Stream passes a Notify instead, which writes into a Download. An observer
 * gathers the quality reports, from which Attempts() makes short strings. The completions point to
 * their StackHost and a Notify to its Download without owning them, so both must outlive the
 * requests.
 */
#include "tests/nettrans/http_stacks/stack_host.h"

#include <poll.h>

#include <cstring>

namespace nettrans_testing {
namespace {

class Notify : public zenmo::Implements<zenmo_network::HttpStreamNotify> {
 public:
  explicit Notify(Download* download) : download_(download) {}
  // Tells the test that the last reference to this object is gone.
  ~Notify() override { download_->freed.Add(true); }

  void OnData(int32_t total_length, const uint8_t* data, int32_t size, uint64_t id) override {
    EXPECT_FALSE(finished_) << "data behind the end";
    // An empty buffer marks the first piece, so the pieces behind it don't add the id again.
    if (download_->bytes.empty()) download_->id.Add(id);
    download_->total_length = total_length;
    download_->bytes.append(reinterpret_cast<const char*>(data), size);
    // Runs after the bytes are stored, so the hook sees them in the Download too.
    if (download_->on_data) download_->on_data(id, size);
  }
  void OnFinished(int32_t result, int32_t status) override {
    // Sets the flag and checks its old value in one step, so a second call fails the test.
    EXPECT_FALSE(std::exchange(finished_, true)) << "a second end";
    download_->ends.Add({result, status});
  }

 private:
  Download* const download_;
  bool finished_ = false;
};

class Observer : public zenmo::Implements<IHttpQualityObserver> {
 public:
  explicit Observer(Told<NetQualityStatData>* told) : told_(told) {}
  void OnRequestQuality(const NetQualityStatData& quality) override { told_->Add(quality); }

 private:
  Told<NetQualityStatData>* const told_;
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(, BothStacks, testing::Values(Stack::kPool, Stack::kUrlRequests),
                         [](const auto& info) {
                           return info.param == Stack::kPool ? "Pool" : "UrlRequests";
                         });

zenmo_network::HttpStreamNotify* Download::NewNotify() { return new Notify(this); }

Answer Download::WaitForEnd() {
  Answer end = ends.WaitFor(1)[0];
  // The entry in ends has only result and status. The bytes are complete once the end is told, and
  // they are moved out, so a second call would find none.
  end.body = std::move(bytes);
  return end;
}

ServiceLists LocalhostAt(const std::vector<std::string>& addresses, uint16_t http_port,
                         uint16_t https_port) {
  using zenmo_network::detail::kDomainPriorityService;
  ServiceLists lists = OneService(kDomainPriorityService, {});
  // Each address becomes a plan of its own with a single server, so that they are tried one after
  // another in the order given.
  for (const std::string& address : addresses) {
    lists[kDomainPriorityService].domainPlans["localhost"].push_back(
        {{address, "localhost", 0, http_port, https_port}});
  }
  return lists;
}

std::string LocalhostUrl(uint16_t port, const std::string& path, const std::string& scheme) {
  return scheme + "://localhost:" + std::to_string(port) + path;
}

StackHost::StackHost(Stack stack, const ServiceLists& lists)
    : host_(std::make_unique<NetworkHost>("stacks", lists)) {
  // The stack is chosen and the observer set before the start. The constructor returns after the
  // first update, so a test can send requests at once.
  host_->config.enableBaselibHttpLibrary = stack == Stack::kUrlRequests;
  host_->network->SetConfig(host_->config);
  host_->network->SetHttpObserver(new Observer(&qualities));
  Start();
  host_->WaitForFirstUpdate();
}

zenmo_network::HttpCompletion StackHost::Completion() {
  return [this](NetworkError result, int32_t status, const uint8_t* data, int32_t length) {
    // The body is copied within the callback; a null pointer with length 0 gives an empty string.
    answers.Add({static_cast<int>(result), status, std::string(data, data + length)});
  };
}

// Waits for one answer more than there were before, so it suits one request at a time: the answer
// to another open request would be taken for this one's. A refused request throws, because no
// answer would ever come.
Answer StackHost::Await(const std::function<NetworkError()>& request) {
  const size_t before = answers.All().size();
  if (request() != NetworkError::kOk) throw std::runtime_error("the request was refused");
  return answers.WaitFor(before + 1).back();
}

Answer StackHost::Get(const std::string& url, const HttpPairs& headers, int body_mode) {
  return Await([&] { return (*this)->NonblockingCUrlGet(url, body_mode, headers, Completion()); });
}

Answer StackHost::Post(const std::string& url, const std::string& body, const HttpPairs& headers,
                       int body_mode) {
  return Await([&] {
    return (*this)->NonblockingCUrlPostData(
        url, headers, body.data(), static_cast<int32_t>(body.size()), body_mode, Completion());
  });
}

Answer StackHost::PostForm(const std::string& url, const HttpPairs& fields) {
  return Await([&] { return (*this)->NonblockingCUrlPost(url, fields, {}, 0, Completion()); });
}

void StackHost::Stream(const std::string& url, Download* download, const HttpPairs& headers,
                       int body_mode) {
  // A failed ASSERT leaves only this function; the calling test goes on.
  ASSERT_EQ((*this)->HttpStreamDownload(url, 0, body_mode, headers, download->NewNotify()),
            NetworkError::kOk);
}

std::vector<std::string> StackHost::Attempts() {
  std::vector<std::string> attempts;
  for (const NetQualityStatData& quality : qualities.All()) {
    // Class 7 with the detail "(0)(500)" gives "7(0)(500)"; a success without detail gives "0".
    attempts.push_back(std::to_string(quality.resultClass) + quality.detail);
  }
  return attempts;
}

test::TcpConnection& HoldingServer::TakeRequest() {
  // The connection stays open in held_, so the request remains unanswered until the test sends
  // something.
  held_.push_back(test::TcpConnection::Accept(listener_).value());
  held_.back().ReadRequest();
  return held_.back();
}

bool HoldingServer::HasNewConnection() const {
  pollfd listener{listener_.get(), POLLIN, 0};
  // With a timeout of 0 this looks and returns at once, and it leaves the waiting connection for
  // TakeRequest.
  return poll(&listener, 1, 0) > 0;
}

// Writes its own offset into every 8 bytes, so a lost, repeated or misplaced piece changes the
// content. The 8 spare bytes take what the last copy writes past the end: for size 10 it fills
// bytes 8 to 15, and the resize cuts them back to 10.
std::string Counted(size_t size) {
  std::string bytes(size + 8, '\0');
  for (uint64_t at = 0; at < size; at += 8) std::memcpy(&bytes[at], &at, 8);
  bytes.resize(size);
  return bytes;
}

}  // namespace nettrans_testing

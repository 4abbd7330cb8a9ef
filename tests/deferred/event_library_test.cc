// The event library that hosts get through this one.
#include <arpa/inet.h>
#include <event2/event.h>
#include <event2/listener.h>
#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <string>

#include "deferred/include/multicast_listener.h"
#include "platform/base/native_library.h"
#include "platform/base/strings.h"
#include "tests/deferred/mailbox.h"

namespace {

constexpr const char kFunctions[] =
    "event_active event_add event_assign event_base_dispatch event_base_dump_events "
    "event_base_free event_base_get_features event_base_get_method event_base_gettimeofday_cached "
    "event_base_got_break event_base_got_exit event_base_init_common_timeout event_base_loop "
    "event_base_loopbreak event_base_loopexit event_base_new event_base_new_with_config "
    "event_base_once event_base_priority_init event_base_set event_config_avoid_method "
    "event_config_free event_config_new event_config_require_features event_config_set_flag "
    "event_config_set_num_cpus_hint event_del event_free event_get_assignment event_get_base "
    "event_get_callback event_get_callback_arg event_get_events event_get_struct_event_size "
    "event_get_supported_methods event_get_version event_get_version_number event_initialized "
    "event_new event_pending event_priority_set event_reinit event_set_fatal_callback "
    "event_set_log_callback evbuffer_add evbuffer_add_buffer evbuffer_add_cb evbuffer_add_file "
    "evbuffer_add_printf evbuffer_add_reference evbuffer_add_vprintf evbuffer_cb_clear_flags "
    "evbuffer_cb_set_flags evbuffer_clear_flags evbuffer_commit_space evbuffer_copyout "
    "evbuffer_defer_callbacks evbuffer_drain evbuffer_enable_locking evbuffer_expand "
    "evbuffer_free evbuffer_freeze evbuffer_get_contiguous_space evbuffer_get_length "
    "evbuffer_lock evbuffer_new evbuffer_peek evbuffer_prepend evbuffer_prepend_buffer "
    "evbuffer_ptr_set evbuffer_pullup evbuffer_read evbuffer_readln evbuffer_remove "
    "evbuffer_remove_buffer evbuffer_remove_cb evbuffer_remove_cb_entry evbuffer_reserve_space "
    "evbuffer_search evbuffer_search_eol evbuffer_search_range evbuffer_set_flags "
    "evbuffer_unfreeze evbuffer_unlock evbuffer_write evbuffer_write_atmost "
    "bufferevent_add_to_rate_limit_group bufferevent_base_set bufferevent_decrement_read_limit "
    "bufferevent_decrement_write_limit bufferevent_disable bufferevent_enable "
    "bufferevent_filter_new bufferevent_flush bufferevent_free bufferevent_get_base "
    "bufferevent_get_enabled bufferevent_get_input bufferevent_get_max_to_read "
    "bufferevent_get_max_to_write bufferevent_get_output bufferevent_get_read_limit "
    "bufferevent_get_underlying bufferevent_get_write_limit bufferevent_getfd bufferevent_lock "
    "bufferevent_pair_get_partner bufferevent_pair_new bufferevent_priority_set "
    "bufferevent_rate_limit_group_decrement_read bufferevent_rate_limit_group_decrement_write "
    "bufferevent_rate_limit_group_free bufferevent_rate_limit_group_get_read_limit "
    "bufferevent_rate_limit_group_get_totals bufferevent_rate_limit_group_get_write_limit "
    "bufferevent_rate_limit_group_new bufferevent_rate_limit_group_reset_totals "
    "bufferevent_rate_limit_group_set_cfg bufferevent_rate_limit_group_set_min_share "
    "bufferevent_read bufferevent_read_buffer bufferevent_remove_from_rate_limit_group "
    "bufferevent_set_rate_limit bufferevent_set_timeouts bufferevent_setcb bufferevent_setfd "
    "bufferevent_setwatermark bufferevent_socket_connect bufferevent_socket_connect_hostname "
    "bufferevent_socket_get_dns_error bufferevent_socket_new bufferevent_unlock bufferevent_write "
    "bufferevent_write_buffer evconnlistener_disable evconnlistener_enable evconnlistener_free "
    "evconnlistener_get_base evconnlistener_get_fd evconnlistener_new evconnlistener_new_bind "
    "evconnlistener_set_cb evconnlistener_set_error_cb evthread_enable_lock_debuging "
    "evthread_make_base_notifiable evthread_set_condition_callbacks evthread_set_id_callback "
    "evthread_set_lock_callbacks evthread_use_windows_threads evutil_closesocket "
    "evutil_make_listen_socket_reuseable evutil_make_socket_closeonexec "
    "evutil_make_socket_nonblocking evutil_socketpair ev_token_bucket_cfg_free "
    "ev_token_bucket_cfg_new ";

TEST(EventLibrary, AnswersToAllNames) {
  base::ScopedNativeLibrary library(base::OwnModuleFolder().Append(L"deferred.dll"));
  ASSERT_TRUE(library.is_valid());
  std::vector<std::string> names =
      base::SplitString(base::TrimWhitespace(std::string_view(kFunctions)), ' ');
  EXPECT_EQ(names.size(), 156u);
  for (const std::string& name : names) {
    EXPECT_NE(library.GetFunctionPointer(name.c_str()), nullptr) << name;
  }
  EXPECT_EQ(library.Get<int()>("evthread_use_windows_threads")(), 0);
  for (int ordinal = 1; ordinal <= 12; ++ordinal) {
    EXPECT_NE(library.GetFunctionPointer(ordinal), nullptr) << ordinal;
  }
}

struct Datagram {
  int length = 0;
  std::string data;
  void* argument = nullptr;
};

class MulticastListener : public testing::Test {
 protected:
  MulticastListener() {
    sockaddr_in address = {.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof(address);
    EXPECT_EQ(bind(receiver_, reinterpret_cast<sockaddr*>(&address), size), 0);
    getsockname(receiver_, reinterpret_cast<sockaddr*>(&address), &size);
    EXPECT_EQ(connect(sender_, reinterpret_cast<sockaddr*>(&address), size), 0);
  }
  ~MulticastListener() override {
    event_base_free(base_);
    close(sender_);
  }

  // Sends, and runs the loop until there is nothing more to do.
  std::vector<Datagram> Send(const std::string& data) {
    EXPECT_EQ(send(sender_, data.data(), data.size(), 0), static_cast<ssize_t>(data.size()));
    event_base_loop(base_, EVLOOP_NONBLOCK);
    return received_.TakeAll();
  }

  static void Receive(evconnlistener*, int length, char* data, void* argument) {
    received_.Put({length, std::string(data, 4096), argument});
  }

  static inline Mailbox<Datagram> received_;
  event_base* base_ = event_base_new();
  int receiver_ = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK, 0);
  int sender_ = socket(AF_INET, SOCK_DGRAM, 0);
};

TEST_F(MulticastListener, HandsOverDatagramsWhileEnabled) {
  int argument, another;
  EXPECT_EQ(multicast_listener_new(base_, receiver_, nullptr, &argument, 0), nullptr);
  evconnlistener* listener =
      multicast_listener_new(base_, receiver_, &Receive, &argument, LEV_OPT_CLOSE_ON_FREE);
  ASSERT_NE(listener, nullptr);
  EXPECT_EQ(evconnlistener_get_fd(listener), receiver_);
  EXPECT_EQ(evconnlistener_get_base(listener), base_);

  std::vector<Datagram> received = Send("0123456789");
  ASSERT_EQ(received.size(), 1u);
  EXPECT_EQ(received[0].length, 10);
  EXPECT_EQ(received[0].data, "0123456789" + std::string(4086, '\0'));
  EXPECT_EQ(received[0].argument, &argument);

  evconnlistener_disable(listener);
  EXPECT_TRUE(Send("a").empty());
  evconnlistener_enable(listener);
  evconnlistener_set_cb(
      listener, [](evconnlistener*, int, sockaddr*, int, void*) {}, &another);
  received = Send("b");
  ASSERT_FALSE(received.empty());
  EXPECT_EQ(received[0].data[0], 'a');
  EXPECT_EQ(received[0].argument, &another);

  evconnlistener_free(listener);
  EXPECT_EQ(fcntl(receiver_, F_GETFD), -1);
}

}  // namespace

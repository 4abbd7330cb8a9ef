#include "peerhost/isp/tracert_manager.h"

namespace zenmo_network {

TracertManager::TracertManager(std::string host, uint32_t max_hops)
    : host_(std::move(host)), max_hops_(max_hops) {
  thread_.Start();
}

TracertManager::~TracertManager() {
  Cancel();
  thread_.Stop();
}

void TracertManager::Start() {
  if (!thread_.IsRunning()) {
    if (on_result_) on_result_({});
    return;
  }
  thread_.task_runner()->PostTask(FROM_HERE, [this] { Run(); });
}

void TracertManager::Run() {
  Route hops;
  IcmpTraceRoute(host_, max_hops_, &hops, stop_.get_token());
  if (!stop_.stop_requested() && on_result_) on_result_(std::move(hops));
}

}  // namespace zenmo_network

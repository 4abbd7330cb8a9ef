#include "peerhost/service/bandwidth_run.h"

#include "peerhost/bandwidth_test/bandwidth_schedule.h"
#include "peerhost/service/session_list.h"
#include "platform/base/message_loop.h"

namespace transfer {

void BandwidthRun::set_waits(const zenmo_network::BandwidthWaits& waits) {
  upload_.set_waits(waits);
  download_.set_waits(waits);
}

void BandwidthRun::StartIfDue(scoped_refptr<INetwork> network) {
  if (!zenmo_network::IsBandwidthRunDue(base::Time::Now())) return;
  download_.set_network(std::move(network));
  callbacks_.emplace(base::MessageLoop::current()->task_runner());
  upload_.set_callback(callbacks_->Make(base::Bind(&BandwidthRun::OnUploadBandwidthTest, this)));
  download_.set_callback(
      callbacks_->Make(base::Bind(&BandwidthRun::OnDownloadBandwidthTest, this)));
  upload_.Start();
}

void BandwidthRun::Stop() {
  callbacks_.reset();
  upload_.Stop();
  download_.Stop();
}

void BandwidthRun::OnUploadBandwidthTest(int figure) {
  upload_.Stop();
  download_.Start();
  sessions_->Tell(&NetworkNotices::NotifyUploadBandwidth, figure);
}

void BandwidthRun::OnDownloadBandwidthTest(int figure) {
  download_.Stop();
  sessions_->Tell(&NetworkNotices::NotifyDownloadBandwidth, figure);
  zenmo_network::RecordBandwidthRun(base::Time::Now());
}

}  // namespace transfer

/*
 * Builds an nginx configuration from the options, runs nginx on it in the folder of its
 * ServerProcess, and turns the access log back into requests. The log_format and WaitForRequests
 * depend on each other: a field's place in the format is its index in the parser. The constant
 * text leaves two blocks open, so that the constructor can append the listen lines, the
 * certificate and the directives before it closes both.
 */
#include "tests/support/servers/nginx.h"

#include "platform/base/strings.h"

namespace test {
namespace {

// One process, and nothing outside its folder. The server block stays open.
constexpr char kConfiguration[] = R"(
daemon off;
master_process off;
pid nginx.pid;
error_log stderr;
events { worker_connections 1000; }
http {
  log_format fields '$connection\t$server_addr\t$status\t$request\t$http_host\t'
                    '$http_user_agent\t$request_body_file';
  access_log access.log fields;
  client_body_temp_path body;
  proxy_temp_path proxy;
  fastcgi_temp_path fastcgi;
  uwsgi_temp_path uwsgi;
  scgi_temp_path scgi;
  client_max_body_size 0;
  default_type application/octet-stream;
  sendfile on;
  server {
    root www;
)";

}  // namespace

Nginx::Nginx(const Options& options) {
  const std::string port_text = ":" + std::to_string(port());
  origin_ = (options.certificate ? "https://" : "http://") + options.addresses[0] + port_text;

  std::string text = kConfiguration;
  for (const std::string& address : options.addresses) {
    text += "listen " + address + port_text + (options.certificate ? " ssl;\n" : ";\n");
  }
  if (options.certificate) {
    // One file holds both certificate and key, so both directives below name it.
    process_.Write("server.pem", options.certificate->certificate + options.certificate->key);
    text += "ssl_certificate server.pem; ssl_certificate_key server.pem;\n";
  }
  text += options.directives + "\n}}\n";
  process_.Start({"nginx", "-p", process_.PathOf(""), "-c", process_.Write("nginx.conf", text),
                  "-e", "stderr"},
                 options.addresses.back());
}

std::vector<Nginx::Request> Nginx::WaitForRequests(size_t count) const {
  std::vector<Request> requests;
  for (const std::string& line : process_.WaitForLines("access.log", "", count)) {
    const std::vector<std::string> field = base::SplitString(line, '\t');
    // The indexes follow the tabs of log_format. A line with too few fields makes at() throw.
    requests.push_back({std::stoi(field.at(0)), field.at(1), std::stoi(field.at(2)), field.at(3),
                        field.at(4), field.at(5), field.at(6)});
  }
  return requests;
}

}  // namespace test

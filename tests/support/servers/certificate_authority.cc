/*
 * Runs openssl in a temporary folder, first for an authority that signs itself, then for server
 * certificates signed with the authority's key. The steps are tied together by file names in that
 * folder: Issue needs the authority.pem and authority.key that the constructor has made. The
 * destructor deletes the folder, so clients must have read the bundle by then.
 */
#include "tests/support/servers/certificate_authority.h"

#include <stdlib.h>

#include <filesystem>
#include <stdexcept>

#include "platform/base/files.h"

namespace test {
namespace {

std::string Read(const std::string& path) {
  std::string text;
  base::ReadFileToString(base::FilePath::FromUTF8(path), &text);
  return text;
}

}  // namespace

CertificateAuthority::CertificateAuthority()
    : folder_(std::filesystem::temp_directory_path() / "zenmo-authority-XXXXXX") {
  if (!mkdtemp(folder_.data())) throw std::runtime_error("no folder for certificates");
  MakeCertificate("authority", "-subj '/CN=Test authority'");
}

CertificateAuthority::~CertificateAuthority() {
  std::error_code ignored;
  std::filesystem::remove_all(folder_, ignored);
}

Certificate CertificateAuthority::Issue(const std::string& host) const {
  const bool is_address = host.find_first_not_of("0123456789.") == host.npos;
  const std::string name = (is_address ? "IP:" : "DNS:") + host;
  MakeCertificate("server",
                  "-CA authority.pem -CAkey authority.key -subj /CN=" + host +
                      " -addext basicConstraints=CA:FALSE -addext subjectAltName=" + name);
  // The next call overwrites both files, so their contents are handed out, not their paths.
  return {Read(folder_ + "/server.pem"), Read(folder_ + "/server.key")};
}

void CertificateAuthority::MakeCertificate(const std::string& file,
                                           const std::string& arguments) const {
  // The shell that system() starts changes folder, not the test program.
  const std::string command = "cd '" + folder_ +
                              "' && openssl req -x509 -days 2 -noenc -newkey ec" +
                              " -pkeyopt ec_paramgen_curve:P-256 -keyout " + file + ".key -out " +
                              file + ".pem " + arguments + " 2>errors";
  if (system(command.c_str()) != 0) throw std::runtime_error(Read(folder_ + "/errors"));
}

}  // namespace test

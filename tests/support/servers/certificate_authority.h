// Certificates for servers that speak TLS, made by the openssl program.
#pragma once

#include <string>

namespace test {

// Both in PEM.
struct Certificate {
  std::string certificate;
  std::string key;
};

// Throws when openssl fails.
class CertificateAuthority {
 public:
  CertificateAuthority();
  CertificateAuthority(const CertificateAuthority&) = delete;
  CertificateAuthority& operator=(const CertificateAuthority&) = delete;
  ~CertificateAuthority();

  // The file that a client trusts.
  std::string bundle_path() const { return folder_ + "/authority.pem"; }
  // For a host name, or a dotted address.
  Certificate Issue(const std::string& host) const;

 private:
  void MakeCertificate(const std::string& file, const std::string& arguments) const;

  std::string folder_;
};

}  // namespace test

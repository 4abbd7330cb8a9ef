// The three kinds of archives.
#include "platform/base/strings.h"
#include "playcore/sources/archive/archive.h"
#include "playcore/sources/archive/extractors/rar_extractor.h"
#include "playcore/sources/archive/extractors/zip7_extractor.h"
#include "playcore/sources/archive/extractors/zip_extractor.h"
#include "playcore/sources/archive/streams/archive_data_reader.h"
#include "playcore/sources/archive/streams/archive_rar_file_reader.h"

namespace playcore {
namespace {

class ArchiveZip : public Archive {
 public:
  using Archive::Archive;

 private:
  std::shared_ptr<fex_t> OpenExtractor() override {
    auto zip = std::make_shared<Zip_Extractor>();
    // Errors are texts and null is success, so a set result means that opening failed.
    return zip->OpenReader(std::make_unique<ArchiveDataReader>(path_, abort_.get())) ? nullptr
                                                                                     : zip;
  }
};

class Archive7Z : public Archive {
 public:
  using Archive::Archive;

 private:
  std::shared_ptr<fex_t> OpenExtractor() override {
    auto seven_zip = std::make_shared<Zip7_Extractor>();
    // Opened by path and not through an ArchiveDataReader, so abort_ isn't passed on here.
    return seven_zip->SetPath(path_.AsUTF8()) ? nullptr : seven_zip;
  }
};

// Keeps one extractor for its whole life, unlike the other two kinds: OpenEntryStream asks rar_
// which entry is current, so OpenExtractor must hand out that same object. Opening again reuses
// the extractor that earlier callers may still hold.
class ArchiveRar : public Archive {
 public:
  using Archive::Archive;

 private:
  std::shared_ptr<fex_t> OpenExtractor() override {
    auto file = std::make_unique<ArchiveDataReader>(path_, abort_.get());
    return rar_->OpenReader(std::move(file)) ? nullptr : rar_;
  }

  scoped_refptr<ArchiveStream> OpenEntryStream() override {
    // An entry that needs no unpacking takes the base class's way. A packed one gets a reader with
    // its own extractor, and rar_ only tells which entry it is.
    if (!rar_->NeedsUnpacking()) return Archive::OpenEntryStream();
    auto reader = std::make_shared<ArchiveRarFileReader>();
    return reader->OpenArc(path_, rar_->FormatTell()) ? ArchiveStream::Open(reader) : nullptr;
  }

  const std::shared_ptr<Rar_Extractor> rar_ = std::make_shared<Rar_Extractor>();
};

}  // namespace

std::shared_ptr<Archive> OpenArchive(const base::FilePath& path,
                                     IAnalyzeComplexFileAbortDelegate* abort) {
  // The extension alone decides, in any ASCII case, so ".ZIP" counts too. Others give null.
  const std::wstring extension = base::ToLowerASCII(path.Extension());
  if (extension == L".rar") return std::make_shared<ArchiveRar>(path, abort);
  if (extension == L".7z") return std::make_shared<Archive7Z>(path, abort);
  if (extension == L".zip") return std::make_shared<ArchiveZip>(path, abort);
  return nullptr;
}

}  // namespace playcore

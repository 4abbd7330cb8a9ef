// An archive as a numbered list of tracks.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "platform/base/file_path.h"
#include "playcore/include/complex_file.h"
#include "playcore/sources/archive/streams/archive_stream.h"

namespace playcore {

// An entry, or a track of a cue sheet in the archive.
struct ArchiveTrack {
  std::wstring album = {};
  std::wstring title = {};  // of an entry: its name
  std::wstring performer = {};
  int64_t duration = 0;  // of a cue track, in units of 100 ns
  int32_t index = 0;
  int64_t start = 0;  // of a cue track, ms
  int64_t end = 0;
  int64_t size = 0;  // of an entry, bytes
};

// Every entry but texts and nested archives is a track. The tracks of a cue sheet stand in for
// the entries that share its name, whose indices stay unused. A sheet that names several files
// lies beside songs that are entries themselves: its tracks aren't listed, and only their indices
// count. Damage and aborts end the list.
//
// Made for one listing or one stream, on one thread: the stream goes on with the archive's
// extractor, and outlives the archive.
class Archive {
 public:
  class Delegate {
   public:
    virtual ~Delegate() = default;
    // False for what is no known sound. The duration is in units of 100 ns.
    virtual bool GetMediaInfo(ISourceStream* source, int64_t* duration) = 0;
  };

  // `abort` may be null.
  Archive(const base::FilePath& path, IAnalyzeComplexFileAbortDelegate* abort)
      : path_(path), abort_(abort) {}
  virtual ~Archive() = default;

  // Tells a sheet's audio from other entries of its name, and how long it is. Not owned.
  void set_media_info_delegate(Delegate* delegate) { media_info_delegate_ = delegate; }

  // Appends the tracks.
  void ListTracks(std::vector<ArchiveTrack>* tracks);
  // For a track of a sheet, the whole audio entry. Null when there is none or it can't be opened.
  scoped_refptr<ArchiveStream> SeekTrack(int32_t index);

 protected:
  // An extractor at the archive's first entry, or null.
  virtual std::shared_ptr<fex_t> OpenExtractor() = 0;
  virtual bool IsSkippedEntry(const base::FilePath& name) const;
  virtual bool IsNestedArchive(const base::FilePath& name) const;
  // Over the extractor's current entry.
  virtual scoped_refptr<ArchiveStream> OpenEntryStream();

  const base::FilePath path_;
  const scoped_refptr<IAnalyzeComplexFileAbortDelegate> abort_;

 private:
  // A playable entry or a sheet, with the tracks that it gives.
  struct Item {
    base::FilePath base_name;  // without the extension
    int64_t position = 0;      // in the archive
    bool is_sheet = false;
    bool names_several_files = false;
    std::vector<ArchiveTrack> tracks = {};
  };
  struct Contents {
    std::vector<Item> items;
    // The positions of the playable entries, by base name.
    std::map<base::FilePath, std::vector<int64_t>> playable;
    // Of the audio of sheets, by their base name.
    std::map<base::FilePath, int64_t> durations;
  };

  bool Open();
  std::set<base::FilePath> FindSheets();
  Contents Walk(int32_t last_index, const std::set<base::FilePath>& sheets_to_measure = {});
  void ParseCueEntry(Item* item);
  int64_t FindAudio(const std::vector<int64_t>& positions);
  bool GetEntryMediaInfo(int64_t* duration);

  std::shared_ptr<fex_t> extractor_;
  Delegate* media_info_delegate_ = nullptr;
  // How many bytes may still be read to tell lengths: more than any album has.
  int64_t probe_budget_ = int64_t{1} << 30;
};

// By the path's extension: ".rar", ".7z" or ".zip", in any case; else null. The file is read only
// when tracks are asked for. `abort` may be null; it doesn't reach the reading of 7z archives.
std::shared_ptr<Archive> OpenArchive(const base::FilePath& path,
                                     IAnalyzeComplexFileAbortDelegate* abort);

}  // namespace playcore

// How many comments a song has.
#pragma once

#include <vector>

#include "platform/base/md5.h"
#include "platform/win32/unknown.h"

namespace lyric {

struct ILyricCommentLoadResponser : IUnknown {
  // On the first runner. 0 also when the service didn't tell.
  virtual void OnCommentCount(const base::MD5Digest& hash, int count) = 0;

 protected:
  ~ILyricCommentLoadResponser() = default;
};

// From any thread. False when the request is refused: there is no answer then.
class ILyricCommentLoader {
 public:
  // Answers the count of `hash`. When it isn't known yet, the service is asked
  // for all of `hashes` that aren't, which are then known, too. A request that
  // the network refuses, and one that leaves nothing to ask for, isn't answered.
  virtual bool AsyncRequestCommentCount(const std::vector<base::MD5Digest>& hashes,
                                        const base::MD5Digest& hash,
                                        ILyricCommentLoadResponser* responser) = 0;
  // Sets a count that the host knows better.
  virtual bool AsyncUpdateCommentCount(const base::MD5Digest& hash, int count) = 0;
  virtual ~ILyricCommentLoader() = default;
};

}  // namespace lyric

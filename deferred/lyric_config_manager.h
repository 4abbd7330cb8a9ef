// Keeps what the host sets, and hands out copies. Any thread.
#pragma once

#include <mutex>

#include "deferred/include/lyric_config_manager.h"
#include "platform/base/weak_ptr.h"

namespace lyric::internal {

// Holds the host's settings behind one mutex, for readers on other threads. Each setter and getter
// goes through the Set and Get templates, which lock for one value at a time, so a reader may see
// one setting already changed and the next one not yet. Users hold a weak pointer and lock it
// before each use, and must cope with null.
class LyricConfigManager : public ILyricConfigManager,
                           public base::RefCountedThreadSafe<LyricConfigManager> {
 public:
  void SetSearchUrl(const std::string& url) override { Set(url, &search_url_); }
  std::string GetSearchUrl() override { return Get(search_url_); }
  void SetDownloadUrl(const std::string& url) override { Set(url, &download_url_); }
  std::string GetDownloadUrl() override { return Get(download_url_); }
  void SetLyricFolder(const std::wstring& folder) override { Set(folder, &lyric_folder_); }
  std::wstring GetLyricFolder() override { return Get(lyric_folder_); }
  void SetPeriod1(const base::TimeDelta& period) override { Set(period, &period1_); }
  void SetPeriod2(const base::TimeDelta& period) override { Set(period, &period2_); }
  void SetAppId(int id) override { Set(id, &app_id_); }
  void SetClientVersion(int version) override { Set(version, &client_version_); }
  void SetMid(const std::string& mid) override { Set(mid, &mid_); }
  void SetPeriod3(const base::TimeDelta& period) override { Set(period, &period3_); }
  void SetSongLanguageUrl(const std::string& url) override { Set(url, &song_language_url_); }
  void SetCommentUrl(const std::string& url) override { Set(url, &comment_url_); }
  void SetSongLanguageKey(const std::string& key) override { Set(key, &song_language_key_); }

  base::TimeDelta GetPeriod1() const { return Get(period1_); }
  base::TimeDelta GetPeriod2() const { return Get(period2_); }
  base::TimeDelta GetPeriod3() const { return Get(period3_); }
  int GetAppId() const { return Get(app_id_); }
  int GetClientVersion() const { return Get(client_version_); }
  std::string GetMid() const { return Get(mid_); }
  std::string GetSongLanguageUrl() const { return Get(song_language_url_); }
  std::string GetSongLanguageKey() const { return Get(song_language_key_); }
  std::string GetCommentUrl() const { return Get(comment_url_); }

  base::WeakPtr<LyricConfigManager> GetWeakPtr() const { return weak_factory_.GetWeakPtr(); }

 private:
  friend class base::RefCountedThreadSafe<LyricConfigManager>;
  // Private, so that only the release of the last reference ends the object.
  ~LyricConfigManager() override = default;

  // Returns by value on purpose: the copy is made before the lock is released. A returned
  // reference would be read without it.
  template <class T>
  T Get(const T& value) const {
    std::lock_guard hold(lock_);
    return value;
  }
  // The address of the member is formed without the lock, but it is written only under it.
  template <class T>
  void Set(const T& value, T* kept) {
    std::lock_guard hold(lock_);
    *kept = value;
  }

  mutable std::mutex lock_;
  std::wstring lyric_folder_;
  std::string search_url_;
  std::string download_url_;
  // How long after its last use a local lyric is due for another look online. Holds until the host
  // sets its own, as do the other defaults.
  base::TimeDelta period1_ = base::TimeDelta::FromDays(2);
  // How long a record goes before its file is looked for again.
  base::TimeDelta period2_ = base::TimeDelta::FromDays(60);
  int app_id_ = 0;
  int client_version_ = 0;
  std::string mid_;
  base::TimeDelta period3_ = base::TimeDelta::FromDays(180);
  std::string song_language_url_;
  std::string song_language_key_;
  std::string comment_url_;
  // Stands last, so that it is destroyed first and weak pointers end before the other members do.
  base::WeakPtrFactory<LyricConfigManager> weak_factory_{this};
};

}  // namespace lyric::internal

/*
 * Checks that values come back under their own key and name, that a missing or empty one leaves
 * the caller's sink alone, and that simultaneous writers don't undo each other's work. Get makes a
 * new store for each read, so the result can't rest on the object that wrote it.
 */
#include "peerhost/core/ini_registry_store.h"

#include <gmock/gmock.h>

#include <thread>

#include "platform/base/files.h"
#include "platform/base/path_service.h"

namespace transfer {
namespace {

struct Sink : zenmo::Implements<IStringSink> {
  const char* GetString() override { return text.c_str(); }
  void SetString(const char* its_text) override { text = its_text; }
  std::string text = "untouched";
};

std::string Get(const char* key, const char* name) {
  const auto sink = zenmo::Make<Sink>();
  const bool found = zenmo::Make<IniRegistryStore>()->GetValue(key, name, sink.get());
  // The sink's text is joined on, so one comparison checks both the result and that the sink was
  // left alone.
  return found ? sink->text : "missing, " + sink->text;
}

TEST(IniRegistryStore, MakesItsFolderAndKeepsValuesByKey) {
  const auto store = zenmo::Make<IniRegistryStore>();
  store->SetValue("A\\B", "name", "old");
  // Replaces the first value, and takes a character outside ASCII through both conversions.
  store->SetValue("A\\B", "name", "歌");
  store->SetValue("A", "name", "");
  EXPECT_EQ(Get("A\\B", "name"), "歌");
  EXPECT_EQ(Get("A", "name"), "missing, untouched");
  EXPECT_EQ(Get("A\\B", "other"), "missing, untouched");

  base::FilePath folder;
  base::PathService::Get(base::DIR_CONFIG, &folder);
  std::string text;
  base::ReadFileToString(folder.Append(L"zenmo/registry.ini"), &text);
  EXPECT_THAT(text, testing::HasSubstr("[HKEY_CURRENT_USER\\Software\\zenmo\\A\\B]"));
}

TEST(IniRegistryStore, LosesNoValueOfThreadsThatWriteTogether) {
  const auto store = zenmo::Make<IniRegistryStore>();
  const char* const names[] = {"a", "b", "c", "d", "e", "f"};
  {
    // The block ends by destroying the threads, which joins them, so all six writes are over
    // before the first read.
    std::vector<std::jthread> writers;
    for (const char* name : names) writers.emplace_back([=] { store->SetValue("T", name, name); });
  }
  for (const char* name : names) EXPECT_EQ(Get("T", name), name);
}

}  // namespace
}  // namespace transfer

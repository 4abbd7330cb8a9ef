/*
 * Handles one recorded crash from start to end: it hashes the faulting stack, writes the dumps,
 * counts the crash, tells the notifier and, where allowed, hands a dump to the mail program. The
 * hash comes first because the dump's name and the report line contain it, and without it nothing
 * else is done. The later steps go on even when a dump couldn't be written.
 */
#include "peerhost/crash/crash_capture.h"

#include <climits>

#include "common/data_folder.h"
#include "peerhost/client_version.h"
#include "peerhost/crash/core_file.h"
#include "peerhost/crash/stack_hash.h"
#include "peerhost/records/format_local_time.h"
#include "platform/base/encodings.h"
#include "platform/base/native_library.h"
#include "platform/base/path_service.h"
#include "platform/base/strings.h"
#include "platform/base/values.h"
#include "platform/win32/child_process.h"

namespace crash {
namespace {

constexpr base::TimeDelta kFaultmailLimit = base::TimeDelta::FromSeconds(10);

// Empty for a file that holds none.
base::DictionaryValue ReadJsonObject(const base::FilePath& path) {
  std::string text;
  base::ReadFileToString(path, &text);
  const std::unique_ptr<base::Value> value = base::JSONReader::Read(text);
  // Copied, since the parsed value is destroyed on return. A file that can't be read leaves
  // nothing to parse and so ends as an empty dictionary too.
  return value && value->AsDictionary() ? *value->AsDictionary() : base::DictionaryValue();
}

// Gives the dump that is meant for the upload, written or not.
base::FilePath WriteDumps(const CrashedProcess& process, const std::string& name) {
  base::CreateDirectory(GetDataFolder());
  base::FilePath path = GetDataFolder(base::UTF8ToWide(name));
  // This folder's presence asks for two dumps: one of full memory under the crash's own name, and
  // a normal one in the temporary folder for the upload. Without it, a single normal dump takes
  // the crash's name.
  if (base::DirectoryExists(GetDataFolder(L"CrashLog"))) {
    WriteCoreFile(process, DumpType::kFullMemory, path);
    base::FilePath temporary;
    // With nowhere to put the second dump, the full one is offered for the upload.
    if (!base::PathService::Get(base::DIR_TEMP, &temporary)) return path;
    path = temporary.Append(L"errWeb.dmp");
  }
  WriteCoreFile(process, DumpType::kNormal, path);
  return path;
}

void CountCrash() {
  const base::FilePath path = GetDataFolder(L"zmservice_crash.json");
  const std::string key = base::StringPrintf("crash_%d.Count", kClientVersion);
  // The whole file is read and written back, so the counts of other versions survive. A missing
  // count starts at 0 and becomes 1.
  base::DictionaryValue counts = ReadJsonObject(path);
  int count = 0;
  counts.GetInteger(key, &count);
  // Stays at the largest value, as adding to it would overflow.
  counts.SetInteger(key, count == INT_MAX ? count : count + 1);
  std::string text;
  base::JSONWriter::Write(counts, &text);
  base::ReplaceFile(path, text);
}

bool IsUploadAllowed() {
  // Stays false when the file or this version's entry is missing, so uploads need an explicit yes
  // for each version.
  bool allowed = false;
  ReadJsonObject(GetDataFolder(L"net_option.json"))
      .GetBoolean(base::StringPrintf("UploadHttpDmp_%d", kClientVersion), &allowed);
  return allowed;
}

std::string ReportLine(const std::wstring& module, const std::string& hash) {
  base::FilePath program;
  base::PathService::Get(base::FILE_EXE, &program);
  return base::StringPrintf("%d|%s|%s|%s|", kClientVersion, base::WideToUTF8(module).c_str(),
                            hash.c_str(), program.BaseName().AsUTF8().c_str());
}

// One that takes longer goes on by itself.
void StartFaultmail(const base::FilePath& folder, const base::FilePath& dump,
                    const std::string& report_line) {
  const base::FilePath program = folder.Append(base::ModuleFileName(L"faultmail.exe"));
  const auto child = ChildProcess::Start({program.AsUTF8(), "/dmpw", dump.AsUTF8(), report_line});
  if (child) child->Wait(kFaultmailLimit);
}

}  // namespace

bool CrashCapture::Run() const {
  // Its threads stay stopped to the end: else it could leave in order, as if all were well.
  const CrashedProcess process(record_);
  const std::optional<std::string> hash = HashFaultingStack(process);
  if (!hash) return false;

  const base::FilePath dump = WriteDumps(
      process, base::StringPrintf("%d-%d-%s-%s.dmp", kClientVersion, record_.version_word,
                                  hash->c_str(), FormatLocalTime(base::Time::Now()).c_str()));
  // The instruction pointer may lie outside every module. The name is then empty, for the notifier
  // as for the report line, whose second field stays blank between its bars.
  const Module* const module = process.ModuleAt(process.faulting_thread().registers.rip);
  const std::wstring module_name = module ? base::ToLowerASCII(module->FileName()) : L"";
  // Counted and announced before the mail program starts, since waiting for that can take the full
  // ten seconds.
  CountCrash();
  notifier_(module_name);
  if (IsUploadAllowed()) {
    StartFaultmail(base::FilePath::FromUTF8(record_.program_folder), dump,
                   ReportLine(module_name, *hash));
  }
  return true;
}

}  // namespace crash

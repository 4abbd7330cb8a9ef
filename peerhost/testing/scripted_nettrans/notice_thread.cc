/*
 * Runs the notices on one thread, so that the map of their functions needs no lock. Definitions,
 * raised notices and lines from the FIFO become tasks there, and tasks that one thread posts
 * without delay run in their order, so a notice finds a definition posted before it.
 * StartNoticeThread has to come first, because it sets the runner that the posting functions use.
 */
#include "peerhost/testing/scripted_nettrans/notice_thread.h"

#include <fcntl.h>
#include <stdlib.h>
#include <unistd.h>

#include <map>

#include "platform/base/files.h"
#include "platform/base/thread.h"

namespace scripted {
namespace {

base::Thread thread("notices");
// Kept apart from the thread, so that a post after its stop still has a runner to go to.
scoped_refptr<base::SequencedTaskRunner> runner;

// These belong to the thread.
std::map<std::string, NoticeFn> notices;
base::ScopedFD fifo;
std::string unfinished_line;

void Raise(const std::string& name, const base::DictionaryValue& values) {
  const auto found = notices.find(name);
  if (found != notices.end()) found->second(values);
}

void ReadLines() {
  char buffer[4096];
  const ssize_t size = read(fifo.get(), buffer, sizeof(buffer));
  if (size > 0) unfinished_line.append(buffer, size);
  // A read may end within a line, so the rest waits for the next read: of {"a": {}}, a newline and
  // {"b" the first part is raised and {"b" stays.
  for (size_t end; (end = unfinished_line.find('\n')) != std::string::npos;) {
    const auto line = base::JSONReader::Read(unfinished_line.substr(0, end));
    unfinished_line.erase(0, end + 1);
    // Behind the definitions that are on their way.
    for (const auto& [name, values] : *line->AsDictionary())
      RaiseNotice(name, *values.AsDictionary());
  }
}

void WatchFifo() {
  const char* path = getenv("CORE_NOTICES");
  // Opened for writing too, so that the open needs no writer, and the close of the last writer
  // gives no end of file, which would keep the descriptor readable.
  if (path) fifo.reset(open(path, O_RDWR | O_NONBLOCK | O_CLOEXEC));
  if (!fifo.is_valid()) return;
  base::MessageLoop::current()->WatchFileDescriptor(fifo.get(), base::MessageLoop::WATCH_READ,
                                                    [](int) { ReadLines(); });
}

}  // namespace

void StartNoticeThread() {
  thread.StartWithOptions({base::MessageLoop::TYPE_IO});
  runner = thread.task_runner();
  PostNotice(&WatchFifo);
}

void StopNoticeThread() {
  if (thread.IsRunning()) thread.Stop();
  // The map is already empty when the functions are destroyed, even if a destructor among them
  // leads back here. The thread has stopped by now, so nothing else uses the map.
  std::exchange(notices, {});
}

void PostNotice(const base::Closure& notice, base::TimeDelta delay) {
  runner->PostDelayedTask(FROM_HERE, notice, delay);
}

void DefineNotice(const std::string& name, NoticeFn raise) {
  PostNotice([name, raise] { notices[name] = raise; });
}

void RaiseNotice(const std::string& name, const base::DictionaryValue& values) {
  PostNotice([name, values] { Raise(name, values); });
}

}  // namespace scripted

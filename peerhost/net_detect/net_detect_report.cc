#include "peerhost/net_detect/net_detect_report.h"

#include <utility>

#include "platform/base/values.h"

namespace zenmo_network {

std::string WriteResultTable(NetDetectCheckType check, const std::string& name,
                             const std::vector<ResultRow>& rows) {
  base::ListValue contents;
  for (const ResultRow& row : rows) {
    base::DictionaryValue entry;
    entry.SetString("test", row.test);
    entry.SetString("result", ResultText(row.succeeded));
    contents.Append(std::move(entry));
  }
  base::DictionaryValue table;
  table.SetInteger("testid", static_cast<int>(check));
  table.SetString("testname", name);
  table.Set("contents", std::move(contents));
  std::string json;
  base::JSONWriter::Write(table, &json);
  return json;
}

}  // namespace zenmo_network

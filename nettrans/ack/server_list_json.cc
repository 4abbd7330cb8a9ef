#include "nettrans/ack/server_list_json.h"

#include <climits>
#include <optional>

#include "platform/base/numbers.h"

namespace zenmo_network::detail {
namespace {

using base::DictionaryValue;
using base::ListValue;
using base::Value;

const Value kMissing;

const Value& Member(const DictionaryValue& object, std::string_view key) {
  const Value* value = object.FindWithoutPathExpansion(key);
  return value ? *value : kMissing;
}

// Null, as a missing member is, counts as an empty array.
const ListValue* AsArray(const Value& value) {
  static const ListValue empty;
  return value.is_null() ? &empty : value.AsList();
}

// Whole numbers from INT_MIN to UINT_MAX, which one cast brings to either type.
std::optional<int64_t> AsWholeNumber(const Value& value) {
  int number;
  if (value.GetAsInteger(&number)) return number;
  double large;
  if (value.GetAsDouble(&large) && large > INT_MAX && large <= UINT_MAX) {
    return static_cast<int64_t>(large);
  }
  return std::nullopt;
}

// A number, or text from which as much is taken as is one.
std::optional<int> AsLooseNumber(const Value& value) {
  int number;
  std::string text;
  if (value.GetAsInteger(&number)) return number;
  if (!value.GetAsString(&text)) return std::nullopt;
  base::StringToInt(text, &number);
  return number;
}

bool ParsePort(const DictionaryValue& object, std::string_view key, uint16_t* port) {
  const std::optional<int> number = AsLooseNumber(Member(object, key));
  if (number) *port = static_cast<uint16_t>(*number);
  return number.has_value();
}

bool ParseServerItem(const Value& value, ServerItemInfo* item) {
  const DictionaryValue* object = value.AsDictionary();
  return object && Member(*object, "host").GetAsString(&item->host) &&
         ParsePort(*object, "http_port", &item->httpPort) &&
         ParsePort(*object, "https_port", &item->httpsPort) &&
         ParsePort(*object, "udp_port", &item->udpPort);
}

ServerGroup ParseGroup(const ListValue& address) {
  ServerGroup group;
  for (const Value& value : address) {
    ServerItemInfo item;
    if (ParseServerItem(value, &item)) group.push_back(std::move(item));
  }
  return group;
}

// A group without servers keeps its place: the numbers of groups count.
std::vector<ServerGroup> ParseServiceGroups(const ListValue& list) {
  std::vector<ServerGroup> groups;
  for (const Value& value : list) {
    const DictionaryValue* object = value.AsDictionary();
    const ListValue* address = object ? AsArray(Member(*object, "address")) : nullptr;
    if (address) groups.push_back(ParseGroup(*address));
  }
  return groups;
}

// An "address" of another type ends the list; the first plan of a domain holds.
DomainPlans ParseDomainPlans(const ListValue& list) {
  DomainPlans plans;
  for (const Value& value : list) {
    const DictionaryValue* object = value.AsDictionary();
    std::string domain;
    if (!object || !Member(*object, "domain").GetAsString(&domain) || domain.empty()) continue;
    const ListValue* address = AsArray(Member(*object, "address"));
    if (!address) break;

    std::vector<ServerGroup> groups;
    auto add = [&](const ListValue& servers) {
      ServerGroup group = ParseGroup(servers);
      if (!group.empty()) groups.push_back(std::move(group));
    };
    add(*address);
    if (const ListValue* backups = AsArray(Member(*object, "backup_address"))) {
      for (const Value& backup : *backups) {
        if (const ListValue* servers = backup.AsList()) add(*servers);
      }
    }
    plans.emplace(domain, std::move(groups));
  }
  return plans;
}

bool ParseDomains(const Value& value, std::vector<DomainAlias>* domains) {
  const ListValue* list = AsArray(value);
  if (!list) return false;
  for (const Value& element : *list) {
    const DictionaryValue* object = element.AsDictionary();
    DomainAlias alias;
    if (!object || !Member(*object, "url").GetAsString(&alias.url) ||
        !Member(*object, "url_alias").GetAsString(&alias.urlAlias)) {
      return false;
    }
    domains->push_back(std::move(alias));
  }
  return true;
}

bool ParseServiceId(const Value& value, int32_t* id) {
  std::string text;
  return value.GetAsInteger(id) || (value.GetAsString(&text) && base::StringToInt(text, id));
}

bool ParseService(const DictionaryValue& object, uint32_t* interval, ServiceList* service) {
  if (!ParseServiceId(Member(object, "serverid"), &service->serverId)) return false;
  const std::optional<int64_t> duration = AsWholeNumber(Member(object, "duration"));
  service->duration = duration ? static_cast<uint32_t>(*duration) : *interval;
  if (service->serverId == kConfigurationService) *interval = service->duration;
  if (service->serverId == kDisasterRecoveryService &&
      !ParseDomains(Member(object, "domains"), &service->domains)) {
    return false;
  }
  service->version = AsLooseNumber(Member(object, "version")).value_or(0);
  const ListValue* list = AsArray(Member(object, "list"));
  if (!list) return false;
  if (service->serverId == kDomainPriorityService) {
    service->domainPlans = ParseDomainPlans(*list);
  } else {
    service->groups = ParseServiceGroups(*list);
  }
  return true;
}

uint32_t ParseUrlHostVersion(const Value& value) {
  unsigned version = 0;
  std::string text;
  if (value.GetAsString(&text)) {
    base::StringToUint(text, &version);
    return version;
  }
  return static_cast<uint32_t>(AsWholeNumber(value).value_or(0));
}

Value GroupToJson(const ServerGroup& group) {
  ListValue list;
  for (const ServerItemInfo& item : group) {
    DictionaryValue object;
    object.SetString("host", item.host);
    object.SetString("http_port", std::to_string(item.httpPort));
    object.SetString("https_port", std::to_string(item.httpsPort));
    object.SetString("udp_port", std::to_string(item.udpPort));
    list.Append(std::move(object));
  }
  return list;
}

Value PlanToJson(const std::string& domain, const std::vector<ServerGroup>& groups) {
  ListValue backups;
  for (size_t i = 1; i < groups.size(); ++i) backups.Append(GroupToJson(groups[i]));
  DictionaryValue object;
  object.SetString("domain", domain);
  object.Set("address", groups.empty() ? ListValue() : GroupToJson(groups[0]));
  object.Set("backup_address", std::move(backups));
  return object;
}

// Numbers beyond an integer are written as the double that holds them.
Value UnsignedToJson(uint32_t number) {
  return number > INT_MAX ? Value(static_cast<double>(number)) : Value(static_cast<int>(number));
}

}  // namespace

bool ParseAckJsonData(const Value& data, ServiceLists* lists, uint32_t* interval) {
  const ListValue* list = AsArray(data);
  if (!list) return false;
  for (const Value& element : *list) {
    const DictionaryValue* object = element.AsDictionary();
    ServiceList service;
    if (object && ParseService(*object, interval, &service)) {
      (*lists)[service.serverId] = std::move(service);
    }
  }
  return true;
}

bool ParseUrlHostMap(const Value& data, UrlHostMap* map) {
  std::string text;
  if (data.GetAsString(&text)) {
    if (text.empty()) return true;
    const std::unique_ptr<Value> parsed = base::JSONReader::ReadWithComments(text);
    return parsed && !parsed->GetAsString(&text) && ParseUrlHostMap(*parsed, map);
  }
  const ListValue* list = AsArray(data);
  if (!list) return false;
  for (const Value& element : *list) {
    const DictionaryValue* object = element.AsDictionary();
    if (!object) continue;
    UrlHostEntry entry;
    Member(*object, "host_key").GetAsString(&entry.hostKey);
    entry.version = ParseUrlHostVersion(Member(*object, "version"));
    if (const ListValue* hosts = Member(*object, "url_hosts").AsList()) {
      for (const Value& host : *hosts) {
        const DictionaryValue* named = host.AsDictionary();
        std::string name;
        if (named && Member(*named, "url_host").GetAsString(&name)) {
          entry.urlHosts.push_back(std::move(name));
        }
      }
    }
    (*map)[entry.hostKey] = std::move(entry);
  }
  return true;
}

Value ServiceListsToJson(const ServiceLists& lists) {
  ListValue data;
  for (const auto& [id, service] : lists) {
    ListValue domains;
    for (const DomainAlias& alias : service.domains) {
      DictionaryValue object;
      object.SetString("url", alias.url);
      object.SetString("url_alias", alias.urlAlias);
      domains.Append(std::move(object));
    }
    ListValue list;
    for (const ServerGroup& group : service.groups) {
      DictionaryValue object;
      object.Set("address", GroupToJson(group));
      list.Append(std::move(object));
    }
    for (const auto& [domain, groups] : service.domainPlans) {
      list.Append(PlanToJson(domain, groups));
    }
    DictionaryValue object;
    object.SetString("serverid", std::to_string(id));
    object.SetString("version", std::to_string(service.version));
    object.Set("duration", UnsignedToJson(service.duration));
    object.Set("domains", std::move(domains));
    object.Set("list", std::move(list));
    data.Append(std::move(object));
  }
  return data;
}

Value UrlHostMapToJson(const UrlHostMap& map) {
  ListValue data;
  for (const auto& [key, entry] : map) {
    ListValue hosts;
    for (const std::string& host : entry.urlHosts) {
      DictionaryValue object;
      object.SetString("url_host", host);
      hosts.Append(std::move(object));
    }
    DictionaryValue object;
    object.SetString("host_key", key);
    object.Set("version", UnsignedToJson(entry.version));
    object.Set("url_hosts", std::move(hosts));
    data.Append(std::move(object));
  }
  return data;
}

}  // namespace zenmo_network::detail

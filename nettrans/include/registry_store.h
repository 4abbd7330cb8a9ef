// Where the network core keeps its few decisions from one run to the next. The
// user of the core implements the store.
#pragma once

#include "platform/win32/unknown.h"

// Takes one text from the store.
struct IStringSink : IUnknown {
  // Valid until the next call.
  virtual const char* GetString() = 0;
  virtual void SetString(const char* text) = 0;

 protected:
  ~IStringSink() = default;
};

// Keys, names and values are UTF-8 and never null.
struct IRegistryStore : IUnknown {
  virtual void SetValue(const char* key, const char* name, const char* value) = 0;
  // False, without a word to the sink, for a value that is missing or empty.
  virtual bool GetValue(const char* key, const char* name, IStringSink* sink) = 0;

 protected:
  ~IRegistryStore() = default;
};

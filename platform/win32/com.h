// Objects made by class id.
#pragma once

#include "platform/win32/unknown.h"

// What a library hands out for one of its classes.
struct IClassFactory : IUnknown {
  static constexpr IID kIid = GUID::Parse("00000001-0000-0000-C000-000000000046");

  virtual HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** out) = 0;
  virtual HRESULT LockServer(BOOL lock) = 0;

 protected:
  ~IClassFactory() = default;
};

// Counted for each thread: S_OK the first time, S_FALSE after that. Each
// success wants its CoUninitialize.
HRESULT CoInitialize(void* reserved);
void CoUninitialize();

// REGDB_E_CLASSNOTREG for a class that nobody has entered.
HRESULT CoCreateInstance(REFCLSID clsid, IUnknown* outer, REFIID iid, void** out);

// Enters a class for the library that this code is linked into:
//   static const RegisteredClass registered(CLSID_FilterGraph, &CreateFilterGraph);
using CreateObject = HRESULT(IUnknown* outer, REFIID iid, void** out);
struct RegisteredClass {
  RegisteredClass(REFCLSID clsid, CreateObject* create);
};

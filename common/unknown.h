// The base of every reference-counted object that crosses a library's border.
//
// An object counts its own references (the non-delegating face) and lets its
// owner answer for identity: itself, or the outer object that it is a part of.
//
//   class FileStream : public zenmo::Implements<ISourceStream> { ... };
//
//   auto stream = zenmo::Make<FileStream>(path);    // holds one reference
#pragma once

#include <atomic>
#include <utility>

#include "platform/base/ref_counted.h"
#include "platform/win32/unknown.h"

namespace zenmo {

class NonDelegatingUnknown {
 public:
  virtual HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) = 0;
  virtual ULONG NonDelegatingAddRef() = 0;
  virtual ULONG NonDelegatingRelease() = 0;
  virtual ~NonDelegatingUnknown() = default;
};

// Any thread may take and drop references. The last one to go destroys the
// object at once, on the thread that drops it.
class Unknown : public NonDelegatingUnknown {
 public:
  // An object that is a part of `outer` counts no reference on it.
  explicit Unknown(IUnknown* outer = nullptr);
  Unknown(const Unknown&) = delete;
  Unknown& operator=(const Unknown&) = delete;
  ~Unknown() override = default;

  // Answers IID_IUnknown only. Implements<> answers for the interfaces.
  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;
  ULONG NonDelegatingAddRef() override;
  ULONG NonDelegatingRelease() override;

  // The non-delegating face in the shape of an IUnknown: what the outer
  // object, or whoever created this one, holds.
  IUnknown* own_unknown() { return &own_unknown_; }

 protected:
  HRESULT OuterQueryInterface(REFIID iid, void** out) { return owner_->QueryInterface(iid, out); }
  ULONG OuterAddRef() { return owner_->AddRef(); }
  ULONG OuterRelease() { return owner_->Release(); }

 private:
  struct OwnUnknown final : IUnknown {
    explicit OwnUnknown(Unknown* object) : object(object) {}
    HRESULT QueryInterface(REFIID iid, void** out) override {
      return object->NonDelegatingQueryInterface(iid, out);
    }
    ULONG AddRef() override { return object->NonDelegatingAddRef(); }
    ULONG Release() override { return object->NonDelegatingRelease(); }
    Unknown* const object;
  };

  std::atomic<LONG> references_{0};
  IUnknown* const owner_;
  OwnUnknown own_unknown_{this};
};

// `Base` with the interfaces named, each found by its kIid in the order given.
// A class whose interfaces have parents of their own (IFoo2 : IFoo), or that
// answers for a member, overrides NonDelegatingQueryInterface, tests those ids
// with Answer and passes on the rest.
template <class Base, class... Interfaces>
class ImplementsOn : public Base, public Interfaces... {
 public:
  using Base::Base;

  HRESULT QueryInterface(REFIID iid, void** out) override {
    return this->OuterQueryInterface(iid, out);
  }
  ULONG AddRef() override { return this->OuterAddRef(); }
  ULONG Release() override { return this->OuterRelease(); }

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override {
    if (!out) return E_POINTER;
    *out = nullptr;
    if ((... || (iid == Interfaces::kIid && Answer<Interfaces>(this, out)))) return S_OK;
    return Base::NonDelegatingQueryInterface(iid, out);
  }

 protected:
  // Stores the face with a reference of its own.
  template <class Interface>
  static bool Answer(Interface* face, void** out) {
    face->AddRef();
    *out = face;
    return true;
  }
};

template <class... Interfaces>
using Implements = ImplementsOn<Unknown, Interfaces...>;

// A new object with the one reference that its receiver holds.
template <class T, class... Args>
scoped_refptr<T> Make(Args&&... args) {
  return scoped_refptr<T>(new T(std::forward<Args>(args)...));
}

// The face of another object that answers to Interface::kIid, or null.
template <class Interface, class Object>
scoped_refptr<Interface> Query(Object* object) {
  void* face = nullptr;
  if (!object || FAILED(object->QueryInterface(Interface::kIid, &face))) return nullptr;
  return scoped_refptr<Interface>::Adopt(static_cast<Interface*>(face));
}
template <class Interface, class Object>
scoped_refptr<Interface> Query(const scoped_refptr<Object>& object) {
  return Query<Interface>(object.get());
}

}  // namespace zenmo

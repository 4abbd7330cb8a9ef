// Functions to call later.
//
// A callback is a std::function; lambdas are one. Bind serves where a method
// and its arguments read better than a lambda:
//
//   base::Bind(&Loader::OnReply, scoped_refptr<Loader>(this), id)  keeps the loader
//   base::Bind(&Loader::OnReply, weak_factory_.GetWeakPtr(), id)   runs only while it lives
//   base::Bind(&Loader::OnReply, this, id)                         the caller sees to it
#pragma once

#include <functional>
#include <type_traits>
#include <utility>

#include "platform/base/weak_ptr.h"

namespace base {

template <class Signature>
using Callback = std::function<Signature>;
using Closure = Callback<void()>;

template <class Function, class... Bound>
auto Bind(Function function, Bound... bound) {
  return [function, ... bound = std::move(bound)](auto&&... rest) {
    return std::invoke(function, bound..., std::forward<decltype(rest)>(rest)...);
  };
}

template <class Method, class T, class... Bound>
auto Bind(Method method, WeakPtr<T> object, Bound... bound) {
  return [method, object = std::move(object), ... bound = std::move(bound)](auto&&... rest) {
    if (scoped_refptr<T> held = object.Lock()) {
      std::invoke(method, held.get(), bound..., std::forward<decltype(rest)>(rest)...);
    }
  };
}

}  // namespace base

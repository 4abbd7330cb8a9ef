#include "common/unknown.h"

#include <gtest/gtest.h>

namespace zenmo {
namespace {

struct IFoo : IUnknown {
  static constexpr IID kIid = GUID::Parse("11111111-0000-0000-0000-000000000001");
  virtual int Foo() = 0;
};
struct IBar : IUnknown {
  static constexpr IID kIid = GUID::Parse("11111111-0000-0000-0000-000000000002");
  virtual int Bar() = 0;
};

class Both : public Implements<IFoo, IBar> {
 public:
  explicit Both(int* destroyed, IUnknown* outer = nullptr)
      : ImplementsOn(outer), destroyed_(destroyed) {}
  ~Both() override {
    // As a member that refers back to the object does.
    scoped_refptr<IFoo> itself(this);
    ++*destroyed_;
  }
  int Foo() override { return 1; }
  int Bar() override { return 2; }

 private:
  int* const destroyed_;
};

TEST(Unknown, OneCountAndOneIdentityBehindAllFaces) {
  int destroyed = 0;
  Both* object = new Both(&destroyed);
  EXPECT_EQ(object->AddRef(), 1u);
  scoped_refptr<IBar> bar = Query<IBar>(object);
  ASSERT_TRUE(bar);
  EXPECT_EQ(bar->Bar(), 2);
  EXPECT_EQ(Query<IUnknown>(bar).get(), Query<IUnknown>(object).get());

  void* out = object;
  EXPECT_EQ(bar->QueryInterface(GUID::Parse("11111111-0000-0000-0000-000000000003"), &out),
            E_NOINTERFACE);
  EXPECT_EQ(out, nullptr);
  EXPECT_EQ(bar->QueryInterface(IFoo::kIid, nullptr), E_POINTER);

  EXPECT_EQ(static_cast<IFoo*>(object)->Release(), 1u);
  EXPECT_EQ(destroyed, 0);
  EXPECT_EQ(bar.Detach()->Release(), 0u);
  EXPECT_EQ(destroyed, 1);
}

class Outer : public Unknown {
 public:
  explicit Outer(int* destroyed) : inner_(new Both(destroyed, own_unknown())) {
    inner_->NonDelegatingAddRef();
  }
  ~Outer() override { inner_->NonDelegatingRelease(); }
  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override {
    if (iid == IFoo::kIid) return inner_->NonDelegatingQueryInterface(iid, out);
    return Unknown::NonDelegatingQueryInterface(iid, out);
  }

 private:
  Both* const inner_;
};

TEST(Unknown, AnAggregatedObjectAnswersAsItsOuterOne) {
  int destroyed = 0;
  scoped_refptr<IUnknown> outer((new Outer(&destroyed))->own_unknown());
  scoped_refptr<IFoo> foo = Query<IFoo>(outer);
  ASSERT_TRUE(foo);
  EXPECT_EQ(Query<IUnknown>(foo), outer);
  EXPECT_FALSE(Query<IBar>(foo));
  outer = nullptr;
  EXPECT_EQ(destroyed, 0);
  foo = nullptr;
  EXPECT_EQ(destroyed, 1);
}

}  // namespace
}  // namespace zenmo

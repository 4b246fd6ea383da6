// What ends the transaction of components, with a coordinator of the test's own.
#include "automation/transactions.h"
#include "script.h"

namespace {

struct counts {
    int contexts = 0, objects = 0, commits = 0, aborts = 0;
};

class context : public com::object<ITransactionContextEx> {
  public:
    explicit context(counts& told) : told_(told) { ++told_.contexts; }
    ~context() override { --told_.contexts; }

    HRESULT CreateInstance(const CLSID& id, const IID& interface, void** object) override {
        ++told_.objects;
        return CoCreateInstance(id, nullptr, CLSCTX_INPROC_SERVER, interface, object);
    }
    HRESULT Commit() override {
        ++told_.commits;
        return S_OK;
    }
    HRESULT Abort() override {
        ++told_.aborts;
        return E_FAIL;
    }

  private:
    counts& told_;
};

class factory : public com::object<IClassFactory> {
  public:
    explicit factory(counts& told) : told_(told) {}
    HRESULT CreateInstance(IUnknown*, const IID& interface, void** object) override {
        return com::make<context>(told_)->QueryInterface(interface, object);
    }
    HRESULT LockServer(std::int32_t) override { return S_OK; }

  private:
    counts& told_;
};

TEST(ComponentTransactions, EndAsTheirContextSays) {
    counts told;
    std::uint32_t number = 0;
    ASSERT_EQ(CoRegisterClassObject(CLSID_TransactionContextEx, com::make<factory>(told).get(),
                                    CLSCTX_INPROC_SERVER, 0, &number),
              S_OK);
    script_run(script_program("components/working.sru")).run_tests();
    EXPECT_EQ(CoRevokeClassObject(number), S_OK);
    EXPECT_EQ(told.contexts, 0);
    EXPECT_EQ(told.objects, 2);
    EXPECT_EQ(told.commits, 1);
    EXPECT_EQ(told.aborts, 1);
}

}  // namespace

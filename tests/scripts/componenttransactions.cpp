// How the common transaction of several components ends.
#include "../postgres.h"
#include "automation/transactions.h"
#include "com/com.h"
#include "comserver/callables.h"
#include "objmgr/serverhost.h"
#include "script.h"
#include "servedclass.h"
#include "win/utf8.h"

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

// Has two objects of a registered class, each with a session and a database connection of its own.
class SharedTransactions : public testing::Test {
  protected:
    SharedTransactions() {
        EXPECT_EQ(CoCreateInstance(CLSID_TransactionContextEx, nullptr, CLSCTX_INPROC_SERVER,
                                   ITransactionContextEx::id, context.receive()),
                  S_OK);
        begin();
    }
    void begin() {
        for (auto& each : objects)
            ASSERT_EQ(context->CreateInstance(*com::id_of(served_class::id), IDispatch::id, each.receive()),
                      S_OK);
    }
    static std::string ask(const com::reference<IDispatch>& object, const char16_t* name,
                           std::vector<com::variant> arguments) {
        DISPID id;
        EXPECT_EQ(object->GetIDsOfNames(GUID_NULL, &name, 1, 0, &id), S_OK);
        DISPPARAMS given{arguments.data(), nullptr, static_cast<std::uint32_t>(arguments.size()), 0};
        com::variant told;
        EXPECT_EQ(object->Invoke(id, GUID_NULL, 0, DISPATCH_METHOD, &given, &told, nullptr, nullptr), S_OK);
        return told.vt == VT_BSTR ? win::to_utf8(com::view(told.bstrVal)) : "no text";
    }
    static void call(const com::reference<IDispatch>& object, const char16_t* name,
                     std::vector<com::variant> arguments) {
        EXPECT_EQ(ask(object, name, std::move(arguments)), "");
    }
    static void call_and_fail(const com::reference<IDispatch>& object, const char16_t* name) {
        DISPID id;
        EXPECT_EQ(object->GetIDsOfNames(GUID_NULL, &name, 1, 0, &id), S_OK);
        DISPPARAMS nothing{};
        EXPECT_TRUE(
            FAILED(object->Invoke(id, GUID_NULL, 0, DISPATCH_METHOD, &nothing, nullptr, nullptr, nullptr)));
    }
    void book(std::int32_t one, std::int32_t other) const {
        call(objects[0], u"book", {one});
        call(objects[1], u"book", {other});
    }
    int booked() const { return counted(u"select count(*) from booked"); }
    int counted(const char16_t* query) const {
        shr::db::connection connection;
        EXPECT_TRUE(connection.open(login));
        shr::db::statement counting(connection);
        shr::db::value count{shr::db::type::int64};
        EXPECT_TRUE(counting.execute(query));
        EXPECT_TRUE(counting.fetch({&count, 1}));
        return static_cast<int>(count.integer);
    }

    const shr::db::settings login = postgres_server::shared().new_database();
    const script_program program{"served/booking", {{"@CONNECTION@", connection_lines(login)}}};
    const served_class seat{u"seat", program.library()};
    com::reference<ITransactionContextEx> context;
    com::reference<IDispatch> objects[2];
};

TEST_F(SharedTransactions, KeepAllOrNothing) {
    call(objects[0], u"prepare", {});
    call(objects[0], u"looks_for", {u"seat.sru"});
    EXPECT_EQ(context->Commit(), S_OK);

    begin();
    book(1, 2);
    EXPECT_EQ(context->Commit(), S_OK);
    EXPECT_EQ(booked(), 2);

    begin();
    book(3, 4);
    EXPECT_EQ(context->Abort(), S_OK);
    EXPECT_EQ(booked(), 2);

    begin();
    book(5, 6);
    server_host::of_hosted(comserver::session_behind(*objects[1])).vote(false, true);
    EXPECT_EQ(context->Commit(), E_FAIL);
    EXPECT_EQ(booked(), 2);

    // The database refuses the first object's row at the commit.
    begin();
    book(1, 7);
    EXPECT_EQ(context->Commit(), E_FAIL);
    EXPECT_EQ(booked(), 2);

    for (const char16_t* const way : {u"statement", u"gridlet", u"connect"}) {
        begin();
        book(8, 9);
        EXPECT_NE(ask(objects[0], u"refused", {way}), "");
        EXPECT_EQ(context->Commit(), E_FAIL) << win::to_utf8(way);
        EXPECT_EQ(booked(), 2);
    }

    begin();
    book(8, 9);
    call_and_fail(objects[0], u"stumble");
    EXPECT_EQ(context->Commit(), E_FAIL);
    EXPECT_EQ(booked(), 2);

    // An object can't commit its own part alone.
    begin();
    book(8, 9);
    EXPECT_NE(ask(objects[0], u"refused", {u"commit"}), "");
    EXPECT_EQ(context->Abort(), S_OK);
    EXPECT_EQ(booked(), 2);
}

TEST_F(SharedTransactions, FollowEachOther) {
    call(objects[0], u"prepare", {});
    EXPECT_EQ(context->Commit(), S_OK);
    std::int32_t number = 0;
    int kept = 0;
    for (const std::vector<const char16_t*>& before : std::initializer_list<std::vector<const char16_t*>>{
             {}, {u"connects"}, {u"disconnects", u"connects"}})
        for (const std::string end : {"commit", "abort", "statement", "commit", "error", "commit"}) {
            for (const auto& each : objects) {
                for (const char16_t* const step : before) call(each, step, {});
                call(each, u"book", {++number});
            }
            const bool fails = end == "statement" || end == "error";
            if (end == "statement") ask(objects[0], u"refused", {u"statement"});
            if (end == "error") call_and_fail(objects[1], u"stumble");
            EXPECT_EQ(end == "abort" ? context->Abort() : context->Commit(), fails ? E_FAIL : S_OK) << end;
            kept += end == "commit" ? 2 : 0;
            EXPECT_EQ(booked(), kept) << end << " after " << before.size();
        }
}

// Objects that the client has released end with the transaction, so they don't pile up.
TEST_F(SharedTransactions, LetGoWhatNobodyUses) {
    const auto left = [this] { return counted(u"select count(*) from left_seats"); };
    call(objects[0], u"prepare", {});
    EXPECT_EQ(context->Commit(), S_OK);
    book(1, 2);
    objects[0] = {};
    EXPECT_EQ(left(), 0);
    EXPECT_EQ(context->Commit(), S_OK);
    EXPECT_EQ(booked(), 2);
    EXPECT_EQ(left(), 1);
    context = {};
    EXPECT_EQ(left(), 2);
}

TEST_F(SharedTransactions, AreEndedByScripts) {
    call(objects[0], u"prepare", {});
    EXPECT_EQ(context->Commit(), S_OK);
    script_run(script_program("served/bookings.sru", {{"@CLASS@", win::to_utf8(served_class::id)}}))
        .run_tests();
    EXPECT_EQ(booked(), 2);
}

}  // namespace

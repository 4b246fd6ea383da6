// A client that knows nothing but the component's interface. Takes ADDRESS [ORB options] and prints "done",
// or what is not as it should be.
#include <cstdio>
#include <cstring>
#include <string>

#include "shopclient.hh"

namespace {

int faults = 0;
void check(bool is_right, const char* what) {
    if (is_right) return;
    std::printf("wrong: %s\n", what);
    ++faults;
}
#define CHECK(condition) check(condition, #condition)

shop::Decimal bytes(const char* text) {
    shop::Decimal made;
    made.length(std::strlen(text));
    std::memcpy(made.get_buffer(), text, made.length());
    return made;
}
std::string text_of(const _CORBA_Unbounded_Sequence_Octet& value) {
    return {reinterpret_cast<const char*>(value.get_buffer()), value.length()};
}

void call(shop::worker_ptr worker) {
    CHECK(worker->add__LLL(2, 3) == 5);
    CORBA::String_var joined = worker->add__SSS("K\xC3\xA4se ", "5 \xE2\x82\xAC");
    CHECK(!std::strcmp(joined, "K\xC3\xA4se 5 \xE2\x82\xAC"));
    const shop::short_list_2_3 table = {{11, 12, 13}, {21, 22, 23}};
    CORBA::String_var told = worker->tell_table(table);
    CHECK(!std::strcmp(told, "11 12 13 21 22 23 "));

    worker->count(5);
    worker->OVEVT_poked(2);
    CHECK(worker->count() == 7);
    shop::short_list_2_3 grid = {{1, 2, 3}, {4, 5, 6}};
    worker->table(grid);
    shop::short_list_2_3_var back = worker->table();
    CHECK(back[0][2] == 3 && back[1][0] == 4);

    shop::point given;
    given.x = 5;
    given.y = 0.5;
    given.label = "here";
    given.steps.length(2);
    given.steps[0] = 1;
    given.steps[1] = -2;
    given.days[0] = 0;
    given.days[1] = 61398;
    shop::point_list others;
    shop::point_var turned = worker->mirror(given, others);
    CHECK(turned->x == -5 && turned->y == 0.5 && turned->steps.length() == 2 && turned->steps[1] == -2);
    CHECK(others.length() == 1 && others[0].x == 5 && others[0].days[1] == 61398);

    CORBA::Long length = 0;
    shop::string_list_var words;
    worker->measure("four", length, words.out());
    CHECK(length == 4 && words->length() == 1 && !std::strcmp(words[0u], "four0"));

    shop::Decimal number = bytes("12.50");
    shop::Decimal_var old = worker->swap_decimal(number, bytes("-0.001"));
    CHECK(text_of(old) == "12.50" && text_of(number) == "-0.001");
    shop::DateTime moment{61398, 0.25};
    const shop::DateTime before = worker->swap_datetime(moment, {0, 0.5});
    CHECK(before.day == 61398 && before.part == 0.25 && moment.day == 0 && moment.part == 0.5);
    CORBA::Long status = 1;
    CHECK(worker->swap_tracestatus(status, 2) == 1 && status == 2);

    const TabularResults::ResultSet_var report = worker->report(2);
    const auto& columns = report->columns;
    CHECK(report->rows == 3 && columns.length() > 3 && columns[1].decimals.length() == 3);
    CHECK(!std::strcmp(columns[0].texts[0], "K\xC3\xA4se \xE2\x82\xAC") && !columns[0].nulls[0]);
    CHECK(text_of(columns[1].decimals[1]) == "-1.25" && columns[2].nulls[2]);
    const CORBA::String_var told_back = worker->told_by(report);
    CHECK(std::strstr(told_back, "K\xC3\xA4se \xE2\x82\xAC") && std::strstr(told_back, "-1.25"));

    try {
        worker->take("tea", 4);
        CHECK(!"an exception");
    } catch (const shop::empty_shelf& thrown) {
        CHECK(!std::strcmp(thrown.dish, "tea") && thrown.left == 3);
    }
    try {
        worker->complain("one; two");
        CHECK(!"an exception");
    } catch (const Rbx::OVUserException& thrown) {
        CHECK(!std::strncmp(thrown.text, "one; two;1234;", 14));
    }
}

}  // namespace

int main(int count, char** arguments) try {
    CORBA::ORB_var orb = CORBA::ORB_init(count, arguments);
    const std::string server = "corbaloc::1.2@" + std::string(arguments[1]);
    CORBA::Object_var found = orb->string_to_object((server + "/SessionManager").c_str());
    SessionManager::Manager_var manager = SessionManager::Manager::_narrow(found);
    try {
        SessionManager::Session_var refused = manager->createSession("thief", "");
        CHECK(!"a refusal");
    } catch (const CORBA::NO_PERMISSION&) {
    }
    SessionManager::Session_var session = manager->createSession("bert", "");
    CORBA::Object_var home = session->lookup("shop/worker"),
                      by_name = orb->string_to_object((server + "/shop/worker").c_str());
    for (CORBA::Object_ptr each : {home.in(), by_name.in()}) {
        SessionManager::Factory_var factory = SessionManager::Factory::_narrow(each);
        CORBA::Object_var made = factory->create();
        shop::worker_var worker = shop::worker::_narrow(made);
        call(worker);
        worker->remove();
        try {
            worker->count();
            CHECK(!"an end");
        } catch (const CORBA::OBJECT_NOT_EXIST&) {
        }
    }
    if (!faults) std::puts("done");
    return faults;
} catch (const CORBA::Exception& thrown) {
    std::printf("%s\n", thrown._name());
    return 1;
}

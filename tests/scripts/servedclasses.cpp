// Classes of a program as others call them: scripts in the same program and over the bus, and programs in
// other languages. The bus starts the server.
#include <algorithm>
#include <fstream>

#include "../testbus.h"
#include "com/com.h"
#include "com/registry.h"
#include "script.h"
#include "win/registry.h"
#include "win/utf8.h"

namespace {

using com::reference, com::variant;

// What the program prints; "(7) " before it says that it failed with 7.
std::string run(std::vector<std::string> command) {
    const auto started =
        shr::watched_program::start({std::move(command), {}, "", {STDOUT_FILENO, STDERR_FILENO}});
    if (!started) return "not started";
    const int code = started->wait()->code;
    const std::string told = started->read_rest(STDOUT_FILENO) + started->read_rest(STDERR_FILENO);
    return code == 0 ? told : '(' + std::to_string(code) + ") " + told;
}

std::string ovcom() { return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "ovcom"; }

variant call(IDispatch& object, const char16_t* name, std::vector<variant> arguments,
             std::uint16_t flags = DISPATCH_METHOD) {
    DISPID id;
    EXPECT_EQ(object.GetIDsOfNames(GUID_NULL, &name, 1, 0, &id), S_OK) << win::to_utf8(name);
    std::ranges::reverse(arguments);
    DISPPARAMS given{arguments.data(), nullptr, static_cast<std::uint32_t>(arguments.size()), 0};
    variant result;
    EXPECT_EQ(object.Invoke(id, GUID_NULL, 0, flags, &given, &result, nullptr, nullptr), S_OK)
        << win::to_utf8(name);
    return result;
}

constexpr const char16_t* order_id = u"{0C0DE001-1234-4321-8001-0203040506AA}";

class ServedClasses : public testing::Test {
  protected:
    ServedClasses() {
        setenv("ORVANT_REGISTRY", (folder.path() / "registry").c_str(), 1);
        com::thread_use::begin();
        reference<IDispatch> application;
        CLSID id;
        EXPECT_EQ(CLSIDFromProgID(u"Orvant.Application", &id), S_OK);
        EXPECT_EQ(CoCreateInstance(id, nullptr, CLSCTX_INPROC_SERVER, IDispatch::id, application.receive()),
                  S_OK);
        call(*application, u"LibraryList", {variant(std::u16string_view(program.library().u16string()))},
             DISPATCH_PROPERTYPUT);
        EXPECT_EQ(call(*application, u"GenerateRegFile",
                       {variant(order_id), variant(u"order"), variant(u"Shop.Order"), variant(1), variant(0),
                        variant(u"An \"order\" of the shop"), variant(std::u16string_view(text.u16string()))})
                      .lVal,
                  0);
        EXPECT_EQ(run({ovcom(), "register", text}), "");
    }
    ~ServedClasses() override {
        EXPECT_EQ(run({ovcom(), "unregister", text}), "");
        EXPECT_TRUE(RegEnumKeyExW(HKEY_CLASSES_ROOT)->empty());
        com::thread_use::end();
        unsetenv("ORVANT_REGISTRY");
    }

    static std::string gdbus(const std::string& method, std::vector<std::string> arguments) {
        std::vector<std::string> command{"gdbus",      "call",         "--session",     "--dest",
                                         "Shop.Order", "--timeout=20", "--object-path", "/Shop/Order",
                                         "--method",   method};
        for (std::string& each : arguments) command.push_back(std::move(each));
        return run(command);
    }

    test_bus& bus = test_bus::shared();
    const temporary_folder folder;
    const std::filesystem::path text = folder.path() / "order.reg";
    const script_program program{"served/order.sru"};
};

TEST_F(ServedClasses, AnswerScriptsInTheirOwnProgram) {
    script_program("served/caller.sru", {{"@CONNECT@", "newobject(\"Shop.Order\")"}, {"@MISFIT@", "35"}})
        .run();
}

TEST_F(ServedClasses, AnswerScriptsOverTheBus) {
    script_program("served/caller.sru",
                   {{"@CONNECT@", "openobject(\"dbus:Shop.Order/Shop/Order\")"}, {"@MISFIT@", "33"}})
        .run();
}

TEST_F(ServedClasses, AnswerProgramsInOtherLanguages) {
    EXPECT_EQ(gdbus("Shop.Order.add", {"2", "3"}), "(5,)\n");
    EXPECT_EQ(gdbus("Shop.Order.price_" + std::string("0"), {}).substr(0, 4), "(1) ");
    EXPECT_EQ(run({"busctl", "--user", "call", "Shop.Order", "/Shop/Order", "Shop.Order", "split", "ssi",
                   "tea", "", "0"}),
              "isi 4 \"t\" 3\n");
    EXPECT_EQ(
        run({"/usr/bin/python3", test_data("/bus/caller.py")}),
        "5 4 t 3\n"
        "1 2 3 Grüße b'ab' 2026-12-28\n"
        "Ada 9 [[1, 3, 5], [2, 4, 6]]\n"
        "Grace\n"
        "org.orvant.Error.dividebyzeroerror org.orvant.Error.Null org.freedesktop.DBus.Error.UnknownMethod\n"
        "org.freedesktop.DBus.Error.UnknownProperty\n"
        "org.freedesktop.DBus.Error.PropertyReadOnly\n"
        "org.freedesktop.DBus.Error.PropertyReadOnly\n");
}

}  // namespace

// Classes of a program as others call them: scripts in the same program and over the bus, and programs in
// other languages. The bus starts the server.
#include <algorithm>
#include <future>
#include <thread>

#include "../testbus.h"
#include "automation/dispatcher.h"
#include "com/com.h"
#include "com/publishing.h"
#include "com/recordset.h"
#include "com/registry.h"
#include "componenthosts.h"
#include "comserver.h"
#include "engine/engine.h"
#include "engine/runstate.h"
#include "orvantapplication.h"
#include "script.h"
#include "win/registry.h"
#include "win/utf8.h"

namespace {

using com::reference, com::variant;

// Returns what the program prints, behind "(7) " when its exit code is 7.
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
        build("first");
        CLSID id;
        EXPECT_EQ(CLSIDFromProgID(u"Orvant.Application", &id), S_OK);
        EXPECT_EQ(CoCreateInstance(id, nullptr, CLSCTX_INPROC_SERVER, IDispatch::id, application.receive()),
                  S_OK);
        call(*application, u"LibraryList", {variant(u"order.ovl")}, DISPATCH_PROPERTYPUT);
        const std::u16string file = text.u16string();
        EXPECT_EQ(call(*application, u"GenerateRegFile",
                       {variant(order_id), variant(u"order"), variant(u"Shop.Order"), variant(1), variant(0),
                        variant(description), variant(std::u16string_view(file))})
                      .lVal,
                  0);
        EXPECT_EQ(run({ovcom(), "register", text}), "");
        EXPECT_EQ(com::registered_text(u"Shop.Order"), description);
    }
    ~ServedClasses() override {
        EXPECT_EQ(run({ovcom(), "unregister", text}), "");
        EXPECT_TRUE(RegEnumKeyExW(HKEY_CLASSES_ROOT)->empty());
        EXPECT_FALSE(exists(service_file));
        com::thread_use::end();
        unsetenv("ORVANT_REGISTRY");
    }

    // Builds a version of the library, and puts it in place as a new file.
    void build(const std::string& version) const {
        const script_program program("served/order.sru", {{"@VERSION@", version}});
        copy_file(program.library(), folder.path() / "new");
        rename(folder.path() / "new", folder.path() / "order.ovl");
    }

    static std::string gdbus(const std::string& method, std::vector<std::string> arguments = {}) {
        std::vector<std::string> command{"gdbus",      "call",          "--session",     "--dest",
                                         "Shop.Order", "--timeout=200", "--object-path", "/Shop/Order",
                                         "--method",   method};
        for (std::string& each : arguments) command.push_back(std::move(each));
        return run(command);
    }
    static std::string python(const char* script) { return run({"/usr/bin/python3", test_data(script)}); }

    static constexpr const char16_t* description = u"An \"order\" of the \\shop, Παραγγελία";
    reference<IDispatch> application;
    test_bus& bus = test_bus::shared();
    const temporary_folder folder;
    const std::filesystem::path text = folder.path() / "order.reg",
                                service_file = test_bus::services() / "Shop.Order.service";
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

TEST_F(ServedClasses, AreCalledInTheirOwnProgramAsScriptsCallThem) {
    script_program("served/near.sru").run();
}

TEST_F(ServedClasses, AnswerProgramsInOtherLanguages) {
    EXPECT_EQ(gdbus("Shop.Order.add", {"2", "3"}), "(5,)\n");
    EXPECT_EQ(run({"busctl", "--user", "call", "Shop.Order", "/Shop/Order", "Shop.Order", "split", "ssi",
                   "tea", "", "0"}),
              "isi 4 \"t\" 3\n");
    EXPECT_EQ(
        python("/bus/caller.py"),
        "5 4 t 3\n"
        "1 2 3 Grüße b'ab' 2026-12-28\n"
        "Ada 9 [[1, 3, 5], [2, 4, 6]]\n"
        "Grace\n"
        "org.orvant.Error.dividebyzeroerror org.orvant.Error.Null org.freedesktop.DBus.Error.UnknownMethod\n"
        "org.freedesktop.DBus.Error.UnknownProperty\n"
        "org.freedesktop.DBus.Error.PropertyReadOnly\n"
        "org.freedesktop.DBus.Error.PropertyReadOnly\n"
        "org.orvant.Error.NoObject nobody\n");
}

// A call may also change properties of other objects, which clients have cached.
TEST_F(ServedClasses, TellWhatHasChangedToThoseWhoKeepIt) {
    EXPECT_EQ(python("/bus/keptvalues.py"), "count_for other.number = 8\ncount first.number = 8\nversion\n");
}

// The declared type decides whether the date, the time or both are written.
TEST_F(ServedClasses, WriteMomentsAsTheyAreDeclared) {
    const std::pair<const char*, const char*> cases[] = {{"datetime", "2026-12-31T00:00:00"},
                                                         {"datetime", "1899-12-30T10:11:12.5"},
                                                         {"date", "1899-12-30"},
                                                         {"time", "10:11:12.000001"}};
    for (const auto& [type, text] : cases)
        EXPECT_EQ(gdbus(std::string("Shop.Order.echo_") + type, {text}), "('" + std::string(text) + "',)\n");
}

// The bus has no null, and other programs couldn't call a record set.
TEST_F(ServedClasses, RefuseWhatTheBusHasNoFormFor) {
    const std::string reason = "NullAmongResults: A null can't be sent: one";
    EXPECT_NE(gdbus("Shop.Order.empty", {"5", "tea"}).find(reason), std::string::npos);
    EXPECT_NE(gdbus("Shop.Order.forget", {"5"}).find(reason), std::string::npos);
    reference<IDispatch> order, records;
    ASSERT_EQ(CoGetObject(u"dbus:Shop.Order/Shop/Order", nullptr, IDispatch::id, order.receive()), S_OK);
    ASSERT_EQ(
        CoCreateInstance(CLSID_Recordset, nullptr, CLSCTX_INPROC_SERVER, IDispatch::id, records.receive()),
        S_OK);
    DISPID echo;
    const char16_t* const name = u"echo_any";
    ASSERT_EQ(order->GetIDsOfNames(GUID_NULL, &name, 1, 0, &echo), S_OK);
    variant argument(records.get());
    DISPPARAMS given{&argument, nullptr, 1, 0};
    EXPECT_EQ(order->Invoke(echo, GUID_NULL, 0, DISPATCH_METHOD, &given, nullptr, nullptr, nullptr),
              DISP_E_TYPEMISMATCH);
}

// A client in C is generated and compiled from the description of the class alone.
TEST_F(ServedClasses, TellCompilersTheirMembers) {
    const std::string source = folder.path() / "client.c", library = folder.path() / "order.tlb";
    call(*application, u"LibraryList",
         {variant(std::u16string_view((folder.path() / "order.ovl").u16string()))}, DISPATCH_PROPERTYPUT);
    const auto generate = [&](const char16_t* description) {
        return call(*application, u"GenerateTypeLib",
                    {variant(order_id), variant(u"order"), variant(u"Shop.Order"), variant(0), variant(1),
                     variant(0), variant(description), variant(12), variant(u"order.html"), variant(order_id),
                     variant(std::u16string_view(win::from_utf8(library))),
                     variant(std::u16string_view(text.u16string()))})
            .lVal;
    };
    EXPECT_EQ(generate(u"An order\nof tea"), -36);
    EXPECT_FALSE(std::filesystem::exists(library));
    EXPECT_EQ(generate(u"An order"), 0);
    EXPECT_EQ(
        run({"gdbus-codegen", "--output-directory", folder.path(), "--generate-c-code", "order", library}),
        "");
    write_file(source,
               "#include <stdio.h>\n#include \"order.c\"\nint main(void) {\n"
               "ShopOrder* order = shop_order_proxy_new_for_bus_sync(G_BUS_TYPE_SESSION, 0, \"Shop.Order\", "
               "\"/Shop/Order\", NULL, NULL);\ngint sum;\n"
               "shop_order_call_add_sync(order, 2, 3, &sum, NULL, NULL);\nprintf(\"%d\\n\", sum);\n"
               "printf(\"%d \", shop_order_get_number(order));\n"
               "shop_order_call_count_sync(order, 2, NULL, NULL);\n"
               "while (g_main_context_iteration(NULL, FALSE)) {}\n"
               "printf(\"%d\\n\", shop_order_get_number(order));\n}\n");
    EXPECT_EQ(run({"sh", "-c",
                   "gcc " + source + " $(pkg-config --cflags --libs gio-2.0 gio-unix-2.0) -o " + source +
                       ".out && " + source + ".out"}),
              "5\n7 9\n");

    // A client in this process finds the class in its type library by the id.
    reference<ITypeLib> told;
    reference<ITypeInfo> its_class;
    reference<IDispatch> made;
    ASSERT_EQ(LoadTypeLib(win::from_utf8(library).c_str(), told.receive()), S_OK);
    ASSERT_EQ(told->GetTypeInfoOfGuid(*com::id_of(order_id), its_class.receive()), S_OK);
    com::bstr about, help;
    std::uint32_t page = 0;
    EXPECT_EQ(told->GetDocumentation(-1, nullptr, about.receive(), &page, help.receive()), S_OK);
    EXPECT_EQ(about.view(), u"An order");
    EXPECT_EQ(page, 12U);
    EXPECT_EQ(help.view(), u"order.html");
    ASSERT_EQ(its_class->CreateInstance(nullptr, IDispatch::id, made.receive()), S_OK);
    EXPECT_EQ(call(*made, u"add", {variant(2), variant(3)}).lVal, 5);
}

// Programs in C++ call the application object in their own process by its vtable.
TEST_F(ServedClasses, AreMadeByCallsByPosition) {
    const auto orvant = application.as<IOrvantApplication>();
    ASSERT_TRUE(orvant);
    com::bstr libraries, id;
    orvant->put_LibraryList((folder.path() / "order.ovl").u16string().c_str());
    *libraries.receive() = orvant->get_LibraryList();
    EXPECT_TRUE(libraries.view().ends_with(u"/order.ovl"));
    const auto made = reference<IDispatch>::taken(orvant->CreateObject(u"order"));
    ASSERT_TRUE(made);
    EXPECT_EQ(call(*made, u"add", {variant(2), variant(3)}).lVal, 5);
    EXPECT_FALSE(orvant->CreateObject(u"nothing"));
    EXPECT_EQ(orvant->GenerateGUID(id.receive()), 0);
    EXPECT_TRUE(com::id_of(id.view()));
    std::int32_t major = 0;
    float version = 0;
    EXPECT_EQ(orvant->GetVersionInfo(&major, nullptr, nullptr, nullptr, nullptr), S_OK);
    EXPECT_EQ(orvant->get_Version(&version), S_OK);
    EXPECT_EQ(static_cast<std::int32_t>(version), major);
    EXPECT_EQ(call(*application, u"Version", {}, DISPATCH_PROPERTYGET).fltVal, version);
}

// A class that was built anew serves the next caller. A caller that has an object keeps the former class.
TEST_F(ServedClasses, AreReplacedForNewCallers) {
    reference<IDispatch> kept;
    ASSERT_EQ(CoGetObject(u"dbus:Shop.Order/Shop/Order", nullptr, IDispatch::id, kept.receive()), S_OK);
    EXPECT_EQ(com::view(call(*kept, u"version", {}).bstrVal), u"first");
    build("second");
    EXPECT_EQ(run({ovcom(), "register", text}), "");
    EXPECT_EQ(gdbus("Shop.Order.version"), "('second',)\n");
    EXPECT_EQ(com::view(call(*kept, u"version", {}).bstrVal), u"first");
}

TEST_F(ServedClasses, KeepNobodyWaitingForAnother) {
    EXPECT_EQ(gdbus("Shop.Order.version"), "('first',)\n");
    const auto longer = std::async(std::launch::async, [] { return gdbus("Shop.Order.wait", {"5000"}); });
    EXPECT_EQ(gdbus("Shop.Order.version"), "('first',)\n");
    EXPECT_EQ(longer.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
}

TEST_F(ServedClasses, EndTheirObjectsWithTheCaller) {
    EXPECT_EQ(python("/bus/crowd.py"), "the same\n");
    const auto threads = [&] {
        const std::string told =
            run({"busctl", "--user", "call", "org.freedesktop.DBus", "/org/freedesktop/DBus",
                 "org.freedesktop.DBus", "GetConnectionUnixProcessID", "s", "Shop.Order"});
        const std::string server = told.substr(2, told.find('\n') - 2);  // the answer is "u NUMBER"
        return std::distance(std::filesystem::directory_iterator("/proc/" + server + "/task"), {});
    };
    const auto holder = bus.start("leaving.py");  // has 21 objects, each with a thread
    const auto held = threads();
    holder->stop();
    for (int i = 0; i < 1200 && threads() > held - 21; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_LE(threads(), held - 21);
}

// A call that needs more memory than there can be fails, and does no harm to other callers.
TEST_F(ServedClasses, OutliveAGreedyCaller) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer ends a program that gets no memory";
#endif
    EXPECT_EQ(python("/bus/greedy.py"), "org.freedesktop.DBus.Error.LimitsExceeded\n5\n");
}

// A call that is damaged, or not meant for the object, gets an error, and the server goes on.
TEST_F(ServedClasses, SurviveWhateverArrives) {
    const std::vector<std::string> calls[] = {
        {"/Shop/Order", "Shop.Order", "add", "i", "1"},
        {"/Shop/Order", "Shop.Order", "add", "ss", "a", "b"},
        {"/Shop/Order", "Shop.Order", "triggerevent", "s", "changed"},
        {"/Shop/Order", "Shop.Order", "hidden"},
        {"/Shop/Order", "Shop.Other", "add", "ii", "1", "2"},
        {"/Shop/Order", "org.orvant.Object", "Release"},
        {"/Shop/Other", "org.orvant.Class", "New"},
        {"/org/orvant/objects/_1_1/1", "Shop.Order", "version"},
        {"/Shop/Order", "Shop.Order", "echo_object", "o", "/org/orvant/objects/_1_1/1"},
        {"/Shop/Order", "org.freedesktop.DBus.Properties", "Set", "ssv", "Shop.Order", "table", "as", "1",
         "a"},
        {"/Shop/Order", "org.freedesktop.DBus.Properties", "Get", "s", "Shop.Order"},
    };
    for (const auto& each : calls) {
        std::vector<std::string> command{"busctl", "--user", "call", "Shop.Order"};
        command.insert(command.end(), each.begin(), each.end());
        EXPECT_TRUE(run(command).starts_with("(1) ")) << each[1] << '.' << each[2];
    }
    EXPECT_EQ(gdbus("Shop.Order.add", {"2", "3"}), "(5,)\n");
}

// The second call releases the first one's result, whose destructor runs scripts. Its own result must stay.
TEST_F(ServedClasses, AnswerAfterTheyHaveGivenAnObject) {
    call(*application, u"LibraryList",
         {variant(std::u16string_view((folder.path() / "order.ovl").u16string()))}, DISPATCH_PROPERTYPUT);
    const variant made = call(*application, u"CreateObject", {variant(u"order")});
    ASSERT_EQ(made.vt, VT_DISPATCH);
    IDispatch& order = *made.pdispVal;
    EXPECT_EQ(call(order, u"echo_any", {variant(application.get())}).vt, VT_DISPATCH);
    EXPECT_EQ(com::view(call(order, u"echo_string", {variant(u"tea")}).bstrVal), u"tea");
}

// A host that has a session calls its objects directly, without a registered class.
TEST(ComponentHosts, CallObjectsOfTheirSession) {
    const script_program program("served/order.sru");
    script_run run(program);
    variant arguments = variant::taken(SafeArrayCreateVector(VT_VARIANT, 0, 4)), result, none;
    auto* const all = static_cast<VARIANT*>(arguments.parray->pvData);
    all[0] = variant(u"tea").release();
    all[1] = variant(u"").release();
    all[2] = variant(0).release();
    EXPECT_EQ(OVOLE_InvokeOVFunction(run.session(), run.object(), 0, 0, u"split", 3, &arguments, &result),
              S_OK);
    EXPECT_EQ(result.lVal, 4);
    EXPECT_EQ(com::view(all[1].bstrVal), u"t");
    EXPECT_EQ(all[2].lVal, 3);
    EXPECT_EQ(OVOLE_InvokeOVFunction(run.session(), run.object(), 0, 0, u"version", 0, &none, &result), S_OK);
    EXPECT_EQ(OVOLE_InvokeOVFunction(run.session(), run.object(), 0, 0, u"split", 3, &none, &result),
              DISP_E_EXCEPTION);
    com::exception told;
    EXPECT_EQ(OVROI_PopulateOLEException(nullptr, &told, u"till", 7), DISP_E_EXCEPTION);
    EXPECT_EQ(com::view(told.bstrSource), u"till");
    EXPECT_EQ(com::view(told.bstrDescription), u"No method was found matching the name and argument list.");
    EXPECT_EQ(OVOLE_SetSecureMode(run.session(), 1), 0xFFFFFF9F);
    EXPECT_EQ(OVOLE_SetSecureMode(run.session(), 0), 0u);
}

// The host hears of errors that no script handles, and passes its own objects to scripts.
TEST(ComponentHosts, ShareObjectsAndErrors) {
    const script_program program("served/order.sru");
    script_run run(program);
    static std::uint32_t told;
    told = 0;
    const ole_error_hook former = OVOLE_AccessErrCallBack(run.session(), nullptr, 0);
    const ole_error_hook hook = [](const rt_error_record* error, std::uint32_t* answer,
                                   std::uint32_t* action) {
        told = error->number;
        *answer = 0;
        *action = 1;
    };
    EXPECT_EQ(OVOLE_AccessErrCallBack(run.session(), hook, 1), nullptr);
    EXPECT_EQ(OVOLE_AccessErrCallBack(run.session(), nullptr, 0), hook);
    rt_user_error(run.session(), 7, u"The till is open", 0);
    EXPECT_EQ(told, 7u);
    OVOLE_AccessErrCallBack(run.session(), former, 1);

    reference<IDispatch> records;
    ASSERT_EQ(
        CoCreateInstance(CLSID_Recordset, nullptr, CLSCTX_INPROC_SERVER, IDispatch::id, records.receive()),
        S_OK);
    OB_OBJECT* host = nullptr;
    ASSERT_EQ(OVOLE_CreateHostObject(run.session(), &host, records.get()), S_OK);
    EXPECT_EQ(automation::dispatcher_of(run.session(), host)->interface(), records.get());
}

TEST(ComponentHosts, FindApplicationsInLibraries) {
    const script_program program("extensions/served");
    script_run run(program);
    const std::u16string library = program.library().u16string();
    const char16_t* const names[] = {u"nobody", u"served"};
    EXPECT_EQ(OVOLE_ObGlobalRefInLib(run.session(), library.c_str(), names, 1), 0u);
    EXPECT_EQ(OVOLE_ObGlobalRefInLib(run.session(), library.c_str(), names, 2), 1u);
}

TEST(ComponentHosts, GetTheSameFactoryAgain) {
    void *first = nullptr, *second = nullptr;
    EXPECT_EQ(DllGetClassObject(CLSID_Application, IClassFactory::id, &first), S_OK);
    EXPECT_EQ(DllGetClassObject(CLSID_Application, IClassFactory::id, &second), S_OK);
    EXPECT_EQ(first, second);
    const auto one = reference<IClassFactory>::taken(static_cast<IClassFactory*>(first)),
               other = reference<IClassFactory>::taken(static_cast<IClassFactory*>(second));
}

TEST(ComponentHosts, RegisterTheProduct) {
    const temporary_folder folder;
    test_bus::shared();
    setenv("ORVANT_REGISTRY", (folder.path() / "registry").c_str(), 1);
    EXPECT_EQ(OVROI_OLEUpdateRegistry(nullptr, u"E:\\RT", nullptr, nullptr, 0), -1);
    EXPECT_TRUE(RegEnumKeyExW(HKEY_CLASSES_ROOT)->empty());
    EXPECT_EQ(OVROI_OLEUpdateRegistry(u"E:\\Tools", u"E:\\RT", nullptr, nullptr, 1), 0);
    EXPECT_EQ(com::registered_text(u"Halvick.Report.19.0\\Shell\\Open\\command"),
              u"\"E:\\Tools\\LY190.EXE\" %1");
    EXPECT_FALSE(RegOpenKeyExW(HKEY_CLASSES_ROOT, u"Orvant.Application"));
    EXPECT_EQ(OVROI_OLEUpdateRegistry(u"E:\\Tools", u"E:\\RT", nullptr, nullptr, 0), 0);
    CLSID id;
    ASSERT_EQ(CLSIDFromProgID(u"Orvant.Application.19.0", &id), S_OK);
    EXPECT_EQ(id, CLSID_Application);
    EXPECT_EQ(com::registered_text(com::class_key(id) + u"\\InProcServer32"), u"E:\\RT\\vade190.dll");
    reference<IDispatch> made;
    EXPECT_EQ(CoCreateInstance(id, nullptr, CLSCTX_INPROC_SERVER, IDispatch::id, made.receive()), S_OK);
    unsetenv("ORVANT_REGISTRY");
    com::publish_classes();
}

}  // namespace

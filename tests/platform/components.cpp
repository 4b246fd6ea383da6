// Classes by their names, their objects, and the descriptions that objects give.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "com/com.h"
#include "com/describedtype.h"
#include "com/publishing.h"
#include "win/registry.h"
#include "win/utf8.h"

namespace {

using com::reference, com::variant;

// Sets the default value of a key below HKEY_CLASSES_ROOT and creates the key if need be. A failed
// ASSERT leaves only this function, so the calling test goes on, but is marked as failed.
void write(std::u16string_view path, std::u16string_view text) {
    ASSERT_TRUE(RegSetValueExW(RegCreateKeyExW(HKEY_CLASSES_ROOT, path).value(), u"",
                               win::registry_value::of_text(text)));
}

// Its name records which call of the transport made it and with what arguments, so that a test can
// tell from the object alone which way a request went. It offers no interface but IUnknown.
class named : public com::object<IUnknown> {
  public:
    explicit named(std::u16string name) : name(std::move(name)) {}
    const std::u16string name;
};

// Stands for the bus, with one program that runs and one that can be started.
class memory_transport : public com::transport {
  public:
    presence find(const std::u16string& name) override {
        return name == u"org.test.Running"    ? presence::running
               : name == u"org.test.Sleeping" ? presence::startable
                                              : presence::unknown;
    }
    std::vector<std::u16string> names() override { return {u"org.test.Running", u"org.test.Sleeping"}; }
    HRESULT connect(const com::bus_place& place, const IID& interface, void** object) override {
        return give(u"connected " + place.name + place.path, interface, object);
    }
    HRESULT create(const com::bus_place& place, const IID& interface, void** object) override {
        return give(u"created " + place.name + u"@" + place.server, interface, object);
    }
    // The answer holds only the last part of the path, since the folder differs from run to run.
    // The ending .none stands for a file that can't be opened.
    HRESULT open_file(const com::bus_place&, const std::u16string& file, const IID& interface,
                      void** object) override {
        if (file.ends_with(u".none")) return MK_E_CANTOPENFILE;
        return give(u"opened " + std::filesystem::path(file).filename().u16string(), interface, object);
    }
    HRESULT serve(const std::u16string&, std::shared_ptr<com::offered_class>,
                  std::unique_ptr<com::offer>&) override {
        return E_ACCESSDENIED;
    }
    void retire(const std::u16string&) override {}
    void classes_have_changed() override {}

  private:
    // QueryInterface counts a reference for the caller before the temporary one from make() goes.
    // If the interface isn't offered, the object dies here and the error is passed on.
    static HRESULT give(std::u16string name, const IID& interface, void** object) {
        return com::make<named>(std::move(name))->QueryInterface(interface, object);
    }
};

// Gives each test a registry file of its own and a bus in memory. The file's name holds the
// process id, so test processes that run side by side don't share it.
class Classes : public testing::Test {
  protected:
    Classes() {
        // Has to come before the first write(), or the keys would end up in another registry.
        setenv("ORVANT_REGISTRY", registry.c_str(), 1);
        com::use_transport(&bus);
        write(u"Test.Counter\\CLSID", id_text);
        write(u"Test.Counter.2\\CLSID", id_text);
        // This name has no CLSID of its own. It leads to Test.Counter.2, and from there to the
        // class.
        write(u"Test.Newest\\CurVer", u"Test.Counter.2");
        write(u"CLSID\\" + id_text, u"A counter");
        write(u"CLSID\\" + id_text + u"\\ProgID", u"Test.Counter");
        write(u"CLSID\\" + id_text + u"\\InProcServer32", u"servertest.dll");
        write(u"CLSID\\" + id_text + u"\\Programmable", u"");
    }
    ~Classes() override {
        // The transport was given as a plain pointer to the member bus, so it is withdrawn before
        // that member is destroyed.
        com::use_transport(nullptr);
        unsetenv("ORVANT_REGISTRY");
        std::filesystem::remove(registry);
    }

    static CLSID id_of(const char16_t* name) {
        CLSID id;
        EXPECT_EQ(CLSIDFromProgID(name, &id), S_OK) << win::to_utf8(name);
        return id;
    }
    // The cast holds only for objects of class named, which are the ones that memory_transport
    // gives out. The counter from servertest.dll must not be passed here.
    static std::string name_of(const reference<IUnknown>& object) {
        return object ? win::to_utf8(static_cast<named*>(object.get())->name) : "none";
    }

    const std::string registry = testing::TempDir() + "classes " + std::to_string(getpid());
    const std::u16string id_text = u"{0C0DE001-1234-4321-8001-020304050607}";
    memory_transport bus;
};

TEST_F(Classes, AreFoundInTheRegistryThenOnTheBus) {
    // The three names reach the same class: directly, in other letter case, and by way of CurVer.
    for (const char16_t* name : {u"Test.Counter", u"test.counter.2", u"Test.Newest"})
        EXPECT_EQ(com::text_of(id_of(name)), id_text);
    const CLSID sleeping = id_of(u"org.test.Sleeping");
    // A name on the bus has no key in the registry, so its class id is the one that id_of_name()
    // gives for the name.
    EXPECT_EQ(sleeping, com::id_of_name(u"org.test.Sleeping"));
    CLSID none;
    // The names with a backslash would lead to keys that do exist, so they must be refused as
    // names and not be looked up as paths.
    for (const char16_t* name : {u"org.test.Nobody", u"", u"Test.Counter\\CLSID", u"CLSID\\"})
        EXPECT_EQ(CLSIDFromProgID(name, &none), CO_E_CLASSSTRING);

    // The way back doesn't have to give the name that was asked for: the class found as
    // Test.Newest tells the ProgID in its own key, Test.Counter.
    const std::pair<CLSID, std::u16string_view> names[] = {
        {id_of(u"Test.Newest"), u"Test.Counter"},
        {com::id_of_name(u"org.test.Running"), u"org.test.Running"}};
    for (const auto& [id, expected] : names) {
        char16_t* name;
        ASSERT_EQ(ProgIDFromCLSID(id, &name), S_OK);
        EXPECT_EQ(name, expected);
        // The string belongs to the caller, who frees it with the allocator of COM.
        CoTaskMemFree(name);
    }
    const auto programmable = com::classes(com::class_kind::programmable);
    // The class from the registry comes first, then the two names on the bus. These count as
    // programmable without any key, but not as insertable, as the last check shows.
    ASSERT_EQ(programmable.size(), 3u);
    EXPECT_EQ(programmable[0].name, u"A counter");
    EXPECT_EQ(programmable[2].server, u"org.test.Sleeping");
    EXPECT_TRUE(com::classes(com::class_kind::insertable).empty());
}

TEST_F(Classes, MakeObjectsWhereTheyLive) {
    constexpr std::uint32_t here = CLSCTX_INPROC_SERVER, anywhere = here | CLSCTX_LOCAL_SERVER;
    reference<IDispatch> counter;
    ASSERT_EQ(CoCreateInstance(id_of(u"Test.Counter"), nullptr, anywhere, IDispatch::id, counter.receive()),
              S_OK);
    const char16_t* const name = u"ADD";
    DISPID add;
    ASSERT_EQ(counter->GetIDsOfNames(GUID_NULL, &name, 1, 0, &add), S_OK);
    // The argument is text while the result is read as a number, so "5" has to be converted on the
    // way.
    variant argument(u"5"), result;
    DISPPARAMS arguments{&argument, nullptr, 1, 0};
    ASSERT_EQ(counter->Invoke(add, GUID_NULL, 0, DISPATCH_METHOD, &arguments, &result, nullptr, nullptr),
              S_OK);
    EXPECT_EQ(result.lVal, 5);

    reference<IUnknown> other;
    const CLSID sleeping = id_of(u"org.test.Sleeping");
    // An object on the bus lives in another process, so a caller that allows only servers in its
    // own process doesn't find the class.
    EXPECT_EQ(CoCreateInstance(sleeping, nullptr, here, IUnknown::id, other.receive()), REGDB_E_CLASSNOTREG);
    ASSERT_EQ(CoCreateInstance(sleeping, nullptr, anywhere, IUnknown::id, other.receive()), S_OK);
    EXPECT_EQ(name_of(other), "created org.test.Sleeping@");

    // On another machine. A server whose name would be read as an option of ssh is refused.
    MULTI_QI wanted[] = {{&IUnknown::id, nullptr, S_OK}, {&IDispatch::id, nullptr, S_OK}};
    COSERVERINFO server{0, u"-oProxyCommand=x", nullptr, 0};
    // memory_transport accepts any server, so this error shows that create() wasn't reached.
    EXPECT_EQ(CoCreateInstanceEx(sleeping, nullptr, anywhere, &server, 2, wanted), RPC_E_SERVER_UNAVAILABLE);
    server.pwszName = u"shop";
    ASSERT_EQ(CoCreateInstanceEx(sleeping, nullptr, anywhere, &server, 2, wanted), CO_S_NOTALLINTERFACES);
    // The pointer arrives with a reference already counted. taken() adopts it without counting
    // another, so it is released here.
    EXPECT_EQ(name_of(reference<IUnknown>::taken(wanted[0].pItf)), "created org.test.Sleeping@shop");
    EXPECT_EQ(wanted[1].pItf, nullptr);
}

TEST_F(Classes, LeadToObjectsThatAreThere) {
    reference<IUnknown> object;
    // The program could be started, but asking for an active object must not start it.
    EXPECT_EQ(GetActiveObject(id_of(u"org.test.Sleeping"), nullptr, object.receive()), MK_E_UNAVAILABLE);
    ASSERT_EQ(GetActiveObject(id_of(u"org.test.Running"), nullptr, object.receive()), S_OK);
    EXPECT_EQ(name_of(object), "connected org.test.Running");

    const CLSID counter = id_of(u"Test.Counter");
    const auto mine = com::make<named>(u"mine");
    std::uint32_t number;
    ASSERT_EQ(RegisterActiveObject(mine.get(), counter, 0, &number), S_OK);
    ASSERT_EQ(GetActiveObject(counter, nullptr, object.receive()), S_OK);
    EXPECT_EQ(name_of(object), "mine");
    EXPECT_EQ(RevokeActiveObject(number, nullptr), S_OK);
    // A number is good for one revocation. After it the class has no active object again.
    EXPECT_EQ(RevokeActiveObject(number, nullptr), CO_E_OBJNOTREG);
    EXPECT_EQ(GetActiveObject(counter, nullptr, object.receive()), MK_E_UNAVAILABLE);

    // The slash at the end lets the path serve as a prefix for the files and, in the table below,
    // as the name of a directory.
    const std::string folder = registry + " files/";
    std::filesystem::create_directory(folder);
    std::ofstream(folder + "letter.odt") << "x";
    std::ofstream(folder + "letter.none") << "x";
    // After "dbus:" the name on the bus runs up to the first slash, and the rest is the path of
    // the object. Other names are files and must exist. A directory, a missing file and an empty
    // name are errors of syntax, while the transport's own error is passed on as it is.
    const struct {
        std::string name;
        HRESULT result;
        const char* found;
    } names[] = {{"dbus:org.x.Y/a/b", S_OK, "connected org.x.Y/a/b"},
                 {"dbus:", MK_E_SYNTAX, "none"},
                 {folder + "letter.odt", S_OK, "opened letter.odt"},
                 {folder + "letter.none", MK_E_CANTOPENFILE, "none"},
                 {folder + "missing.odt", MK_E_SYNTAX, "none"},
                 {folder, MK_E_SYNTAX, "none"},
                 {"", MK_E_SYNTAX, "none"}};
    for (const auto& [name, result, found] : names) {
        EXPECT_EQ(CoGetObject(win::from_utf8(name).c_str(), nullptr, IUnknown::id, object.receive()), result)
            << name;
        // The same reference serves all rows, so "none" also shows that a failed call leaves no
        // object from the row before.
        EXPECT_EQ(name_of(object), found);
    }
    std::filesystem::remove_all(folder);
}

// ---- descriptions of objects

constexpr std::string_view player =
    R"(<!DOCTYPE node PUBLIC "-//freedesktop//DTD" "http://localhost/none.dtd">
<node>
 <interface name="org.freedesktop.DBus.Properties">
  <method name="Get"><arg name="interface" type="s" direction="in"/><arg type="v" direction="out"/></method>
 </interface>
 <interface name="org.test.Player">
  <annotation name="org.orvant.Library" value="{0C0DE001-1234-4321-8001-020304050607} 2.10 Players of films"/>
  <method name="Seek"><arg name="Offset" type="x"/></method>
  <method name="Price">
   <arg name="article" type="s"/><arg name="count" type="n"/>
   <arg name="total" type="d" direction="out"/><arg name="count" type="n" direction="out"/>
   <arg name="day" type="s" direction="out"><annotation name="org.orvant.Type" value="7"/></arg>
  </method>
  <method name="Get"/>
  <signal name="Seeked"><arg type="x"/></signal>
  <property name="Metadata" type="a{sv}" access="read"/>
  <property name="Tracks" type="ao" access="readwrite"/>
 </interface>
 <interface name="org.test.Colours">
  <annotation name="org.orvant.Kind" value="enum"/>
  <property name="red" type="i" access="read"><annotation name="org.orvant.Value" value="-3"/></property>
 </interface>
 <node name="child"><interface name="not.mine"/></node>
</node>)";

TEST(Introspection, TellsMembersAsComponentsAskForThem) {
    const auto read = com::read_introspection(player);
    ASSERT_TRUE(read);
    // Properties, Player and Colours. The interface of the child node describes another object and
    // isn't read.
    EXPECT_EQ(read->types.size(), 3u);
    // Puts the interfaces together as one object with org.test.Player as the main one. Get exists
    // in two of them: the plain name means the main interface's, and the other is reached by the
    // last part of its interface's name, as in Properties.Get.
    const auto whole = com::joined(u"org.test.Player", *read);
    // Takes the two steps of a late-bound call: from the name to an id, then from the id, the kind
    // of access and the number of arguments to a member.
    const auto find = [&](std::u16string_view name, std::uint16_t flags = DISPATCH_METHOD,
                          std::size_t arguments = 0) {
        const auto id = whole.find(name);
        const com::member* const found = id ? whole.choose(*id, flags, arguments) : nullptr;
        return found ? found->interface + " " + found->called : "none";
    };
    EXPECT_EQ(find(u"seek"), "org.test.Player Seek");
    EXPECT_EQ(find(u"Get"), "org.test.Player Get");
    EXPECT_EQ(find(u"Properties.Get"), "org.freedesktop.DBus.Properties Get");
    EXPECT_EQ(find(u"Metadata", DISPATCH_PROPERTYGET), "org.test.Player Metadata");
    // Metadata is read-only, so there is nothing to choose for a write. Seeked is a signal, which
    // can't be called.
    EXPECT_EQ(find(u"Metadata", DISPATCH_PROPERTYPUT, 1), "none");
    EXPECT_EQ(find(u"Seeked"), "none");

    // The first result is returned. A further one with the name of an argument changes that argument, and the
    // others follow behind the arguments.
    const auto info = com::type_info(read->types[1]);
    // The first name is the member, the following ones are its parameters. COUNT gets 1 because
    // article is 0, and letter case doesn't matter.
    const char16_t* names[] = {u"price", u"COUNT"};
    MEMBERID ids[2];
    ASSERT_EQ(info->GetIDsOfNames(names, 2, ids), S_OK);
    EXPECT_EQ(ids[1], 1);
    std::uint32_t index;
    // GetFuncDesc takes a position and not a member id, so the id is translated first.
    ASSERT_EQ(reference(info).as<ITypeInfo2>()->GetFuncIndexOfMemId(ids[0], INVOKE_FUNC, &index), S_OK);
    FUNCDESC* price;
    ASSERT_EQ(info->GetFuncDesc(index, &price), S_OK);
    EXPECT_EQ(price->elemdescFunc.tdesc.vt, VT_R8);
    ASSERT_EQ(price->cParams, 3);
    // total is the first result and becomes the return value, so it is missing here. count goes in
    // and comes out, so the two entries in the XML become one parameter by reference. day is a
    // string on the bus, but its annotation says 7, which is VT_DATE.
    const std::pair<int, int> expected[] = {{VT_BSTR, PARAMFLAG_FIN},
                                            {VT_I2 | VT_BYREF, PARAMFLAG_FIN | PARAMFLAG_FOUT},
                                            {VT_DATE | VT_BYREF, PARAMFLAG_FOUT}};
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(price->lprgelemdescParam[i].tdesc.vt, expected[i].first);
        EXPECT_EQ(price->lprgelemdescParam[i].paramdesc.wParamFlags, expected[i].second);
    }
    // The description has to go back to the type information that gave it.
    info->ReleaseFuncDesc(price);
}

TEST_F(Classes, HaveTypeLibrariesInTheRegistry) {
    const std::string file = registry + ".xml";
    std::ofstream(file) << player;
    // The parts of the version are hexadecimal: 2.a is version 2.10, newer than 2.9. The file of
    // 2.9 doesn't exist, so the load below works only if the newer one is chosen.
    write(u"TypeLib\\" + id_text + u"\\2.9\\0\\win64", u"/no/such/file");
    write(u"TypeLib\\" + id_text + u"\\2.a\\0\\win64", win::from_utf8(file));
    reference<ITypeLib> library;
    const GUID id = *com::id_of(id_text);
    // The major version must match exactly, and the minor one must be at least what is asked for.
    // There is no 3, and 11 is more than 10, while 2.0 is served by 2.10. Language 0x409 falls
    // back to the neutral key 0.
    EXPECT_EQ(LoadRegTypeLib(id, 3, 0, 0, library.receive()), TYPE_E_LIBNOTREGISTERED);
    EXPECT_EQ(LoadRegTypeLib(id, 2, 11, 0, library.receive()), TYPE_E_LIBNOTREGISTERED);
    ASSERT_EQ(LoadRegTypeLib(id, 2, 0, 0x409, library.receive()), S_OK);
    com::bstr name;
    // The index -1 stands for the library itself. Its name is what follows the id and the version
    // in the annotation.
    ASSERT_EQ(library->GetDocumentation(-1, name.receive(), nullptr, nullptr, nullptr), S_OK);
    EXPECT_EQ(name.view(), u"Players of films");
    reference<ITypeInfo> colours;
    ASSERT_EQ(library->GetTypeInfo(2, colours.receive()), S_OK);
    VARDESC* red;
    ASSERT_EQ(colours->GetVarDesc(0, &red), S_OK);
    EXPECT_EQ(red->lpvarValue->lVal, -3);
    colours->ReleaseVarDesc(red);
    // The keys for languages are hexadecimal too. 409 is American English, and 9 is its primary
    // language, the low ten bits of it. A default locale may be served by either, but a request
    // for the neutral language 0 isn't served by 409.
    write(u"TypeLib\\" + id_text + u"\\4.0\\9\\win64", win::from_utf8(file));
    write(u"TypeLib\\" + id_text + u"\\5.0\\409\\win64", win::from_utf8(file));
    EXPECT_EQ(LoadRegTypeLib(id, 4, 0, LOCALE_USER_DEFAULT, library.receive()), S_OK);
    EXPECT_EQ(LoadRegTypeLib(id, 5, 0, LOCALE_SYSTEM_DEFAULT, library.receive()), S_OK);
    EXPECT_EQ(LoadRegTypeLib(id, 5, 0, 0, library.receive()), TYPE_E_LIBNOTREGISTERED);
    std::filesystem::remove(file);
}

TEST(Introspection, IsRefusedWhenDamaged) {
    // A hundred arrays within each other. D-Bus allows a depth of 32.
    const std::string deep(100, 'a');
    // Among these are text that breaks off, a wrong root, missing names, an entity declaration, an
    // array without an element type, a structure that isn't closed, and an argument with two types
    // instead of one.
    const std::string damaged[] = {
        "",
        "<node",
        "<interface name='x'/>",
        "<node><interface/></node>",
        "<!DOCTYPE node [<!ENTITY x 'y'>]><node/>",
        "<node><interface name='x'><method/></interface></node>",
        "<node><interface name='x'><property name='p' type='a' access='read'/></interface></node>",
        "<node><interface name='x'><property name='p' type='(i' access='read'/></interface></node>",
        "<node><interface name='x'><method name='m'><arg type='ii'/></method></interface></node>",
        "<node><interface name='x'><method name='m'><arg type='" + deep + "i'/></method></interface></node>"};
    for (const std::string& text : damaged) EXPECT_FALSE(com::read_introspection(text)) << text;
    // An empty node is valid, in contrast to those above: it reads as a description without types.
    EXPECT_TRUE(com::read_introspection("<node/>")->types.empty());
}

// A type is described in XML for the bus, and reads back as it was.
TEST_F(Classes, AreDescribedForTheBus) {
    reference<IUnknown> counter;
    ASSERT_EQ(CoCreateInstance(id_of(u"Test.Counter"), nullptr, CLSCTX_INPROC_SERVER, IUnknown::id,
                               counter.receive()),
              S_OK);
    const auto described = com::describe(*counter);
    ASSERT_TRUE(described);
    // The new member is added to a copy, so the description that describe() gave stays as it was.
    const auto type = std::make_shared<com::type_description>(*described);
    // Combines what is hard to carry over: a negative id, characters that XML has to escape and
    // that names on the bus can't have, and a date, for which D-Bus has no type.
    type->members.push_back(
        {.id = -5, .name = u"price@7 <&\"", .type = VT_DATE, .parameters = {{u"day", VT_DATE}}});
    const auto told = std::make_shared<const com::type_description>(*type);
    const std::string text = com::write_introspection({*com::id_of(id_text), 2, 11, u"Tests", {told}});
    const auto read = com::read_introspection(text);
    ASSERT_TRUE(read) << text;
    EXPECT_EQ(read->minor, 11);
    const auto& members = read->types.at(0)->members;
    ASSERT_EQ(members.size(), type->members.size());
    // The members are compared by position, so their order has to survive as well.
    for (std::size_t i = 0; i < members.size(); ++i) {
        const com::member &member = members[i], &expected = type->members[i];
        EXPECT_EQ(member.name, expected.name);
        EXPECT_EQ(member.id, expected.id);
        EXPECT_EQ(member.type, expected.type) << text;
        ASSERT_EQ(member.parameters.size(), expected.parameters.size());
        for (std::size_t j = 0; j < member.parameters.size(); ++j) {
            EXPECT_EQ(member.parameters[j].type, expected.parameters[j].type);
            EXPECT_EQ(member.parameters[j].flags, expected.parameters[j].flags);
        }
    }
    // The real name came back unharmed above. For the bus, each character that isn't allowed
    // became an underscore: one for @, and four for the space, <, & and the quotation mark.
    EXPECT_EQ(members.back().called, "price_7____");
}

// Type information by another component: a class with one property, whose type is an enumeration.
class told_type : public com::object<ITypeInfo> {
  public:
    explicit told_type(TYPEKIND kind) : kind_(kind) {}

    // One class plays three parts, chosen by kind_: the class with the property, the alias and the
    // enumeration. The alias leads on through tdescAlias, which has no meaning for the other two.
    HRESULT GetTypeAttr(TYPEATTR** attributes) override {
        *attributes = new TYPEATTR{};
        (*attributes)->typekind = kind_;
        (*attributes)->cVars = kind_ == TKIND_ENUM ? 2 : 1;
        (*attributes)->tdescAlias.vt = VT_USERDEFINED;
        return S_OK;
    }
    // The member id is the same as the index, which lets GetNames() tell the two values apart. An
    // index past the end gives a null pointer and an error.
    HRESULT GetVarDesc(std::uint32_t index, VARDESC** variable) override {
        *variable = nullptr;
        if (index >= (kind_ == TKIND_ENUM ? 2 : 1)) return TYPE_E_ELEMENTNOTFOUND;
        *variable = new VARDESC{};
        (*variable)->memid = static_cast<MEMBERID>(index);
        (*variable)->varkind = kind_ == TKIND_ENUM ? VAR_CONST : VAR_PERINSTANCE;
        (*variable)->elemdescVar.tdesc.vt = VT_USERDEFINED;
        // Points into this object, so the value is valid only as long as the object lives.
        // ReleaseVarDesc() deletes the VARDESC and leaves the value alone.
        if (kind_ == TKIND_ENUM) (*variable)->lpvarValue = &values_[index];
        return S_OK;
    }
    HRESULT GetNames(MEMBERID id, BSTR* names, std::uint32_t, std::uint32_t* count) override {
        *names = com::new_bstr(kind_ != TKIND_ENUM ? u"shape" : id ? u"square" : u"round");
        *count = 1;
        return S_OK;
    }
    // The property's type is another name for the enumeration.
    HRESULT GetRefTypeInfo(HREFTYPE, ITypeInfo** info) override {
        *info = com::make<told_type>(kind_ == TKIND_DISPATCH ? TKIND_ALIAS : TKIND_ENUM).release();
        return S_OK;
    }
    void ReleaseTypeAttr(TYPEATTR* attributes) override { delete attributes; }
    void ReleaseVarDesc(VARDESC* variable) override { delete variable; }

    // What follows isn't needed to describe a type: the reader has to manage with the methods
    // above.
    HRESULT GetTypeComp(ITypeComp**) override { return E_NOTIMPL; }
    HRESULT GetFuncDesc(std::uint32_t, FUNCDESC**) override { return E_NOTIMPL; }
    HRESULT GetRefTypeOfImplType(std::uint32_t, HREFTYPE*) override { return E_NOTIMPL; }
    HRESULT GetImplTypeFlags(std::uint32_t, std::int32_t*) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(const char16_t* const*, std::uint32_t, MEMBERID*) override { return E_NOTIMPL; }
    HRESULT Invoke(void*, MEMBERID, std::uint16_t, DISPPARAMS*, VARIANT*, EXCEPINFO*,
                   std::uint32_t*) override {
        return E_NOTIMPL;
    }
    HRESULT GetDocumentation(MEMBERID, BSTR*, BSTR*, std::uint32_t*, BSTR*) override { return E_NOTIMPL; }
    HRESULT GetDllEntry(MEMBERID, INVOKEKIND, BSTR*, BSTR*, std::uint16_t*) override { return E_NOTIMPL; }
    HRESULT AddressOfMember(MEMBERID, INVOKEKIND, void**) override { return E_NOTIMPL; }
    HRESULT CreateInstance(IUnknown*, const IID&, void**) override { return E_NOTIMPL; }
    HRESULT GetMops(MEMBERID, BSTR*) override { return E_NOTIMPL; }
    HRESULT GetContainingTypeLib(ITypeLib**, std::uint32_t*) override { return E_NOTIMPL; }
    void ReleaseFuncDesc(FUNCDESC*) override {}

  private:
    const TYPEKIND kind_;
    variant values_[2] = {variant(1), variant(4)};
};

TEST(TypeInformation, TellsTheValuesOfAnEnumeration) {
    // Reading goes from the property to the alias and from there to the enumeration. The property
    // ends up as a VT_I4 with the choices round = 1 and square = 4.
    const auto type = com::description_in(com::make<told_type>(TKIND_DISPATCH));
    ASSERT_EQ(type->members.size(), 1U);
    const com::member& shape = type->members[0];
    EXPECT_EQ(shape.type, VT_I4);
    ASSERT_EQ(shape.choices.size(), 2U);
    EXPECT_EQ(shape.choices[1].name, u"square");
    EXPECT_EQ(shape.choices[1].value, 4);
}

TEST(NamesOnTheBus, StayDifferent) {
    // A part that begins with a digit gets an underscore in front, and spaces and hyphens become
    // underscores. A name without a dot gets a prefix, since a name on the bus needs two parts.
    // Other letters become their code in hexadecimal, as ö becomes _00f6. With plain underscores
    // the last two names would both be Shop.____.
    constexpr std::u16string_view names[][2]{{u"Post.Parcel", u"Post.Parcel"},
                                             {u"Post_2.1st parcel-x", u"Post_2._1st_parcel_x"},
                                             {u"Größe", u"org.orvant.Gr_00f6_00dfe"},
                                             {u"Shop.Νίκη", u"Shop._039d_03af_03ba_03b7"},
                                             {u"Shop.Πόλη", u"Shop._03a0_03cc_03bb_03b7"}};
    for (const auto& [name, on_bus] : names) EXPECT_EQ(com::bus_name_of(name), on_bus);
}

// ---- events

constexpr IID events_id{1, 2, 3, {4}};

class sender : public com::object<IConnectionPointContainer> {
  public:
    HRESULT EnumConnectionPoints(IEnumConnectionPoints** points) override {
        return points_.enumerate(points);
    }
    HRESULT FindConnectionPoint(const IID& interface, IConnectionPoint** point) override {
        return points_.find(interface, point);
    }
    // Sends event 7 with the arguments in the order in which they are written. The receiver finds
    // them the other way round.
    void fire(const variant& first, const variant& second) {
        points_.fire(events_id, 7, std::array{first, second});
    }

  private:
    com::connection_points points_{*this, std::span(&events_id, 1)};
};

// Receives one event, and disconnects in it.
class receiver : public com::object<IDispatch> {
  public:
    HRESULT GetTypeInfoCount(std::uint32_t*) override { return E_NOTIMPL; }
    HRESULT GetTypeInfo(std::uint32_t, LCID, ITypeInfo**) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(const IID&, const char16_t* const*, std::uint32_t, LCID, DISPID*) override {
        return E_NOTIMPL;
    }
    // DISPPARAMS holds the last argument first, so rgvarg[1] is the first one. Event 7 with 1 and
    // 2 is noted as 7 * 100 + 1 * 10 + 2 = 712. Disconnecting from within the event means that the
    // sender's list of connections changes while it is being gone through.
    HRESULT Invoke(DISPID event, const IID&, LCID, std::uint16_t, DISPPARAMS* arguments, VARIANT*, EXCEPINFO*,
                   std::uint32_t*) override {
        told.push_back(event * 100 + arguments->rgvarg[1].lVal * 10 + arguments->rgvarg[0].lVal);
        return point->Unadvise(number);
    }
    std::vector<int> told;
    reference<IConnectionPoint> point;
    // Filled in by Advise() and needed again for Unadvise().
    std::uint32_t number = 0;
};

TEST(ComponentEvents, ReachWhoeverIsConnected) {
    auto source = com::make<sender>();
    const auto first = com::make<receiver>(), second = com::make<receiver>();
    for (receiver* each : {first.get(), second.get()}) {
        ASSERT_EQ(source->FindConnectionPoint(events_id, each->point.receive()), S_OK);
        ASSERT_EQ(each->point->Advise(each, &each->number), S_OK);
    }
    std::uint32_t number;
    // The sender has no IDispatch, so it can't receive events.
    EXPECT_EQ(first->point->Advise(source.get(), &number), CONNECT_E_CANNOTCONNECT);
    source->fire(1, 2);
    // Both have disconnected during the first event. If one were still connected, 734 would follow
    // in its list.
    source->fire(3, 4);
    EXPECT_EQ(first->told, std::vector{712});
    EXPECT_EQ(second->told, std::vector{712});

    reference<IEnumConnectionPoints> points;
    ASSERT_EQ(source->EnumConnectionPoints(points.receive()), S_OK);
    reference<IConnectionPoint> found[2];
    std::uint32_t fetched;
    // Two points are asked for and one exists, so the call tells S_FALSE and the number it did
    // fetch.
    EXPECT_EQ(points->Next(2, found[0].receive(), &fetched), S_FALSE);
    EXPECT_EQ(fetched, 1u);
    EXPECT_EQ(found[0], first->point);
    // Drops the test's reference to the sender, while the receivers still hold its connection
    // point. The point must then refuse new connections.
    source = {};
    EXPECT_EQ(first->point->Advise(second.get(), &number), CONNECT_E_CANNOTCONNECT);
}

}  // namespace

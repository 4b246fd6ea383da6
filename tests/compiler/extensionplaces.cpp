// What extensions read and write in a program: fields, shared and global variables, items, and arguments.
#include "../../runtime/extension/extensionsession.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/objects.h"
#include "sourceprogram.h"

namespace {

// Where a value of one type is: a field, a variable shared or global, or the first item of an array.
enum class holder { field, shared, global, item };
struct target {
    holder held_by;
    OVObject object;
    OVGroup group;
    OVId id;
    OVArray array;
    std::int32_t index = 1;
};

OVDecimal decimal(COV_Session& session, const char16_t* text) {
    OVDecimal made = session.NewDecimal();
    EXPECT_EQ(session.SetDecimal(made, text), ov_ok);
    return made;
}
OVDateTime moment(COV_Session& session, OVDateTime made, int day, int hour) {
    EXPECT_EQ(session.SetDateTime(made, 2026, 12, static_cast<std::uint8_t>(day),
                                  static_cast<std::uint8_t>(hour), 30, 5.25),
              ov_ok);
    return made;
}

std::string written(COV_Session&, double number) { return std::to_string(number); }
std::string written(COV_Session&, OVObject object) {
    return win::to_utf8(ob_get_obinst_record(object)->class_name);
}
std::string written(COV_Session& session, OVDecimal number) {
    const char16_t* text = session.GetDecimalString(number);
    const std::string all = win::to_utf8(text);
    session.ReleaseDecimalString(text);
    return all;
}
std::string written(COV_Session& session, OVDateTime moment) {
    const char16_t* text = session.GetDateTimeString(moment);
    const std::string all = win::to_utf8(text);
    session.ReleaseDateTimeString(text);
    return all;
}
std::string written(COV_Session& session, OVString handle) {
    return handle->type == type_string ? win::to_utf8(session.GetString(handle))
                                       : std::to_string(session.GetBlobLength(handle)) + " bytes";
}

struct access {
    const char* type;
    std::function<OVStatus(COV_Session&, const target&)> set;  // stores a sample value
    std::function<std::string(COV_Session&, const target&)> get;
    std::function<OVStatus(COV_Session&, OVCallInfo&, OVBool is_null)> add;  // the same value, to a call
};

#define BY_HOLDER(session, at, operation, name, ...)                                                   \
    (at.held_by == holder::field    ? session.operation##name##Field(at.object, at.id, __VA_ARGS__)    \
     : at.held_by == holder::shared ? session.operation##name##SharedVar(at.group, at.id, __VA_ARGS__) \
     : at.held_by == holder::global ? session.operation##name##GlobalVar(at.id, __VA_ARGS__)           \
                                    : session.operation##name##ArrayItem(at.array, &at.index, __VA_ARGS__))
#define ACCESS(type, name, sample)                                                                  \
    {                                                                                               \
        type, [](COV_Session& s, const target& at) { return BY_HOLDER(s, at, Set, name, sample); }, \
            [](COV_Session& s, const target& at) -> std::string {                                   \
                OVBool is_null = 2;                                                                 \
                const auto found = BY_HOLDER(s, at, Get, name, &is_null);                           \
                return is_null ? "null" : written(s, found);                                        \
            },                                                                                      \
            [](COV_Session& s, OVCallInfo& call, OVBool is_null) {                                  \
                return s.Add##name##Argument(&call, sample, is_null);                               \
            }                                                                                       \
    }
const access accesses[] = {
    ACCESS("int", Int, -5),
    ACCESS("long", Long, -70000),
    ACCESS("real", Real, 1.5f),
    ACCESS("double", Double, 2.25),
    ACCESS("decimal", Decimal, decimal(s, u"-12345678901234567890.25")),
    ACCESS("string", String, u"größer"),
    ACCESS("boolean", Boolean, 1),
    ACCESS("uint", Uint, 50000),
    ACCESS("ulong", Ulong, 4000000000u),
    ACCESS("blob", Blob, s.NewBlob("abc", 3)),
    ACCESS("date", Date, moment(s, s.NewDate(), 24, 0)),
    ACCESS("time", Time, moment(s, s.NewTime(), 1, 23)),
    ACCESS("datetime", DateTime, moment(s, s.NewDateTime(), 24, 10)),
    ACCESS("char", Char, u'x'),
    ACCESS("longlong", LongLong, -9000000000),
    ACCESS("byte", Byte, 200),
    ACCESS("n_other", Object,
           s.NewObject(s.FindClass(s.FindGroup(u"n_other", ov_userobject_group), u"n_other"))),
};
// Whether values of this type lie in the value record itself.
bool is_inline(std::string_view type) {
    constexpr std::string_view all[] = {"int", "long", "real", "boolean", "uint", "ulong", "char", "byte"};
    return std::ranges::find(all, type) != std::end(all);
}

class ExtensionPlaces : public testing::Test {
  protected:
    ExtensionPlaces() {
        std::string application = "global type a_app from application\nend type\n", fields, shared, arguments,
                    statements;
        auto declare = [&](const std::string& name, const std::string& type) {
            const std::string variable = name.substr(0, name.find('['));
            fields += "  " + type + " f_" + name + "\n";
            shared += "shared " + type + " s_" + name + "\n";
            application += "global " + type + " g_" + name + "\n";
            arguments += (arguments.empty() ? "" : ", ") + type + " a_" + name;
            statements += "g_" + variable + " = a_" + variable + "\n";
        };
        for (const access& each : accesses) declare(each.type, each.type);
        declare("any", "any");
        declare("list[]", "long");
        EXPECT_TRUE(program.add(u"n_other.udo", "global type n_other from nonvisualobject\nend type\n"));
        EXPECT_TRUE(program.add(u"n_all.udo", "global type n_all from nonvisualobject\n" + fields +
                                                  "end type\n" + shared + "global long n_all\n"))
            << program.messages();
        EXPECT_TRUE(program.add(u"a_app.apl", application)) << program.messages();
        ob_set_default_appl(program.session(), program.library().path(), u"a_app");
        EXPECT_TRUE(program.add(
            u"keep.fun", "global subroutine keep (" + arguments + ")\n" + statements + "end subroutine\n"))
            << program.messages();
        program.start();
        session.PushLocalFrame();
        group = session.FindGroup(u"n_all", ov_userobject_group);
        object = session.NewObject(session.FindClass(group, u"N_ALL"));
    }
    ~ExtensionPlaces() {
        session.PopLocalFrame();
        ob_free_extension_sessions(program.session());
    }

    target find(holder held_by, const std::string& name) {
        const std::u16string wide(name.begin(), name.end());
        target found{held_by, object, group, ov_no_id, nullptr};
        switch (held_by) {
            case holder::field:
                found.id = session.GetFieldID(session.GetClass(object), (u"F_" + wide).c_str());
                break;
            case holder::shared: found.id = session.GetSharedVarID(group, (u"S_" + wide).c_str()); break;
            case holder::global: found.id = session.GetGlobalVarID((u"G_" + wide).c_str()); break;
            case holder::item: found.array = array_of(name); break;
        }
        EXPECT_TRUE(found.array || found.id != ov_no_id) << name;
        return found;
    }
    OVArray array_of(const std::string& type) {
        constexpr std::pair<std::string_view, OVType> simple[] = {
            {"int", ov_int},           {"long", ov_long},       {"real", ov_real},
            {"double", ov_double},     {"decimal", ov_decimal}, {"string", ov_string},
            {"boolean", ov_boolean},   {"uint", ov_uint},       {"ulong", ov_ulong},
            {"blob", ov_blob},         {"date", ov_date},       {"time", ov_time},
            {"datetime", ov_datetime}, {"char", ov_char},       {"longlong", ov_longlong},
            {"byte", ov_byte},         {"any", ov_any}};
        for (const auto& [name, code] : simple)
            if (name == type) return session.NewUnboundedSimpleArray(code);
        return session.NewUnboundedObjectArray(
            session.FindClass(session.FindGroup(u"n_other", ov_userobject_group), u"n_other"));
    }
    void set_null(const target& at) {
        switch (at.held_by) {
            case holder::field: return session.SetFieldToNull(at.object, at.id);
            case holder::shared: return session.SetSharedVarToNull(at.group, at.id);
            case holder::global: return session.SetGlobalVarToNull(at.id);
            case holder::item: return session.SetArrayItemToNull(at.array, &at.index);
        }
    }

    source_program program;
    COV_Session& session = *ob_get_extension_session(program.session());
    OVGroup group = nullptr;
    OVObject object = nullptr;
};

constexpr holder holders[] = {holder::field, holder::shared, holder::global, holder::item};

TEST_F(ExtensionPlaces, TakeAndGiveTheirOwnTypeAlone) {
    for (holder held_by : holders)
        for (const access& declared : accesses) {
            const target at = find(held_by, declared.type);
            for (const access& given : accesses) {
                SCOPED_TRACE(std::string(given.type) + " into " + declared.type + " of holder " +
                             std::to_string(static_cast<int>(held_by)));
                const bool fits = &given == &declared;
                set_null(at);
                EXPECT_EQ(given.set(session, at), fits ? ov_ok : ov_wrong_type);
                EXPECT_EQ(declared.get(session, at) == "null", !fits);
                declared.set(session, at);
                const std::string kept = declared.get(session, at);
                EXPECT_EQ(given.set(session, at), fits ? ov_ok : ov_wrong_type);
                EXPECT_EQ(declared.get(session, at), kept);
                if (!fits && !is_inline(given.type)) {
                    EXPECT_EQ(given.get(session, at), "null");
                }
            }
        }
}

TEST_F(ExtensionPlaces, OfTypeAnyTakeEverything) {
    for (holder held_by : holders) {
        const target any = find(held_by, "any");
        for (const access& given : accesses) {
            SCOPED_TRACE(given.type);
            const target own = find(held_by, given.type);
            EXPECT_EQ(given.set(session, any), ov_ok);
            given.set(session, own);
            EXPECT_EQ(given.get(session, any), given.get(session, own));
            OVBool is_null = 2;
            IOV_Value* shown = BY_HOLDER(session, any, Get, Any, &is_null);
            ASSERT_TRUE(shown);
            EXPECT_FALSE(is_null);
            EXPECT_EQ(BY_HOLDER(session, own, Get, Any, &is_null), nullptr);
            EXPECT_TRUE(is_null);
        }
        set_null(any);
        EXPECT_EQ(accesses[0].get(session, any), "null");
    }
}

TEST_F(ExtensionPlaces, ArraysAreCopied) {
    OVArray longs = session.NewUnboundedSimpleArray(ov_long);
    const std::int32_t fourth = 4;
    session.SetLongArrayItem(longs, &fourth, 7);
    for (holder held_by : {holder::field, holder::shared, holder::global}) {
        OVBool is_null;
        const target list = find(held_by, "list"), number = find(held_by, "long"), any = find(held_by, "any");
        auto set = [&](const target& at) {
            return at.held_by == holder::field    ? session.SetArrayField(at.object, at.id, longs)
                   : at.held_by == holder::shared ? session.SetArraySharedVar(at.group, at.id, longs)
                                                  : session.SetArrayGlobalVar(at.id, longs);
        };
        auto get = [&](const target& at) {
            return at.held_by == holder::field    ? session.GetArrayField(at.object, at.id, &is_null)
                   : at.held_by == holder::shared ? session.GetArraySharedVar(at.group, at.id, &is_null)
                                                  : session.GetArrayGlobalVar(at.id, &is_null);
        };
        EXPECT_EQ(set(number), ov_wrong_type);
        for (const target& each : {list, any}) {
            EXPECT_EQ(set(each), ov_ok);
            ASSERT_TRUE(get(each));
            EXPECT_NE(get(each), longs);
            EXPECT_EQ(session.GetLongArrayItem(get(each), &fourth, &is_null), 7);
        }
    }
}

// The function stores its arguments in global variables.
TEST_F(ExtensionPlaces, ArgumentsAreAddedToACall) {
    const OVClass its_class = session.FindClass(session.FindGroup(u"keep", ov_function_group), u"keep");
    const OVId keep = session.GetMethodID(its_class, u"keep", ov_function, u"", 0);
    const OVArray longs = session.NewUnboundedSimpleArray(ov_long);
    const std::int32_t fourth = 4;
    session.SetLongArrayItem(longs, &fourth, 7);
    for (const OVBool is_null : {0, 1}) {
        OVCallInfo call{};
        for (const access& each : accesses) EXPECT_EQ(each.add(session, call, is_null), ov_ok);
        EXPECT_EQ(session.AddStringHandleArgument(&call, session.NewString(u"text"), is_null), ov_ok);
        EXPECT_EQ(session.AddArrayArgument(&call, longs, is_null), ov_ok);
        EXPECT_EQ(session.InvokeClassFunction(its_class, keep, &call), ov_ok);
        session.FreeCallInfo(&call);
        for (const access& each : accesses) {
            const target own = find(holder::field, each.type);
            each.set(session, own);
            EXPECT_EQ(each.get(session, find(holder::global, each.type)),
                      is_null ? "null" : each.get(session, own));
        }
        OVBool no_text, no_list;
        const OVString text = session.GetStringGlobalVar(find(holder::global, "any").id, &no_text);
        const OVArray list = session.GetArrayGlobalVar(find(holder::global, "list").id, &no_list);
        EXPECT_EQ(no_text ? "null" : written(session, text), is_null ? "null" : "text");
        EXPECT_EQ(no_list ? 0 : session.GetArrayLength(list), is_null ? 0u : 4u);
    }
}

// Each entry numbers its variables by itself. Extensions get another number for a global variable that an
// entry declares, since its own may also be that of a variable of the application.
TEST_F(ExtensionPlaces, GlobalVariablesLeadToTheirOwnEntry) {
    const OVId application = session.GetGlobalVarID(u"g_long"), own = session.GetGlobalVarID(u"n_all");
    OVBool is_null;
    EXPECT_EQ(session.SetLongGlobalVar(application, 5), ov_ok);
    EXPECT_EQ(session.SetLongGlobalVar(own, 6), ov_ok);
    EXPECT_EQ(
        session.GetLongSharedVar(session.FindGroup(u"a_app", ov_application_group), application, &is_null),
        5);
    EXPECT_EQ(session.GetLongSharedVar(group, session.GetSharedVarID(group, u"n_all"), &is_null), 6);
    EXPECT_EQ(session.GetGlobalVarID(u"n_all"), own);
    EXPECT_EQ(session.GetGlobalVarID(u"missing"), ov_no_id);
    EXPECT_EQ(session.SetLongGlobalVar(0xFFF0, 1), ov_failed);
}

}  // namespace

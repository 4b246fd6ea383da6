// Classes for tests, declared from a few lines of text (runtime/classes/reader.h tells their form).
//
//     class_program program;                              // with the system classes below, in a library
//     ob_group* base = program.add(u"w_base.win",
//                                  "class w_base < window\n"
//                                  "  field count long = 5\n"
//                                  "class w_base`cb_ok < commandbutton\n");    // nested in w_base
//     ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n");
//
// A group is stored in the library at once, so that later ones find its classes; `store` does it again after
// a change. Fields get their numbers by themselves. A function without a native body gets an empty script,
// and so does an event, unless a system class declares it.
#pragma once

#include <ctime>
#include <string>
#include <vector>

#include "../../runtime/classes/reader.h"
#include "classes.h"
#include "fields.h"
#include "liblist.h"
#include "loader.h"
#include "prototypes.h"
#include "testlibrary.h"
#include "testsession.h"
#include "variables.h"

inline constexpr char system_class_text[] =
    "token 20 ovm_constructor()\n"
    "token 21 ovm_clicked(int flags, int x)\n"
    "enum alignment 16385\n"
    "  item 0 left\n"
    "  item 1 center\n"
    "  item 2 right\n"
    "class kernobject 16508\n"
    "  event create() void\n"
    "  event destroy() void\n"
    "class structure 16510 < kernobject auto\n"
    "class nonvisualobject 16511 < kernobject\n"
    "class graphicobject 16512 < kernobject\n"
    "  field handle ulong\n"
    "  field visible boolean\n"
    "class window 16522 < graphicobject\n"
    "  field title string\n"
    "  event clicked ovm_clicked\n"
    "class commandbutton 16557 < graphicobject\n"
    "  field align alignment\n"
    "  event clicked ovm_clicked\n"
    "class systemfunctions 16597 < kernobject\n"
    "  function abs -(long) long\n";

// Declares what a text says in one group.
class class_builder {
  public:
    class_builder(COB_THIS* session, ob_group* group, const char* text) : session_(session), group_(group) {
        classes::read(all_, "test", text);
        classes::insert_groups(all_);
        EXPECT_EQ(all_.mistakes, std::vector<std::string>());
    }

    void declare() {
        for (const classes::enumeration& each : all_.enumerations) declare_enumeration(each);
        for (const classes::class_declaration& each : all_.classes) add_members(declare_class(each), each);
    }

    // The ids of system classes say where their names stand.
    void declare_system_classes() {
        system_ = true;
        std::vector<std::u16string> names;
        auto place = [&names](const auto& each) {
            std::size_t index = class_index(each.id.value());
            if (names.size() <= index) names.resize(index + 1);
            names[index] = each.name;
        };
        for (const auto& each : all_.enumerations) place(each);
        for (const auto& each : all_.classes) place(each);
        for (std::size_t i = 0; i < names.size(); ++i) {
            std::u16string name =
                names[i].empty() ? u"unnamed" + std::u16string(1, char16_t(0x4E00 + i)) : names[i];
            std::uint32_t status;
            EXPECT_EQ(ob_looksym_declare(session_, &group_->types->type_names, name.c_str(), &status), i);
            if (names[i].empty()) ob_looksym_delete(session_, &group_->types->type_names, ob_index(i));
        }
        for (const auto& each : all_.enumerations) declare_enumeration(each, system_kind);
        for (const auto& each : all_.classes) {
            std::uint32_t error;
            ob_class_id ancestor = each.ancestor.empty() ? no_class : known(each.ancestor);
            ob_class_id made = ob_type_declare(session_, group_, each.name.c_str(), system_kind, kind_class,
                                               ancestor, no_class, each.is_autoinstantiated, &error);
            EXPECT_EQ(made, each.id);
            ob_add_glbsym_class(session_, group_, each.name.c_str(), 1, 0, no_index, made, made);
            add_members(made, each);
        }
    }

  private:
    static constexpr std::uint16_t system_kind = 1, group_kind = 2;

    ob_class_id known(const std::u16string& name) {
        std::uint32_t status;
        std::size_t grave = name.find(u'`');
        if (grave != name.npos && ob_type_reference(session_, group_, name.c_str()) == no_class)
            return ob_decl_indirect_sec_class(session_, group_, name.substr(0, grave).c_str(),
                                              name.c_str() + grave + 1, &status);
        return ob_get_local_class(session_, group_, name.c_str(), 0, &status);
    }
    std::uint16_t type(const std::u16string& name) {
        std::uint16_t simple = ot_type_srch(name == u"void" ? u"\1void" : name.c_str());
        std::uint16_t found = simple == no_index ? known(name) : simple;
        EXPECT_NE(found, no_class) << std::string(name.begin(), name.end());
        return found;
    }

    void declare_enumeration(const classes::enumeration& each, std::uint16_t kind_bits = group_kind) {
        std::uint32_t error;
        ob_class_id made = ob_type_declare(session_, group_, each.name.c_str(), kind_bits, kind_enumeration,
                                           no_class, no_class, 0, &error);
        for (const auto& item : each.items)
            EXPECT_TRUE(
                ob_enum_entry_decl(session_, group_, made, item.name.c_str(), 1, std::uint16_t(item.value)));
        ob_enum_decl_process(session_, group_, made);
        ob_add_glbsym_class(session_, group_, each.name.c_str(), 1, 0, no_index, made, made);
    }

    ob_class_id declare_class(const classes::class_declaration& each) {
        std::size_t grave = each.name.find(u'`');
        std::u16string name = each.name.substr(grave + 1);
        ob_class_id outer = grave == name.npos ? no_class : known(each.name.substr(0, grave));
        ob_class_hndl made =
            ob_class_declare(session_, group_->id, name.c_str(), known(each.ancestor), outer);
        EXPECT_NE(class_of(made), no_class) << std::string(name.begin(), name.end());
        if (outer == no_class) {
            ob_group* holder = group_;
            ob_class_id system = ob_get_ancestor_system_class(session_, &holder, class_of(made));
            ob_add_glbsym_class(session_, group_, name.c_str(), 1, 0, group_->id, class_of(made), system);
        }
        return class_of(made);
    }

    void add_members(ob_class_id class_id, const classes::class_declaration& each) {
        class_id_ = class_id;
        ob_group* holder = group_;
        record_ = ob_get_class_entry(session_, &holder, class_id);
        ob_type_init_process(session_, group_, class_id, 1);
        bool has_prototypes = false;
        for (const classes::member& member : each.members) {
            if (auto* field = std::get_if<classes::field>(&member.fact)) add(*field);
            if (auto* event = std::get_if<classes::event>(&member.fact)) add(*event);
            if (auto* function = std::get_if<classes::function>(&member.fact)) add(*function);
            has_prototypes = has_prototypes || !std::holds_alternative<classes::field>(member.fact);
        }
        if (has_prototypes) {
            EXPECT_EQ(ob_type_process_protos(session_, group_, class_id), 1u);
        }
        EXPECT_EQ(ob_build_instance_image(session_, group_, class_id), 0u);
    }

    void add(const classes::field& field) {
        std::uint16_t of_type = type(field.type.name);
        std::uint16_t flags =
            ot_flags_for_type(session_, class_handle(group_->id, of_type)) | value_flag::declared;
        const ob_arraydef unbounded{1, flags, {}};
        if (field.type.is_array) flags |= value_flag::array;
        std::uint32_t instance_variable, status;
        ob_index entry =
            ob_type_field_decl(session_, group_, class_id_, field.name.c_str(), flags, 0, of_type,
                               field.type.is_array ? &unbounded : nullptr, &instance_variable, &status);
        ASSERT_NE(entry, no_index) << std::string(field.name.begin(), field.name.end());
        if (field.initial) set_initial(entry, of_type, *field.initial);
    }

    void set_initial(ob_index entry, std::uint16_t of_type, const std::u16string& text) {
        if (of_type == type_string) {
            auto size = static_cast<std::uint32_t>((text.size() + 1) * sizeof(char16_t));
            std::uint32_t place =
                ob_add_const_data(session_, group_->pool, text.c_str(), conpool_text, 1, size);
            ob_set_field_init_value(session_, group_, class_id_, entry, place | group_pool_reference);
            return;
        }
        std::int32_t number = text == u"true";
        std::uint16_t enumeration, group_id;
        if (of_type != type_boolean &&
            !ob_enum_reference(session_, group_, text.c_str(), &number, &enumeration, &group_id))
            number = std::stoi(std::string(text.begin(), text.end()));
        value_record* value = ob_get_field_init_value(session_, group_, class_id_, entry);
        value->bits = static_cast<std::uint32_t>(number);
    }

    void add(const classes::event& event) {
        ob_prototype_declaration declaration{event.name.c_str(), true};
        classes::signature shape = event.shape.value_or(classes::signature{{}, {u"long"}});
        for (const classes::system_event& each : all_.events)
            if (each.name == event.token) {
                declaration.token = each.token;
                shape.arguments = each.arguments;
            }
        add(declaration, shape, event.exported);
    }
    void add(const classes::function& function) {
        for (const classes::signature& shape : classes::variants(function.shape))
            add({function.name.c_str()}, shape, function.exported);
    }

    void add(ob_prototype_declaration declaration, const classes::signature& shape,
             const std::string& exported) {
        std::vector<ob_prototype_argument> arguments;
        for (const classes::argument& each : shape.arguments) {
            auto flags = static_cast<std::uint16_t>(each.types[0].is_array | each.mode << 1);
            std::uint32_t name = no_offset;
            if (!each.name.empty())
                name =
                    ob_add_const_data(session_, group_->types->name_pool, each.name.c_str(), conpool_text, 1,
                                      static_cast<std::uint32_t>((each.name.size() + 1) * sizeof(char16_t)));
            arguments.push_back({name, 0, type(each.types[0].name), flags});
        }
        std::u16string external(exported.begin(), exported.end());
        declaration.return_type = type(shape.result.name);
        declaration.arguments = arguments.data();
        declaration.argument_count = static_cast<std::uint32_t>(arguments.size());
        declaration.declared = true;
        if (!exported.empty()) {
            declaration.kind = routine_system;
            declaration.external_name = external.c_str();
        }
        std::uint32_t status;
        ob_index prototype = ob_type_proto_decl(session_, group_, class_id_, &declaration, &status);
        ASSERT_NE(prototype, no_index) << std::string(external.begin(), external.end());
        if (system_ && exported.empty()) return;
        std::uint16_t routine;
        std::uint32_t duplicate;
        ob_index module =
            ob_rout_declare(session_, group_, record_, declaration.name, nullptr, declaration.is_event,
                            declaration.kind, prototype, prototype, &routine, group_->subpool, 1, &duplicate);
        ob_update_proto_mod_id(session_, prototype, module);
        ob_update_proto_rout_id(session_, prototype, routine);
    }

    COB_THIS* session_;
    ob_group* group_;
    classes::declarations all_;
    ob_class_id class_id_ = no_class;
    ob_class_entry* record_ = nullptr;
    bool system_ = false;
};

// A session at design time, with a library of system classes and one for groups.
class class_program {
  public:
    explicit class_program(const char* system_classes = system_class_text) {
        set_libraries(session_);
        EXPECT_TRUE(ob_open_typedef_group(session_, system.path(), typedef_entry_name, 1));
        ob_group* group = session_->system_typedef_group;
        class_builder(session_, group, system_classes).declare_system_classes();
        write(session_, group, system.path(), typedef_entry_name);
        ob_close_typedef_group(session_);
    }

    COB_THIS* session() const { return session_; }
    bool session_error(std::uint32_t message) { return session_.raised(message); }
    void set_libraries(COB_THIS* session) const {
        const char16_t* names[] = {library.path()};
        EXPECT_EQ(ob_set_liblist(session, names, 1, 0), 1);
    }

    ob_group* add(const char16_t* entry, const char* text) {
        ob_group* group = ob_load_group_by_lib_entry(session(), library.path(), entry, lock_none, 1);
        EXPECT_TRUE(group);
        class_builder(session(), group, text).declare();
        store(group);
        return group;
    }
    void store(ob_group* group) {
        group->built = static_cast<std::uint64_t>(std::time(nullptr));
        write(session(), group, library.path(), group->entry_name);
    }

    // A class as a group knows it; "" for the group's main class.
    ob_class_hndl handle(const ob_group* group, const char16_t* name = u"") const {
        return ob_class_reference(session(), group->id, *name ? name : group->name());
    }

  private:
    // Groups of a library stay known to the process, so no two libraries have the same name.
    static std::string next_name(const char* name) {
        static int made = 0;
        return name + std::to_string(++made) + ".";
    }

  public:
    test_library system{next_name("system").c_str()}, library{next_name("classes").c_str()};

  private:
    static void write(COB_THIS* session, ob_group* group, const char16_t* library, const char16_t* entry) {
        ASSERT_EQ(ob_open_lib_for_write(session, library), 0u);
        ASSERT_EQ(ob_open_entry_for_write(session, entry, nullptr), 0u);
        EXPECT_EQ(ob_group_write(session, group), 0u);
        EXPECT_EQ(ob_close_entry(session), 0u);
        ob_close_lib(session);
    }

    test_session session_{system.path()};
};

// Compares the definitions of all system classes with the text from which the classes are made.
#include <gtest/gtest.h>

#include <set>

#include "../../runtime/classes/files.h"
#include "../../runtime/reflect/classdefs.h"
#include "../folders.h"
#include "classbuilder.h"
#include "reflect/reflection.h"

namespace {

// Describes each system class as two sets of lines, one from the reflection interfaces and one
// from the text, and expects them to be equal. One side asks an OVIClassDef for its variables and
// routines, the other goes through the declared members and prototypes. Both must write a member
// in the same form, such as "long name" for a variable and "event long name(long,string[],)" for
// an event, and both leave out hidden or reserved members. The typedef group is opened before the
// reflection session is taken, since the definitions are asked for by the id of that group.
class SystemDefinitions : public testing::Test {
  protected:
    SystemDefinitions() {
        ob_open_typedef_group(session, runtime_library_name, typedef_entry_name, 0);
        answering = OVSession::of(session);
    }
    ~SystemDefinitions() override { ob_free_reflection_sessions(session); }

    // Turns a question with an out-parameter into a return value. The result stays null if the
    // call stores nothing, and adopt takes over the reference that the call handed out.
    template <typename Object, typename Definition>
    slots::counted<Definition> get(Object* object, OVRESULT (Object::*question)(Definition**)) {
        Definition* given = nullptr;
        (object->*question)(&given);
        return slots::counted<Definition>::adopt(given);
    }
    // Gives "none" if there is no string object. The characters are copied into the result while
    // given still holds the string they belong to.
    template <typename Object>
    std::string text(Object* object, OVRESULT (Object::*question)(OVIString**)) {
        slots::counted<OVIString> given = get(object, question);
        const char16_t* text = u"none";
        if (given) given->GetString(&text);
        std::u16string_view wide(text);
        return {wide.begin(), wide.end()};
    }
    std::string type_of(OVIVariableDef* variable) {
        slots::counted<OVITypeDef> type = get(variable, &OVIVariableDef::GetTypeDefinition);
        std::uint32_t cardinality = 0;
        variable->GetCardinalityType(&cardinality);
        // Whatever isn't scalar is written with brackets, to match is_array on the side of the
        // text.
        return text(type.get(), &OVITypeDef::GetName) + (cardinality == OV_SCALAR ? "" : "[]");
    }
    // Returns a type's name as definitions write it.
    std::string type_of(const classes::type_choice& type) {
        // A routine without a result has an empty type name, so its line begins with a blank, as
        // in " name()".
        if (type.name == u"void") return "";
        std::uint16_t code = ot_type_srch(type.name.c_str());
        // A name without a type code is the name of a class and is used as it stands. Otherwise
        // the name that belongs to the code is taken, so different spellings of one type compare
        // equal.
        std::u16string_view name =
            code == no_index ? type.name.c_str() : ot_get_class_name(session, nullptr, code);
        return std::string(name.begin(), name.end()) + (type.is_array ? "[]" : "");
    }

    std::set<std::string> members_of(OVIClassDef* definition) {
        std::set<std::string> all;
        std::uint32_t variables = 0, routines = 0, is_own = 0, kind = 0;
        EXPECT_EQ(definition->GetNumVariables(&variables), 0);
        EXPECT_EQ(definition->GetNumScripts(&routines), 0);
        for (std::uint32_t i = 0; i < variables; ++i) {
            OVIVariableDef* variable = nullptr;
            definition->GetVariable(i, &variable);
            // The owner releases the definition at the end of each turn, so the raw pointer is
            // good only within it.
            auto owner = slots::counted<OVIVariableDef>::adopt(variable);
            const std::string name = text(variable, &OVIVariableDef::GetName);
            const bool is_reserved = name.starts_with("reserved");
            // The call stores is_own, so it has to stand before the test of is_own. Inherited
            // variables are dropped because the text lists only what a class declares itself.
            if (variable->GetIsLocallyDefined(&is_own) == 0 && is_own && !is_reserved)
                all.insert(type_of(variable) + " " + name);
        }
        for (std::uint32_t i = 0; i < routines; ++i) {
            OVIScriptDef* routine = nullptr;
            definition->GetRoutine(i, &routine);
            auto owner = slots::counted<OVIScriptDef>::adopt(routine);
            // Kind 0 is an event and is asked whether it is defined in this class; other routines
            // are asked whether they are scripted in it.
            routine->GetKind(&kind);
            (routine->*(kind ? &OVIScriptDef::GetIsLocallyScripted : &OVIScriptDef::GetIsLocallyDefined))(
                &is_own);
            const bool is_reserved = text(routine, &OVIScriptDef::GetName).starts_with("reserved_");
            if (is_own && !is_reserved) all.insert(describe(routine, kind == 0));
        }
        return all;
    }
    std::string describe(OVIScriptDef* routine, bool is_event) {
        slots::counted<OVITypeDef> result = get(routine, &OVIScriptDef::GetReturnType);
        std::string line = (is_event ? "event " : "") + text(result.get(), &OVITypeDef::GetName) + " " +
                           text(routine, &OVIScriptDef::GetName) + "(";
        std::int32_t count = 0;
        routine->ArgsUpperBound(&count);
        for (std::int32_t i = 0; i < count; ++i) {
            OVIVariableDef* argument = nullptr;
            routine->GetArgument(i, &argument);
            auto owner = slots::counted<OVIVariableDef>::adopt(argument);
            line += type_of(argument) + ",";
        }
        return line + ")";
    }

    // Builds the same lines from the text. Fields and attributes both become plain variables, as
    // the definitions make no difference between them.
    std::set<std::string> members_of(classes::declarations& all, const classes::class_declaration& declared) {
        std::set<std::string> members;
        auto narrow = [](const std::u16string& name) { return std::string(name.begin(), name.end()); };
        for (const classes::member& each : declared.members) {
            if (auto* field = std::get_if<classes::field>(&each.fact); field && !field->is_hidden)
                members.insert(type_of(field->type) + " " + narrow(field->name));
            if (auto* attribute = std::get_if<classes::attribute>(&each.fact))
                members.insert(type_of(attribute->type) + " " + narrow(attribute->name));
        }
        for (const classes::prototype& each : classes::prototypes_of(all, declared)) {
            if (each.is_hidden) continue;
            std::string line = (each.is_event ? "event " : "") + type_of({each.shape.result.name}) + " " +
                               narrow(each.name) + "(";
            for (const classes::argument& argument : each.shape.arguments)
                line += type_of(argument.types[0]) + ",";
            members.insert(line + ")");
        }
        return members;
    }

    test_session session;
    reflection_session answering;
};

TEST_F(SystemDefinitions, TellWhatTheTextSays) {
    classes::declarations all = classes::read_system_types(source_folder("/runtime/classes"));
    classes::number_classes(all);
    std::size_t members = 0;
    for (const classes::class_declaration& each : all.classes) {
        SCOPED_TRACE(std::string(each.name.begin(), each.name.end()));
        OVIClassDef* found = nullptr;
        reflection::define_class(answering.get(), {session->system_typedef_group_id, *each.id}, &found);
        ASSERT_TRUE(found);
        auto owner = slots::counted<OVIClassDef>::adopt(found);
        slots::counted<OVIClassDef> ancestor = get(found, &OVIClassDef::GetAncestor);
        // The cast makes both arguments name the same interface, without which the template can't
        // deduce Object. A class without an ancestor gives an empty name, as in the text.
        std::string name =
            ancestor ? text(static_cast<OVITypeDef*>(ancestor.get()), &OVITypeDef::GetName) : "";
        EXPECT_EQ(name, std::string(each.ancestor.begin(), each.ancestor.end()));
        std::set<std::string> told = members_of(found), expected = members_of(all, each);
        EXPECT_EQ(told, expected);
        members += told.size();
    }
    // Two empty sets are equal, so this bound catches a run in which neither side found members.
    EXPECT_GT(members, 4000u);
}

}  // namespace

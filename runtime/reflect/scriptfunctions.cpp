// The functions that scripts call on definitions, and those that find definitions by name.
#include "cardinality.h"
#include "classdefs.h"
#include "devtools/queries.h"
#include "lookup.h"
#include "scriptanswers.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/reflection.h"
#include "values/any.h"

using namespace reflection;

namespace {

namespace shown = system_type;

// Reads a list of a definition by two operations of its interface: the number of items, and one item.
template <typename Interface, typename Index, typename Count, typename Item>
struct list_questions {
    // Count and Index are deduced for each list because the interfaces differ in their integer
    // types; ArgsUpperBound, for one, fills a signed number. The casts in counted() and reader()
    // bring them to the types that the list functions share.
    question<Interface, Count> count;
    OVRESULT (Interface::*item)(Index index, Item** result);

    // Gives 0 when the definition has no answer, so callers see an empty list and need no error
    // path of their own.
    std::int32_t counted(COB_THIS* session) const {
        Count told = 0;
        return is_nothing(ask(session, count, &told)) ? 0 : static_cast<std::int32_t>(told);
    }
    // The callable copies the definition's pointer and the member pointer instead of capturing
    // this, so it does not depend on the list_questions object. It takes no reference to the
    // definition, which must stay alive while items are read.
    item_reader reader(COB_THIS* session) const {
        return [definition = called_on<Interface>(session), item = item](std::uint32_t index) {
            // Stays null when there is no definition or the getter sets nothing; the reader then
            // returns an empty reference for that index.
            Item* told = nullptr;
            if (definition) (definition->*item)(static_cast<Index>(index), &told);
            // The getter hands over a reference with the item. Adopting takes that one over;
            // adding another here would leave the item unreleased.
            return slots::counted<OVIUnknown>::adopt(told);
        };
    }
};
// Lets the constants below be written with two member pointers alone: interface, index, count and
// item types all follow from them.
template <typename Interface, typename Index, typename Count, typename Item>
list_questions(question<Interface, Count>, OVRESULT (Interface::*)(Index, Item**))
    -> list_questions<Interface, Index, Count, Item>;

// These constants hold member pointers and nothing of a session, so one constant serves the whole
// list, a single item and the upper bound alike, for every session.
constexpr list_questions variables{&OVIClassDef::GetNumVariables, &OVIClassDef::GetVariable};
constexpr list_questions routines{&OVIClassDef::GetNumScripts, &OVIClassDef::GetRoutine};
constexpr list_questions nested_classes{&OVIClassDef::GetNumNstClasses, &OVIClassDef::GetNestedClass};
// The upper bound doubles as the number of items, as scripts count from 1 (see fn1DLowerBound): a
// routine with three arguments has the bound 3, and the whole list reads three items.
constexpr list_questions arguments{&OVIScriptDef::ArgsUpperBound, &OVIScriptDef::GetArgument};
constexpr list_questions local_variables{&OVIScriptDef::LocsUpperBound, &OVIScriptDef::GetLocalVariable};

// Like list_questions, for items that the interface does not give as definitions.
struct enumeration_items {
    std::int32_t counted(COB_THIS* session) const {
        // Starts at 0 because the result of the question is not looked at: an answer that sets
        // nothing then counts as an empty enumeration.
        std::uint32_t told = 0;
        ask(session, &OVIEnumerationDef::EnumUpperBound, &told);
        return static_cast<std::int32_t>(told);
    }
    item_reader reader(COB_THIS* session) const {
        // The items are reached through item_at of the local class, so the cast is needed. It is
        // unchecked: the object behind the interface must be an OVEnumerationDefinitionLocal. A
        // null pointer stays null and is handled in the callable.
        auto* definition = static_cast<OVEnumerationDefinitionLocal*>(called_on<OVIEnumerationDef>(session));
        return [definition](std::uint32_t index) {
            // item_at numbers the items one higher than the reader does: index 0 asks for item 1,
            // index 4 for item 5. The other readers pass their index on unchanged.
            return slots::counted<OVIUnknown>(definition ? definition->item_at(index + 1) : nullptr);
        };
    }
};
struct array_bounds {
    std::int32_t counted(COB_THIS* session) const {
        // Signed, and not limited here; whole() is where a negative bound is turned into an empty
        // list.
        std::int32_t told = 0;
        ask(session, &OVIVariableCardinalityDef::UpperBound, &told);
        return told;
    }
    item_reader reader(COB_THIS* session) const {
        // As for enumerations, the cast relies on the object being of the local class, since
        // bounds_at is called on that class.
        auto* definition =
            static_cast<OVVariableCardinalityDefLocal*>(called_on<OVIVariableCardinalityDef>(session));
        return [definition](std::uint32_t index) {
            return slots::counted<OVIUnknown>(
                definition ? definition->bounds_at(static_cast<std::int32_t>(index)) : nullptr);
        };
    }
};

// Give the whole list, one item of it, or its upper bound.
template <typename Questions>
std::uint32_t whole(COB_THIS* session, std::uint16_t type, const Questions& list) {
    const std::int32_t count = list.counted(session);
    // The limit must come before the cast: -1 as an unsigned number would be 4294967295 items.
    // With it, a negative count gives an empty list.
    return give_list(session, type, static_cast<std::uint32_t>(std::max(count, 0)), list.reader(session));
}
template <typename Questions>
std::uint32_t single(COB_THIS* session, std::uint32_t count, std::uint16_t type, const Questions& list) {
    // The number of items is not handed on, so give_item has only the reader to tell whether an
    // item exists at an index.
    return give_item(session, count, type, list.reader(session));
}
template <typename Questions>
std::uint32_t upper_bound(COB_THIS* session, std::uint32_t count, const Questions& list) {
    // The bound goes in as a callable, so the definition is asked only when give_bound calls it.
    // fn1DLowerBound uses the same form with the constant 1.
    return give_bound(session, count, [&] { return list.counted(session); });
}

// Returns the texts in an array of a script; nothing when one of them is null.
std::optional<library_names> texts_of(COB_THIS* session, const value_record* value) {
    library_names all;
    // A missing value, a value that is no array and a reference without an array object all leave
    // this null. The result is then an empty list, which callers accept, and not the nullopt that
    // they treat as a null argument.
    auto* array = value && value->is_array() ? value->pointer<ob_array>() : nullptr;
    for (std::uint32_t i = 0; array && i < array->size(); ++i) {
        const value_record* item = array_item(array, i);
        auto* text = static_cast<const char16_t*>(ot_get_valptr(session, item));
        // One null text drops the whole list, with the texts copied so far, so that no caller goes
        // on with part of the names: {"a", null} gives nullopt, not {"a"}.
        if (item->is_null() || !text) return std::nullopt;
        all.emplace_back(text);
    }
    return all;
}

// Finds a definition by its name, in the libraries that are given.
template <typename Definition>
std::uint32_t find_by_name(COB_THIS* session, std::uint32_t count, std::uint16_t type,
                           slots::counted<Definition> (*find)(OVSession* session, const char16_t* name)) {
    // Takes the arguments in the order of the script's call: the name first, then the optional
    // list of libraries. The object must be asked in this order, as each call moves on to the next
    // argument.
    sysfunc::arguments given(session, count);
    const std::u16string name(given.text());
    // Begins as an empty list rather than nullopt, so leaving the libraries out is a valid call.
    // Only texts_of can turn it into nullopt.
    std::optional<library_names> libraries = library_names();
    if (given.has_more()) libraries = texts_of(session, given.value());
    // Checked after both arguments have been taken, so that one test covers a null name as well as
    // a null list. The answer is then a reference of the asked type without an object.
    if (given.has_null() || !libraries) return give_object(session, type, nullptr);
    // Held in a variable so that the session lasts through the search and until the result has
    // been given to the script.
    reflection_session asked = OVSession::of(session, *libraries);
    // The counted reference that find returns is a temporary. It lives to the end of this
    // statement, so the pointer is still good inside give_object; storing the pointer for later
    // use would not be.
    return give_object(session, type, asked ? find(asked.get(), name.c_str()).get() : nullptr);
}

}  // namespace

// For functions that take no arguments from the script, hence the unnamed number. The expression
// is pasted into the body and relies on the parameter name session.
#define ANSWER(function, ...) \
    OV_EXPORT std::uint32_t function(COB_THIS* session, std::uint32_t) { return __VA_ARGS__; }
// The same for functions that read arguments; their expressions also use the parameter name count.
#define ANSWER_WITH(function, ...) \
    OV_EXPORT std::uint32_t function(COB_THIS* session, std::uint32_t count) { return __VA_ARGS__; }

// Types
ANSWER(TypeDefinition_GetName, give_text(session, &OVITypeDef::GetName))
ANSWER(TypeDefinition_GetLibraryName, give_text(session, &OVITypeDef::GetLibraryName))
ANSWER(TypeDefinition_GetDataTypeOf, give_text(session, &OVITypeDef::GetDataTypeOf))
ANSWER(TypeDefinition_GetCategory,
       give_enumerated(session, shown::typecategory::id, &OVITypeDef::GetCategory))
ANSWER(TypeDefinition_GetIsVariableLength, give_flag(session, &OVITypeDef::GetIsVariableLength))
ANSWER(TypeDefinition_GetIsSystemType, give_flag(session, &OVITypeDef::GetIsSystemType))
ANSWER(TypeDefinition_GetIsVisualType, give_flag(session, &OVITypeDef::GetIsVisualType))
ANSWER(TypeDefinition_GetIsStructure, give_flag(session, &OVITypeDef::GetIsStructure))

// Gives the definition of an enumeration itself, else that of the system class that the type descends from.
OV_EXPORT std::uint32_t TypeDefinition_GetClassType(COB_THIS* session, std::uint32_t) {
    std::uint32_t category = OV_CLASS;
    // A zero result from ask means that the question was answered. If it was not, the function
    // goes on to the search by name, as for any type that is no enumeration.
    if (!ask(session, &OVITypeDef::GetCategory, &category) && category == OV_ENUMERATION)
        return give_object(session, shown::classdefinition::id, called_on<OVITypeDef>(session));
    OVIString* name = nullptr;
    if (ask(session, &OVITypeDef::GetDataTypeOf, &name))
        return give_object(session, shown::classdefinition::id, nullptr);
    // Takes over the reference right away, so each return below releases the string. It must last
    // until the search is done, because text is read from it.
    auto owner = slots::counted<OVIString>::adopt(name);
    const char16_t* text;
    name->GetString(&text);
    reflection_session own = OVSession::of(session);
    slots::counted<OVITypeDef> found = find_type_definition(own.get(), text);
    // An unknown name does not end in null here: define_type is called with an empty description,
    // and its definition is given instead.
    if (!found) found = define_type(own.get(), {});
    return give_object(session, shown::classdefinition::id, found.get());
}

// Enumerations
ANSWER(EnumerationDefinition_GetEnumerationList,
       whole(session, shown::enumerationitemdefinition::id, enumeration_items()))
ANSWER_WITH(EnumerationDefinition_GetEnumeration,
            single(session, count, shown::enumerationitemdefinition::id, enumeration_items()))
ANSWER_WITH(EnumerationDefinition_EnumUpperBound, upper_bound(session, count, enumeration_items()))
ANSWER(EnumerationItemDefinition_getName, give_text(session, &OVIEnumerationItemDef::getName))
ANSWER(EnumerationItemDefinition_getValue, give_ulong(session, &OVIEnumerationItemDef::getValue))

// Classes
ANSWER(ClassDef_GetIsAutoinstantiate, give_flag(session, &OVIClassDef::GetIsAutoinstantiate))
ANSWER(ClassDef_GetAncestor,
       give_definition_of(session, shown::classdefinition::id, &OVIClassDef::GetAncestor))
ANSWER(ClassDef_GetWithInClass,
       give_definition_of(session, shown::classdefinition::id, &OVIClassDef::GetWithInClass))
ANSWER(ClassDef_GetVariableList, whole(session, shown::variabledefinition::id, variables))
ANSWER_WITH(ClassDef_GetVariable, single(session, count, shown::variabledefinition::id, variables))
ANSWER_WITH(ClassDef_GetNumVariables, upper_bound(session, count, variables))
ANSWER(ClassDef_GetRoutineList, whole(session, shown::scriptdefinition::id, routines))
ANSWER_WITH(ClassDef_GetRoutine, single(session, count, shown::scriptdefinition::id, routines))
ANSWER_WITH(ClassDef_GetNumScripts, upper_bound(session, count, routines))
ANSWER(ClassDef_GetNestedClassList, whole(session, shown::classdefinition::id, nested_classes))
ANSWER_WITH(ClassDef_GetNestedClass, single(session, count, shown::classdefinition::id, nested_classes))
ANSWER_WITH(ClassDef_GetNumNstClasses, upper_bound(session, count, nested_classes))
ANSWER_WITH(fn1DLowerBound, give_bound(session, count, [] { return 1; }))

OV_EXPORT std::uint32_t ClassDef_FindMatchingFunction(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::u16string name(given.text());
    // A second argument that is no array yields no type names and is not a failure, so the search
    // then runs with zero types.
    std::optional<library_names> types = texts_of(session, given.value());
    auto* definition = called_on<OVIClassDef>(session);
    if (given.has_null() || !types || !definition)
        return give_object(session, shown::scriptdefinition::id, nullptr);
    // Two parallel lists: this one owns the strings and releases them on every return, while the
    // other holds the bare pointers in the consecutive form that FindMatchingFunction takes.
    std::vector<slots::counted<OVIString>> texts;
    std::vector<OVIString*> pointers;
    // The name goes in front so that one loop makes all strings. For "add" with {"int", "string"}
    // there are three pointers: the first is the name, and the other two are passed as types with
    // the count 2.
    types->insert(types->begin(), name);
    for (const std::u16string& each : *types) {
        OVIString* made;
        // Strings made in earlier rounds are already owned by texts, so leaving here releases
        // them.
        if (CreateOVIString(each.c_str(), &made) < 0)
            return give_object(session, shown::scriptdefinition::id, nullptr);
        texts.push_back(slots::counted<OVIString>::adopt(made));
        pointers.push_back(made);
    }
    OVIScriptDef* found = nullptr;
    // With no types, data() + 1 is the position just past the end. That is allowed as long as it
    // is not read, and the count passed is 0. The result is not looked at: found stays null unless
    // a routine is set.
    definition->FindMatchingFunction(pointers[0], pointers.data() + 1,
                                     static_cast<std::uint32_t>(pointers.size() - 1), &found);
    // Releases the reference from the search when the function returns, which is after give_object
    // has used the pointer.
    auto owner = slots::counted<OVIScriptDef>::adopt(found);
    return give_object(session, shown::scriptdefinition::id, found);
}

// Functions and events
ANSWER(ScriptDef_GetName, give_text(session, &OVIScriptDef::GetName))
ANSWER(ScriptDef_GetSource, give_text(session, &OVIScriptDef::GetSource))
ANSWER(ScriptDef_GetKind, give_ulong(session, &OVIScriptDef::GetKind))
ANSWER(ScriptDef_GetIsScripted, give_flag(session, &OVIScriptDef::GetIsScripted))
ANSWER(ScriptDef_GetIsLocallyScripted, give_flag(session, &OVIScriptDef::GetIsLocallyScripted))
ANSWER(ScriptDef_GetIsLocallyDefined, give_flag(session, &OVIScriptDef::GetIsLocallyDefined))
ANSWER(ScriptDef_GetExternalUserFunction, give_text(session, &OVIScriptDef::GetExternalUserFunction))
ANSWER(ScriptDef_GetSystemFunction, give_text(session, &OVIScriptDef::GetSystemFunction))
ANSWER(ScriptDef_GetAliasName, give_text(session, &OVIScriptDef::GetAliasName))
ANSWER(ScriptDef_GetAccess, give_enumerated(session, shown::accesslevel::id, &OVIScriptDef::GetAccess))
ANSWER(ScriptDef_GetEventIdName, give_text(session, &OVIScriptDef::GetEventIdName))
ANSWER(ScriptDef_GetEventId, give_long(session, &OVIScriptDef::GetEventId))
ANSWER(ScriptDef_GetIsRPCFunction, give_flag(session, &OVIScriptDef::GetIsRPCFunction))
ANSWER(ScriptDef_GetIsExternalEvent, give_flag(session, &OVIScriptDef::GetIsExternalEvent))
ANSWER(ScriptDef_GetArgumentList, whole(session, shown::variabledefinition::id, arguments))
ANSWER_WITH(ScriptDef_GetArgument, single(session, count, shown::variabledefinition::id, arguments))
ANSWER_WITH(ScriptDef_ArgsUpperBound, upper_bound(session, count, arguments))
ANSWER(ScriptDef_GetLocalVariableList, whole(session, shown::variabledefinition::id, local_variables))
ANSWER_WITH(ScriptDef_GetLocalVariable,
            single(session, count, shown::variabledefinition::id, local_variables))
ANSWER_WITH(ScriptDef_LocsUpperBound, upper_bound(session, count, local_variables))

// For a routine without a result this gives an object variable without an object, not null.
OV_EXPORT std::uint32_t ScriptDef_GetReturnType(COB_THIS* session, std::uint32_t) {
    auto* definition = static_cast<OVScriptDefLocal*>(called_on<OVIScriptDef>(session));
    // has_result belongs to the local class, hence the cast above. A missing definition takes the
    // same way out as a routine without a result.
    if (definition && definition->has_result())
        return give_definition_of(session, shown::typedefinition::id, &OVIScriptDef::GetReturnType);
    return sysfunc::give(session, {0, value_word::heap, shown::typedefinition::id});
}

// Variables and arguments
ANSWER(VariableDef_GetName, give_text(session, &OVIVariableDef::GetName))
ANSWER(VariableDef_GetIsLocallyDefined, give_flag(session, &OVIVariableDef::GetIsLocallyDefined))
ANSWER(VariableDef_GetOverridesAncestorValue, give_flag(session, &OVIVariableDef::GetOverridesAncestorValue))
ANSWER(VariableDef_GetReadAccess,
       give_enumerated(session, shown::accesslevel::id, &OVIVariableDef::GetReadAccess))
ANSWER(VariableDef_GetWriteAccess,
       give_enumerated(session, shown::accesslevel::id, &OVIVariableDef::GetWriteAccess))
ANSWER(VariableDef_GetIsConstant, give_flag(session, &OVIVariableDef::GetIsConstant))
ANSWER(VariableDef_GetArgumentKind,
       give_enumerated(session, shown::argumentkind::id, &OVIVariableDef::GetArgumentKind))
ANSWER(VariableDef_GetKind, give_enumerated(session, shown::variablekind::id, &OVIVariableDef::GetKind))
ANSWER(VariableDef_GetIsUserDefined, give_flag(session, &OVIVariableDef::GetIsUserDefined))
ANSWER(VariableDef_GetCardinality,
       give_definition_of(session, shown::variablecardinalitydefinition::id, &OVIVariableDef::GetCardinality))
ANSWER(VariableDef_GetTypeInfo,
       give_definition_of(session, shown::typedefinition::id, &OVIVariableDef::GetTypeDefinition))

OV_EXPORT std::uint32_t VariableDef_GetIsControl(COB_THIS* session, std::uint32_t) {
    auto* definition = static_cast<OVVariableDefLocal*>(called_on<OVIVariableDef>(session));
    // The answer is a number; any value but 0 becomes true. Without a definition or an answer the
    // script gets a null boolean, not false.
    std::uint32_t told = 0;
    return !definition || is_nothing(definition->GetIsControl(&told))
               ? sysfunc::give_null(session, type_boolean)
               : sysfunc::give_boolean(session, told != 0);
}

OV_EXPORT std::uint32_t VariableDef_GetInitialValue(COB_THIS* session, std::uint32_t) {
    auto* definition = static_cast<OVVariableDefLocal*>(called_on<OVIVariableDef>(session));
    value_record value;
    // A nonzero result means that no value was copied. The null given then has the type int,
    // whatever the type of the variable.
    if (!definition || definition->copy_initial_value(session, &value))
        return sysfunc::give_null(session, type_int);
    return sysfunc::give(session, value);
}

ANSWER(VariableCardinalityDef_GetCardinality,
       give_enumerated(session, shown::cardinalitykind::id, &OVIVariableCardinalityDef::GetCardinality))
ANSWER(VariableCardinalityDef_GetArrayDefns, whole(session, shown::arraybounds::id, array_bounds()))
ANSWER_WITH(VariableCardinalityDef_GetArrayDefn,
            single(session, count, shown::arraybounds::id, array_bounds()))
ANSWER_WITH(VariableCardinalityDef_UpperBound, upper_bound(session, count, array_bounds()))
ANSWER(ArrayBounds_getLowerbound, give_long(session, &OVIArrayBounds::getLowerbound))
ANSWER(ArrayBounds_getUpperbound, give_long(session, &OVIArrayBounds::getUpperbound))

// Finding definitions
ANSWER_WITH(fnFindClass, find_by_name(session, count, shown::classdefinition::id, find_class_definition))
ANSWER_WITH(fnFindType, find_by_name(session, count, shown::typedefinition::id, find_type_definition))
ANSWER_WITH(fnFindFunctionDefinition,
            find_by_name(session, count, shown::scriptdefinition::id, find_script_definition))

OV_EXPORT std::uint32_t Kernobject_getClassDefinition(COB_THIS* session, std::uint32_t) {
    // Without a current object the handle is no_class_handle, so ob_get_obinst_class_hndl is not
    // called with an empty reference.
    ob_class_hndl handle = session->current_object
                               ? ob_get_obinst_class_hndl(session, session->current_object)
                               : no_class_handle;
    OVIClassDef* found = nullptr;
    // The session reference is a temporary that ends with this statement. The definition is kept
    // by the reference that comes with found, which is adopted next.
    define_class(OVSession::of(session).get(), {group_of(handle), class_of(handle)}, &found);
    auto owner = slots::counted<OVIClassDef>::adopt(found);
    return give_object(session, shown::classdefinition::id, found);
}

// Releases the reference that the script object has to its definition.
OV_EXPORT std::uint32_t ClassDefinitionObject_destroyObject(COB_THIS* session, std::uint32_t) {
    QuillonLevelObject* level = QuillonLevelObject::fromInstance(session, session->current_object);
    // Without a bound object there is nothing to release, and the script gets the same result as
    // after a release.
    if (!level) return 1;
    // Must come before Release, which may delete the object: the instance would otherwise keep a
    // pointer to it. The pointer was read above, as it cannot be fetched from the instance after
    // this.
    QuillonLevelObject::bindInstance(session, session->current_object, nullptr);
    level->Release();
    return 1;
}

// Script functions for call trees and their nodes.
#include "answers.h"
#include "systemtypes/tracing.h"

using namespace tracing;

namespace {

// Returns a name that `read` finds for the node.
template <typename Read>
std::uint32_t give_name(COB_THIS* session, Read read) {
    // Names are looked up through the trace of the node's own tree. The result is made a string of
    // its own, whatever kind of text `read` returns.
    return give_text_of<tree_node>(session, [read](const tree_node& node) {
        return std::u16string(read(*node.tree.trace->names(), node));
    });
}
// `value` is an index into the node's values, not the number to return. What an index means
// depends on the node's kind: the object is value 2 of a routine but value 1 of an object
// activity.
std::uint32_t give_ulong(COB_THIS* session, std::uint32_t value) {
    return give_number_of<tree_node, type_ulong>(
        session, [value](const tree_node& node) { return node.values[value]; });
}
// Serves user and error nodes, the kinds whose activities have a text at every moment.
std::uint32_t give_message(COB_THIS* session) {
    return give_text_of<tree_node>(session, [](const tree_node& node) { return node.text; });
}
// Serves both the argument of a user node and the severity of an error node, since each is the
// first value of its activity.
std::uint32_t give_number(COB_THIS* session) {
    return give_number_of<tree_node, type_long>(session,
                                                [](const tree_node& node) { return node.values[0]; });
}
// Lines, user events and errors offer a script only this time; routines, garbage collections,
// objects and SQL statements also offer the time from give_left().
std::uint32_t give_entered(COB_THIS* session) {
    return give_seconds<tree_node>(session, [](const tree_node& node) { return node.entered; });
}
std::uint32_t give_left(COB_THIS* session) {
    return give_seconds<tree_node>(session, [](const tree_node& node) { return node.left; });
}

}  // namespace

// Several names share one body below, because a body finds its tree or node from the object that
// the script called it on. A change to give_entered() therefore affects seven script functions.
OV_SYSTEM_FUNCTION(trTree_SetTraceFileName, set_trace_file<tree_model>)
OV_SYSTEM_FUNCTION(trTree_BuildModel, build_model)
OV_TRACE_ANSWER(trTree_DestroyModel, destroy_model)
OV_TRACE_ANSWER(trTree_DeleteModel, delete_model)
OV_TRACE_ANSWER(trTree_GetCollectionTime, give_collection_time)
OV_TRACE_ANSWER(trTree_GetNumberOfActivities, give_activity_count)
OV_TRACE_ANSWER(trTree_GetTraceFileName, give_file_name)
OV_TRACE_ANSWER(trTree_GetTraceApplicationName, give_application_name)
OV_TRACE_ANSWER(treeRoutine_GetEnterTimerValue, give_entered)
OV_TRACE_ANSWER(treeRoutine_GetExitTimerValue, give_left)
OV_TRACE_ANSWER(treeGC_GetEnterTimerValue, give_entered)
OV_TRACE_ANSWER(treeGC_GetExitTimerValue, give_left)
OV_TRACE_ANSWER(treeObject_GetEnterTimerValue, give_entered)
OV_TRACE_ANSWER(treeObject_GetExitTimerValue, give_left)
OV_TRACE_ANSWER(treeESQL_GetEnterTimerValue, give_entered)
OV_TRACE_ANSWER(treeESQL_GetExitTimerValue, give_left)
OV_TRACE_ANSWER(treeLine_GetTimerValue, give_entered)
OV_TRACE_ANSWER(treeUser_GetTimerValue, give_entered)
OV_TRACE_ANSWER(treeError_GetTimerValue, give_entered)
OV_TRACE_ANSWER(treeUser_GetMessage, give_message)
OV_TRACE_ANSWER(treeError_GetMessage, give_message)
OV_TRACE_ANSWER(treeUser_GetArgument, give_number)
OV_TRACE_ANSWER(treeError_GetSeverity, give_number)

OV_EXPORT std::uint32_t treeComposite_EntryList(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const sysfunc::variable list = given.reference();
    constexpr std::uint16_t type = system_type::tracetreenode::id;
    // One function serves the tree and its nodes. A built tree lists its top nodes, and a node
    // that can hold others lists its children; whatever passes neither test gets tracenomodel.
    if (const auto* tree = called_on<tree_model>(session); tree && tree->is_built())
        return give_nodes(session, list, type, tree->made.top);
    const auto* node = called_on<tree_node>(session);
    return node && node->holds_others() ? give_nodes(session, list, type, node->children)
                                        : give_outcome(session, outcome::tracenomodel);
}

OV_EXPORT std::uint32_t treeNode_GetActivityType(COB_THIS* session, std::uint32_t) {
    // The tree itself is no activity, so it needs a number of its own here; nodes answer with the
    // number of their kind.
    constexpr std::int16_t whole_tree = 11;
    if (called_on<tree_model>(session)) return sysfunc::give_int(session, whole_tree);
    return give_number_of<tree_node, type_int>(
        session, [](const tree_node& node) { return static_cast<std::uint32_t>(node.kind); });
}

// Called on something other than a node, this passes on null, just as for a node whose parent is
// null.
OV_EXPORT std::uint32_t treeNode_GetParentNode(COB_THIS* session, std::uint32_t) {
    const auto* node = called_on<tree_node>(session);
    return give_node(session, system_type::kernobject::id, node ? node->parent : nullptr);
}

// The first two values of a routine are its class and its slot. The slot alone names nothing, so
// both are needed for the lookup.
OV_EXPORT std::uint32_t treeRoutine_GetName(COB_THIS* session, std::uint32_t) {
    return give_name(session, [](activity_names& names, const tree_node& node) {
        return names.routine(node.values[0], node.values[1]);
    });
}
// The test for a node comes first because the names are reached through it; without a node the
// answer is false.
OV_EXPORT std::uint32_t treeRoutine_GetIsEvent(COB_THIS* session, std::uint32_t) {
    const auto* node = called_on<tree_node>(session);
    return sysfunc::give_boolean(
        session, node && node->tree.trace->names()->is_event(node->values[0], node->values[1]));
}
// The class alone is enough here, so the slot is not used.
OV_EXPORT std::uint32_t treeRoutine_GetClassName(COB_THIS* session, std::uint32_t) {
    return give_name(session, [](activity_names& names, const tree_node& node) {
        return names.class_of_routine(node.values[0]);
    });
}
// The library is found from the same first value as the class.
OV_EXPORT std::uint32_t treeRoutine_GetLibraryName(COB_THIS* session, std::uint32_t) {
    return give_name(
        session, [](activity_names& names, const tree_node& node) { return names.library(node.values[0]); });
}
// The first value of an object activity is the object's class, looked up with class_name() and not
// with the class_of_routine() that routines use.
OV_EXPORT std::uint32_t treeObject_GetClassName(COB_THIS* session, std::uint32_t) {
    return give_name(session, [](activity_names& names, const tree_node& node) {
        return names.class_name(node.values[0]);
    });
}
// The statement's name follows from the first value alone, so the trace's names are passed in but
// not used.
OV_EXPORT std::uint32_t treeESQL_GetName(COB_THIS* session, std::uint32_t) {
    return give_name(session, [](activity_names&, const tree_node& node) {
        return activity_names::statement(node.values[0]);
    });
}
// The object comes after the class and the slot in a routine's values.
OV_EXPORT std::uint32_t treeRoutine_GetObjectId(COB_THIS* session, std::uint32_t) {
    return give_ulong(session, 2);
}
// An object activity has no slot, so the object directly follows the class.
OV_EXPORT std::uint32_t treeObject_GetObjectId(COB_THIS* session, std::uint32_t) {
    return give_ulong(session, 1);
}
OV_EXPORT std::uint32_t treeLine_GetLineNumber(COB_THIS* session, std::uint32_t) {
    return give_ulong(session, 0);
}
// The answer is true for object_create and also when there is no node; a node of another kind,
// such as object_destroy, gives false. It is returned as a ulong, unlike the boolean of
// treeRoutine_GetIsEvent().
OV_EXPORT std::uint32_t treeObject_GetIsCreate(COB_THIS* session, std::uint32_t) {
    const auto* node = called_on<tree_node>(session);
    return sysfunc::give_ulong(session, !node || node->kind == activity::object_create);
}

#include "calltree.h"

namespace tracing {

const char16_t* tree_node::scriptClassName() {
    switch (kind) {
        case activity::routine: return u"TraceTreeRoutine";
        case activity::object_create:
        case activity::object_destroy: return u"TraceTreeObject";
        case activity::garbage_collect: return u"TraceTreeGarbageCollect";
        case activity::sql: return u"TraceTreeESQL";
        case activity::user: return u"TraceTreeUser";
        case activity::error: return u"TraceTreeError";
        default: return u"TraceTreeLine";
    }
}

// Whether an exit belongs to an entry. A section begins during the call of BeginTrace() and ends during that
// of EndTrace(). So its entry is paired with the exit of BeginTrace(), and its exit with the entry of
// EndTrace().
static bool fits(const tree_node& entered, const told_activity& left) {
    if (entered.kind != left.kind) return false;
    if (left.kind != activity::routine) return true;
    return (entered.values[0] == left.values[0] && entered.values[1] == left.values[1]) ||
           entered.values[0] == section_class || left.values[0] == section_class;
}

void call_tree::take(const told_activity& what) {
    if (what.kind == activity::section) return;
    what.when == moment::exit ? leave(what) : add(what);
}

void call_tree::add(const told_activity& what) {
    tree_node& added = nodes_.emplace_back(*this, holder_, what);
    (holder_ ? holder_->children : top).push_back(&added);
    if (what.when != moment::entry) return;
    open_.push_back(&added);
    if (added.holds_others()) holder_ = &added;
}

// Ends the innermost node. Exits without an entry belong to what was entered before the section. If an exit
// doesn't fit, the trace is damaged, and the tree starts again after it.
void call_tree::leave(const told_activity& what) {
    if (open_.empty()) return;
    tree_node& ended = *open_.back();
    if (!fits(ended, what)) {
        open_.clear();
        holder_ = nullptr;
        return;
    }
    ended.left = what.time;
    if (ended.values[0] == section_class && what.kind == activity::routine) ended.values = what.values;
    open_.pop_back();
    holder_ = ended.holds_others() ? ended.parent : holder_;
}

}  // namespace tracing

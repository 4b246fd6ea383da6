// The call tree of a trace: what was entered holds what happened until it was left.
//
// Statements on databases hold nothing: what ran meanwhile, such as the events of a transaction, follows
// them.
#pragma once

#include <deque>

#include "recorder.h"
#include "reflect/levelobject.h"

namespace tracing {

class call_tree;
class trace_object;

class tree_node final : public QuillonLevelObject {
  public:
    tree_node(call_tree& its_tree, tree_node* its_parent, const told_activity& what)
        : tree(its_tree),
          parent(its_parent),
          kind(what.kind),
          values(what.values),
          entered(what.time),
          text(what.text) {}

    const char16_t* scriptClassName() override;
    // It belongs to its tree.
    void* destroy(std::uint32_t) override { return this; }
    bool holds_others() const {
        return kind == activity::routine || kind == activity::object_create ||
               kind == activity::object_destroy || kind == activity::garbage_collect;
    }

    call_tree& tree;
    tree_node* const parent;  // null at the top
    const activity kind;
    std::array<std::uint32_t, 3> values;
    const std::uint64_t entered;
    std::uint64_t left = 0;  // 0 for what the trace does not see the end of
    const std::u16string text;
    std::vector<tree_node*> children;
};

class call_tree {
  public:
    void take(const told_activity& what);

    std::vector<tree_node*> top;
    trace_object* trace = nullptr;  // that it is made of

  private:
    void add(const told_activity& what);
    void leave(const told_activity& what);

    std::deque<tree_node> nodes_;
    std::vector<tree_node*> open_;
    tree_node* holder_ = nullptr;  // the innermost open one that holds others
};

}  // namespace tracing

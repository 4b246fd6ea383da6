// The call tree of a trace. A node contains the activities between its entry and its exit.
//
// Nodes of database statements have no children: what ran meanwhile, such as events, follows them.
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
    std::uint64_t left = 0;  // 0 if the exit isn't in the trace
    const std::u16string text;
    std::vector<tree_node*> children;
};

class call_tree {
  public:
    void take(const told_activity& what);

    std::vector<tree_node*> top;
    trace_object* trace = nullptr;  // the trace that the tree is made from

  private:
    void add(const told_activity& what);
    void leave(const told_activity& what);

    std::deque<tree_node> nodes_;
    std::vector<tree_node*> open_;
    tree_node* holder_ = nullptr;  // the innermost open node that can have children
};

}  // namespace tracing

// How sheets divide an area: a tree whose leaves are groups of tabs. Arithmetic and text, without messages.
//
// A branch has two parts, side by side or one above the other. When only one of them has documents, it takes
// what the other one leaves; two alike share their room in the proportion that they have had.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "draw/geometry.h"
#include "gui/docking.h"

namespace gui::docking {

inline constexpr int splitter = 5;

constexpr bool is_across(side where) { return where == side::left || where == side::right; }

// Where a sheet is.
struct place {
    HWND page = nullptr;
    HWND floating = nullptr;  // a floating page that comes back here
    std::u16string kind, name;
    bool is_document = false;
    bool is_hidden = false;    // by the program
    bool is_expected = false;  // a saved layout knows it, and it has not come yet
    bool comes_first = false;  // the sheet's tab shows when it comes

    bool is_seen() const { return page && !is_hidden; }
    bool is_kept() const { return page || floating || is_expected; }
};

struct node {
    // For groups only.
    std::vector<place> places;
    std::size_t shown = 0;
    bool has_documents = false;  // the last such group stays, even when it is empty

    // For branches only.
    std::unique_ptr<node> first, second;
    bool across = false;
    std::array<int, 2> lengths{};

    draw::rectangle area;  // as arranged; {}: nothing of it can be seen

    bool is_group() const { return !first; }
    bool is_seen() const;
    bool holds_documents() const;
    place* shown_place() {
        return shown < places.size() && places[shown].is_seen() ? &places[shown] : nullptr;
    }
};

template <class Call>
void for_each_group(node& in, const Call& call) {
    if (in.is_group()) return call(in);
    for_each_group(*in.first, call);
    for_each_group(*in.second, call);
}

// Returns the first group that passes the test, or null.
template <class Test>
node* find_group(node& in, const Test& test) {
    if (in.is_group()) return test(in) ? &in : nullptr;
    node* const found = find_group(*in.first, test);
    return found ? found : find_group(*in.second, test);
}

void arrange(node& at, const draw::rectangle& area);
// Puts a node on one side of what is there now.
void split(node& at, side where, node added, int length);
// Removes places and groups that are no longer needed.
void tidy(node& root);
// Chooses another tab when the shown one can't be seen any more.
void show_any(node& group);

node* splitter_at(node& root, draw::point place);  // the branch that it belongs to
node* find_branch(node& root, const node* which);  // null when it has gone
draw::rectangle area_of_splitter(const node& branch);
void move_splitter(node& branch, draw::point by);

struct floating_window {
    draw::rectangle area;  // on the screen
    node root;
};
struct saved {
    node root;
    std::vector<floating_window> floating;
};
std::u16string write(const node& root, const std::vector<std::pair<draw::rectangle, const node*>>& floating);
std::optional<saved> read(std::u16string_view text);  // nothing for what is no layout

}  // namespace gui::docking

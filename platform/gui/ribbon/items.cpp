// The items of a bar, found by their handles.
#include <algorithm>

#include "gui/ribbon.h"
#include "shr/textview.h"

namespace gui::ribbon {

namespace {

std::u16string without_sign(std::u16string_view title) {
    std::u16string plain = shr::folded(title);
    std::erase(plain, u'&');
    return plain;
}

// Clears the text of a menu that is damaged or has no items.
void tidy_menu(std::u16string& text) {
    if (menu_text menu; !menu.read(text) || !menu.count()) text.clear();
}

void tidy(item& given) {
    for (std::u16string* const each : {&given.menu, &given.master_items, &given.recent_items})
        if (!each->empty()) tidy_menu(*each);
    if (given.kind != kind::combo_box) return;
    list_text list;
    if (!list.read(given.list_items) || !list.count()) given.list_items.clear();
    if (const std::optional<list_text::row> chosen = list.at(given.selected_position))
        given.text = chosen->text;
    else
        given.selected_position = 0;
}

// When a script changes only the text while a row is selected, the row with the new text is selected, or
// none.
void follow_text(item& given, const item& before) {
    list_text list;
    if (given.text == before.text || !given.selected_position ||
        given.selected_position != before.selected_position || !list.read(given.list_items))
        return;
    const auto has_text = [&](int position) {
        const auto row = list.at(position);
        return row && row->text == given.text;
    };
    if (has_text(given.selected_position)) return;
    given.selected_position = list.count();
    while (given.selected_position && !has_text(given.selected_position)) --given.selected_position;
}

}  // namespace

items* handles::owner_of(int handle) const {
    const auto found = owners_.find(handle);
    return found == owners_.end() ? nullptr : found->second;
}

int handles::take(items& owner) {
    int handle = ++given_;
    if (handle > last) {
        given_ = last;
        handle = free_.front();
        free_.pop_front();
    }
    owners_[handle] = &owner;
    return handle;
}

void handles::give_back(int handle) {
    owners_.erase(handle);
    free_.push_back(handle);
}

items::items(std::shared_ptr<handles> of_session) : handles_(std::move(of_session)) {}

items::~items() { forget_all(); }

void items::changed() {
    ++version_;
    if (const auto call = changed_) call();
}

const item* items::find(int handle) const {
    const auto found = nodes_.find(handle);
    return found == nodes_.end() ? nullptr : &found->second.content;
}

const item* items::find(int handle, kind wanted) const {
    const item* const found = find(handle);
    return found && found->kind == wanted ? found : nullptr;
}

int items::parent_of(int handle) const {
    const auto found = nodes_.find(handle);
    return found == nodes_.end() ? 0 : found->second.parent;
}

bool items::is_enabled(int handle) const {
    const item* const found = find(handle);
    return found && found->enabled && (!parent_of(handle) || is_enabled(parent_of(handle)));
}

const std::vector<int>& items::in(int handle) const {
    static const std::vector<int> none;
    const auto found = nodes_.find(handle);
    return found == nodes_.end() ? none : found->second.items;
}

std::vector<int> items::all() const {
    std::vector<int> found;
    const auto add = [&](const auto& again, const std::vector<int>& list) -> void {
        for (const int each : list) {
            found.push_back(each);
            again(again, in(each));
        }
    };
    for (const std::vector<int>* const list : {&application_buttons_, &tab_buttons_, &categories_})
        add(add, *list);
    return found;
}

template <class Test>
int items::first(const Test& fits) const {
    const std::vector<int> each = all();
    const auto found = std::ranges::find_if(each, [&](int one) { return fits(*find(one)); });
    return found == each.end() ? -1 : *found;
}

int items::find_title(kind wanted, std::u16string_view title) const {
    const std::u16string sought = without_sign(title);
    if (sought.empty()) return -1;
    return first(
        [&](const item& each) { return each.kind == wanted && without_sign(each.title()) == sought; });
}

int items::find_tag(std::u16string_view tag, std::optional<kind> wanted) const {
    if (tag.empty()) return -1;
    return first(
        [&](const item& each) { return each.tag == tag && each.kind == wanted.value_or(each.kind); });
}

// `above` is empty for the bar itself.
bool items::can_hold(std::optional<kind> above, kind which) {
    switch (which) {
        case kind::application_button:
        case kind::tab_button:
        case kind::category: return !above;
        case kind::panel: return above == kind::category;
        case kind::group:
        case kind::large_button: return above == kind::panel;
        default: return above == kind::panel || above == kind::group;
    }
}

// Returns the list of this parent for items of this kind; null when it can't have any.
std::vector<int>* items::list_for(kind which, int parent) {
    const item* const above = find(parent);
    if ((parent && !above) || !can_hold(above ? std::optional(above->kind) : std::nullopt, which))
        return nullptr;
    switch (which) {
        case kind::application_button: return &application_buttons_;
        case kind::tab_button: return &tab_buttons_;
        case kind::category: return &categories_;
        default: return &nodes_.at(parent).items;
    }
}

int items::add(int parent, std::size_t place, const item& given) {
    std::vector<int>* const list = list_for(given.kind, parent);
    const bool is_second = given.kind == kind::application_button && application_button();
    if (!list || is_second || !handles_->left()) return -1;
    const int handle = handles_->take(*this);
    list->insert(list->begin() + static_cast<std::ptrdiff_t>(std::min(place, list->size())), handle);
    item& made = nodes_.emplace(handle, node{given, parent, {}}).first->second.content;
    made.handle = handle;
    tidy(made);
    return handle;
}

int items::insert(int parent, std::size_t place, const item& given) {
    const int handle = add(parent, place, given);
    if (handle > 0) changed();
    return handle;
}

int items::insert_before(int before, int parent, const item& given) {
    const std::vector<int>* const list = list_for(given.kind, parent);
    if (!list) return -1;
    const auto found = std::ranges::find(*list, before);
    return found == list->end() ? -1 : insert(parent, static_cast<std::size_t>(found - list->begin()), given);
}
int items::insert_first(int parent, const item& given) { return insert(parent, 0, given); }
int items::insert_last(int parent, const item& given) { return insert(parent, SIZE_MAX, given); }

bool items::set(int handle, const item& given) {
    const auto found = nodes_.find(handle);
    if (found == nodes_.end() || found->second.content.kind != given.kind) return false;
    item next = given;
    next.handle = handle;
    follow_text(next, found->second.content);
    tidy(next);
    found->second.content = std::move(next);
    changed();
    return true;
}

void items::forget(int handle) {
    const node gone = std::move(nodes_.extract(handle).mapped());
    handles_->give_back(handle);
    for (const int each : gone.items) forget(each);
}

bool items::remove(int handle) {
    const item* const found = find(handle);
    if (!found) return false;
    std::vector<int>& list = *list_for(found->kind, parent_of(handle));
    const auto next = list.erase(std::ranges::find(list, handle));
    if (handle == active_) active_ = next != list.end() ? *next : list.empty() ? 0 : list.back();
    forget(handle);
    changed();
    return true;
}

void items::forget_all() {
    for (const auto& [handle, _] : nodes_) handles_->give_back(handle);
    nodes_.clear();
    for (std::vector<int>* const list : {&application_buttons_, &tab_buttons_, &categories_}) list->clear();
    active_ = 0;
}

bool items::set_application_button(const item& given) {
    if (const int there = application_button()) return set(there, given);
    return given.kind == kind::application_button && insert_last(0, given) > 0;
}

// Returns the chosen category. When that is hidden, it is the next one, else the one before.
int items::active() const {
    const auto seen = [this](int each) { return find(each)->visible; };
    const auto chosen = std::ranges::find(categories_, active_);
    const auto from = chosen == categories_.end() ? categories_.begin() : chosen;
    if (const auto next = std::find_if(from, categories_.end(), seen); next != categories_.end())
        return *next;
    const auto before = std::find_if(std::make_reverse_iterator(from), categories_.rend(), seen);
    return before == categories_.rend() ? 0 : *before;
}

void items::set_active(int category) {
    if (!find(category, kind::category) || active_ == category) return;
    active_ = category;
    changed();
}

}  // namespace gui::ribbon

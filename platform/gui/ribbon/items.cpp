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

// What is damaged or has no items counts as none.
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

items::~items() {
    for (const auto& [handle, _] : nodes_) handles_->give_back(handle);
}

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

const std::vector<int>& items::in(int handle) const {
    static const std::vector<int> none;
    const auto found = nodes_.find(handle);
    return found == nodes_.end() ? none : found->second.items;
}

template <class Test>
int items::first(const Test& fits) const {
    const auto search = [&](const auto& again, const std::vector<int>& list) -> int {
        for (const int each : list) {
            if (fits(*find(each))) return each;
            if (const int below = again(again, in(each)); below > 0) return below;
        }
        return -1;
    };
    if (application_button_ && fits(*find(application_button_))) return application_button_;
    const int button = search(search, tab_buttons_);
    return button > 0 ? button : search(search, categories_);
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

// Where an item of this kind stands in this parent; null when it can't.
std::vector<int>* items::list_for(kind which, int parent) {
    if (!parent && which == kind::category) return &categories_;
    if (!parent && which == kind::tab_button) return &tab_buttons_;
    const auto found = nodes_.find(parent);
    if (found == nodes_.end()) return nullptr;
    const kind above = found->second.content.kind;
    const bool fits = which == kind::panel ? above == kind::category
                      : which == kind::group || which == kind::large_button
                          ? above == kind::panel
                          : which >= kind::small_button && (above == kind::panel || above == kind::group);
    return fits ? &found->second.items : nullptr;
}

int items::insert(int parent, std::size_t place, const item& given) {
    std::vector<int>* const list = list_for(given.kind, parent);
    if (!list || !handles_->left()) return -1;
    const int handle = handles_->take(*this);
    list->insert(list->begin() + static_cast<std::ptrdiff_t>(std::min(place, list->size())), handle);
    item& made = nodes_.emplace(handle, node{given, parent, {}}).first->second.content;
    made.handle = handle;
    tidy(made);
    changed();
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
    if (handle == application_button_) {
        application_button_ = 0;
    } else {
        std::vector<int>& list = *list_for(found->kind, parent_of(handle));
        const auto next = list.erase(std::ranges::find(list, handle));
        if (handle == active_) active_ = next != list.end() ? *next : list.empty() ? 0 : list.back();
    }
    forget(handle);
    changed();
    return true;
}

void items::clear() {
    for (const auto& [handle, _] : nodes_) handles_->give_back(handle);
    nodes_.clear();
    categories_.clear();
    tab_buttons_.clear();
    application_button_ = active_ = 0;
    changed();
}

bool items::set_application_button(const item& given) {
    if (given.kind != kind::application_button) return false;
    if (application_button_) return set(application_button_, given);
    if (!handles_->left()) return false;
    application_button_ = handles_->take(*this);
    nodes_.emplace(application_button_, node{given, 0, {}});
    return set(application_button_, given);
}

// When the chosen one is hidden, the next one takes its place, else the one before it.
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

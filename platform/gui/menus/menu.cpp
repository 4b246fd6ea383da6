#include "gui/menu.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

#include "gui/menus/menuwindows.h"
#include "shr/country.h"
#include "win/thread.h"

namespace gui {

namespace {

struct known_menus {
    struct entry {
        menu* which;
        std::uint32_t thread;
    };
    std::mutex lock;
    std::uint32_t last = 0;
    std::unordered_map<std::uint32_t, entry> entries;
};

known_menus& all_menus() {
    static known_menus& only = *new known_menus;
    return only;
}

bool can_be_chosen(const menu_item& item) { return !item.hidden && !item.separator && !item.heading; }

}  // namespace

char16_t marked_letter(std::u16string_view text) {
    for (std::size_t at = 0; (at = text.find(u'&', at)) != text.npos; at += 2)
        if (at + 1 < text.size() && text[at + 1] != u'&') return shr::folded_letter(text[at + 1]);
    return 0;
}

std::u16string without_marks(std::u16string_view text) {
    std::u16string made;
    for (const char16_t unit : text) made.append(unit == u'&' ? 2 : 1, unit);
    return made;
}

menu::menu() {
    known_menus& known = all_menus();
    std::scoped_lock guard(known.lock);
    number_ = ++known.last;
    known.entries[number_] = {this, win::this_thread_id()};
}

menu::~menu() {
    known_menus& known = all_menus();
    std::scoped_lock guard(known.lock);
    known.entries.erase(number_);
}

std::shared_ptr<menu> menu::of_number(std::uint32_t number) {
    known_menus& known = all_menus();
    std::scoped_lock guard(known.lock);
    const auto found = known.entries.find(number);
    const bool ours = found != known.entries.end() && found->second.thread == win::this_thread_id();
    return ours ? found->second.which->weak_from_this().lock() : nullptr;
}

bool menu::opens(const menu& other) const {
    return this == &other || std::ranges::any_of(items_, [&](const menu_item& item) {
               return item.below && item.below->opens(other);
           });
}

int menu::insert(int place, menu_item item) {
    if (item.below && item.below->opens(*this)) return -1;
    const int count = static_cast<int>(items_.size());
    if (place < 0 || place > count) place = count;
    items_.insert(items_.begin() + place, std::move(item));
    changed();
    return place;
}

void menu::remove(int place) {
    if (place < 0 || place >= static_cast<int>(items_.size())) return;
    items_.erase(items_.begin() + place);
    changed();
}

bool menu::replace(int place, menu_item item) {
    if (place < 0 || place >= static_cast<int>(items_.size()) || (item.below && item.below->opens(*this)))
        return false;
    items_[static_cast<std::size_t>(place)] = std::move(item);
    changed();
    return true;
}

void menu::clear() {
    items_.clear();
    changed();
}

const menu_item* menu::find(std::uint16_t command) const {
    for (const menu_item& item : items_) {
        if (item.command == command) return &item;
        if (const menu_item* const found = item.below ? item.below->find(command) : nullptr) return found;
    }
    return nullptr;
}

bool menu::change(std::uint16_t command, menu_item item) {
    for (std::size_t place = 0; place < items_.size(); ++place) {
        if (items_[place].command == command) return replace(static_cast<int>(place), std::move(item));
        if (items_[place].below && items_[place].below->find(command))
            return items_[place].below->change(command, std::move(item));
    }
    return false;
}

int menu::place_at(int position) const {
    for (int place = 0; place < static_cast<int>(items_.size()); ++place)
        if (!items_[static_cast<std::size_t>(place)].hidden && !position--) return place;
    return -1;
}

int menu::position_of(int place) const {
    const auto end = items_.begin() + std::clamp(place, 0, static_cast<int>(items_.size()));
    return static_cast<int>(std::count_if(items_.begin(), end, [](const menu_item& i) { return !i.hidden; }));
}

void menu::set_look(menu_look look) {
    look_ = std::move(look);
    changed();
}

void menu::changed() {
    for (HWND window : std::vector(shown_in_)) tell_menu_changed(window);
}

void menu_windows::add(menu& shown, HWND window) { shown.shown_in_.push_back(window); }
void menu_windows::remove(menu& shown, HWND window) { std::erase(shown.shown_in_, window); }

item_text text_of(const menu_item& item) {
    const std::u16string_view all = item.text;
    const std::size_t tab = all.find(u'\t');
    if (tab != all.npos) return {all.substr(0, tab), std::u16string(all.substr(tab + 1))};
    return {all, item.below ? std::u16string() : name_of_shortcut(item.shortcut)};
}

int next_item(const menu& in, int from, int step) {
    const int count = static_cast<int>(in.items().size());
    for (int tried = 0, place = from; tried < count; ++tried, place += step) {
        place = (place + count) % count;
        if (can_be_chosen(in.items()[static_cast<std::size_t>(place)])) return place;
    }
    return -1;
}

lettered_item item_with_letter(const menu& in, char16_t letter, int after, bool first_letters) {
    const char16_t wanted = shr::folded_letter(letter);
    const int count = static_cast<int>(in.items().size());
    for (const bool by_first : {false, true}) {
        if (by_first && !first_letters) break;
        lettered_item found;
        for (int step = 1; step <= count; ++step) {
            const int place = (std::max(after, -1) + step) % count;
            const menu_item& item = in.items()[static_cast<std::size_t>(place)];
            if (!can_be_chosen(item)) continue;
            const char16_t marked = marked_letter(item.text);
            const char16_t its_letter = !by_first                     ? marked
                                        : marked || item.text.empty() ? u'\0'
                                                                      : item.text[0];
            if (!its_letter || shr::folded_letter(its_letter) != wanted) continue;
            if (found.place >= 0)
                found.only = false;
            else
                found.place = place;
        }
        if (found.place >= 0) return found;
    }
    return {};
}

}  // namespace gui

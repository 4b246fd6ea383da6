// Layouts as text. They come from outside: what does not fit is refused as a whole.
#include <algorithm>

#include "gui/docking/layout.h"
#include "shr/json.h"

namespace gui::docking {

namespace {

using namespace shr;

constexpr int deepest = 64, longest = 32767;

class writer {
  public:
    void write(json::item object, const node& from) {
        if (!from.is_group()) {
            out.set(object, u"across", from.across);
            write_numbers(object, u"lengths", from.lengths);
            write(out.set(object, u"first", json::empty_object{}), *from.first);
            return write(out.set(object, u"second", json::empty_object{}), *from.second);
        }
        out.set(object, u"documents", from.has_documents);
        const json::item sheets = out.set(object, u"sheets", json::empty_array{});
        for (std::size_t number = 0; number < from.places.size(); ++number) {
            const place& each = from.places[number];
            if (!each.page && !each.is_expected) continue;
            const json::item sheet = out.add(sheets, json::empty_object{});
            out.set(sheet, u"kind", std::u16string_view(each.kind));
            out.set(sheet, u"name", std::u16string_view(each.name));
            if (number == from.shown) out.set(sheet, u"shown", true);
        }
    }
    template <class Numbers>
    void write_numbers(json::item object, std::u16string_view key, const Numbers& numbers) {
        const json::item list = out.set(object, key, json::empty_array{});
        for (const int each : numbers) out.add(list, std::int64_t{each});
    }

    json::document out;
};

class reader {
  public:
    explicit reader(const json::document& from) : from_(from) {}

    bool read(json::item object, node& into, int depth) const {
        if (depth > deepest || from_.kind_of(object) != json::kind::object) return false;
        if (const json::item first = from_.find(object, u"first"); first != json::no_item) {
            into.across = from_.boolean(from_.find(object, u"across")).value_or(false);
            into.first = std::make_unique<node>();
            into.second = std::make_unique<node>();
            return read_numbers(from_.find(object, u"lengths"), into.lengths) &&
                   std::ranges::min(into.lengths) >= 0 && read(first, *into.first, depth + 1) &&
                   read(from_.find(object, u"second"), *into.second, depth + 1);
        }
        into.has_documents = from_.boolean(from_.find(object, u"documents")).value_or(false);
        const json::item sheets = from_.find(object, u"sheets");
        for (std::int32_t number = 0; number < from_.count(sheets); ++number) {
            const json::item sheet = from_.child(sheets, number);
            place made{.is_expected = true};
            made.kind = from_.string(from_.find(sheet, u"kind")).value_or(u"");
            made.name = from_.string(from_.find(sheet, u"name")).value_or(u"");
            made.comes_first = from_.boolean(from_.find(sheet, u"shown")).value_or(false);
            if (made.comes_first) into.shown = into.places.size();
            into.places.push_back(std::move(made));
        }
        return true;
    }
    template <std::size_t Count>
    bool read_numbers(json::item list, std::array<int, Count>& numbers) const {
        for (std::size_t number = 0; number < Count; ++number) {
            const auto value = from_.integer(from_.child(list, static_cast<std::int64_t>(number)));
            if (!value) return false;
            numbers[number] = static_cast<int>(std::clamp<std::int64_t>(*value, -longest, longest));
        }
        return true;
    }

  private:
    const json::document& from_;
};

}  // namespace

std::u16string write(const node& root, const std::vector<std::pair<draw::rectangle, const node*>>& floating) {
    writer to;
    const json::item all = to.out.begin(json::empty_object{});
    to.write(to.out.set(all, u"area", json::empty_object{}), root);
    const json::item windows = to.out.set(all, u"floating", json::empty_array{});
    for (const auto& [area, its_root] : floating) {
        const json::item window = to.out.add(windows, json::empty_object{});
        to.write_numbers(window, u"place", std::array{area.left, area.top, area.right, area.bottom});
        to.write(window, *its_root);
    }
    return to.out.text(all);
}

std::optional<saved> read(std::u16string_view text) {
    json::document document;
    saved made;
    if (!document.read(text).empty()) return std::nullopt;
    const reader from(document);
    if (!from.read(document.find(document.root(), u"area"), made.root, 0) || !made.root.holds_documents())
        return std::nullopt;
    const json::item windows = document.find(document.root(), u"floating");
    for (std::int32_t number = 0; number < document.count(windows); ++number) {
        const json::item window = document.child(windows, number);
        std::array<int, 4> place{};
        floating_window each;
        if (!from.read_numbers(document.find(window, u"place"), place) || !from.read(window, each.root, 0))
            return std::nullopt;
        each.area = {place[0], place[1], place[2], place[3]};
        if (each.area.empty()) return std::nullopt;
        made.floating.push_back(std::move(each));
    }
    return made;
}

}  // namespace gui::docking

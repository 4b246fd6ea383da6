#include "gui/theme/themefile.h"

#include <algorithm>
#include <mutex>

#include "gui/window.h"
#include "shr/json.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace gui::theme {

namespace {

constexpr std::size_t longest_file = 1 << 20;

constexpr struct {
    std::u16string_view name;
    draw::colour palette::*colour;
} names[] = {
#define OV_COLOUR(name, rgb) {u"" #name, &palette::name},
#include "gui/theme/colours.def"
#undef OV_COLOUR
};

class reader {
  public:
    explicit reader(const shr::json::document& from) : from_(from) {}

    bool is_whole() const { return is_whole_; }

    // Unknown names of colours are ignored, since they may come from a later version.
    palette colours(shr::json::item of, palette usual) {
        const shr::json::item given = member(of, u"colours", shr::json::kind::object);
        for (std::int32_t each = 0; each < from_.count(given); ++each) {
            const shr::json::item item = from_.child(given, each);
            const auto found =
                std::ranges::find(names, from_.key(item), &std::decay_t<decltype(*names)>::name);
            const auto wanted = colour(item);
            if (found != std::end(names) && wanted) usual.*found->colour = *wanted;
        }
        return usual;
    }

    element read_element(shr::json::item of, const palette& usual) {
        element made;
        if (from_.kind_of(of) != shr::json::kind::object) is_whole_ = false;
        made.colours = &keep(colours(of, usual));
        if (const auto item = from_.find(of, u"text"); item != shr::json::no_item) made.text = colour(item);
        if (const auto item = from_.find(of, u"ground"); item != shr::json::no_item)
            made.ground = colour(item);
        if (const auto item = member(of, u"applies", shr::json::kind::boolean); item != shr::json::no_item)
            made.applies = from_.boolean(item).value_or(true);
        return made;
    }

    shr::json::item member(shr::json::item of, std::u16string_view name, shr::json::kind wanted) {
        const shr::json::item found = from_.find(of, name);
        if (found != shr::json::no_item && from_.kind_of(found) != wanted) is_whole_ = false;
        return found;
    }

  private:
    std::optional<draw::colour> colour(shr::json::item of) {
        const auto read = draw::read_colour(win::to_utf8(from_.string(of).value_or(u"")));
        is_whole_ = is_whole_ && read;
        return read;
    }

    const shr::json::document& from_;
    bool is_whole_ = true;
};

std::mutex lock;
std::shared_ptr<const theme_file> in_force;

}  // namespace

std::shared_ptr<const theme_file> theme_file::read(std::string_view bytes, std::u16string_view folder) {
    shr::json::document given;
    if (bytes.size() > longest_file || !given.read_bytes(bytes).empty() ||
        given.kind_of(given.root()) != shr::json::kind::object)
        return nullptr;
    reader from(given);
    const auto made = std::make_shared<theme_file>();
    made->folder_ = folder;
    made->colours_ = &keep(from.colours(given.root(), built_in_colours()));
    const shr::json::item elements = from.member(given.root(), u"elements", shr::json::kind::object);
    for (std::int32_t each = 0; each < given.count(elements) && from.is_whole(); ++each) {
        const shr::json::item item = given.child(elements, each);
        made->elements_[shr::folded(given.key(item))] = from.read_element(item, *made->colours_);
    }
    return from.is_whole() ? made : nullptr;
}

const element* theme_file::find(std::u16string_view name) const {
    const auto found = elements_.find(shr::folded(name));
    return found == elements_.end() ? nullptr : &found->second;
}

std::shared_ptr<const theme_file> current() {
    const std::scoped_lock guard(lock);
    return in_force;
}

void apply(std::shared_ptr<const theme_file> chosen) {
    if (!chosen && !current()) return;
    {
        const std::scoped_lock guard(lock);
        set_program_colours(chosen ? chosen->colours() : built_in_colours());
        in_force = std::move(chosen);
    }
    PostMessageW(HWND_BROADCAST, WM_THEMECHANGED, 0, 0);
}

}  // namespace gui::theme

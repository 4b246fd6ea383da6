#include "embed/typeicon.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "com/mediatypes.h"
#include "draw/painter.h"
#include "gui/drawings.h"
#include "gui/theme/theme.h"
#include "win/file.h"

namespace embed {

namespace {

constexpr int pixels = 48;

std::shared_ptr<draw::picture> icon_in(const std::u16string& path) {
    const auto bytes = win::read_file(path);
    return bytes ? draw::read_picture(std::as_bytes(std::span(*bytes))) : nullptr;
}

// The icon of the desktop for the type, also for fine screens; else one of ours.
std::shared_ptr<const draw::picture> icon_of(const std::string& type) {
    static std::mutex guard;
    static auto& known = *new std::map<std::string, std::shared_ptr<const draw::picture>>;
    const std::scoped_lock lock(guard);
    auto& icon = known[type];
    if (icon) return icon;
    const auto found = icon_in(com::icon_file(type, pixels)),
               fine = icon_in(com::icon_file(type, 2 * pixels));
    if (found && fine) found->add_size(fine);
    icon = found ? found : gui::drawing_of("file");
    return icon;
}

}  // namespace

void paint_icon(draw::painter& on, const draw::rectangle& area, const std::string& type,
                std::u16string_view name, const gui::look& look) {
    const draw::font& font = look.font ? *look.font : *gui::theme::usual_font();
    constexpr draw::text_options below{
        .across = draw::align::centre, .wrap = true, .too_long = draw::shorten::end};
    const int text = std::min(draw::measure(font, name, below, area.width()).height, 2 * font.height());
    const int top = std::max(area.top, area.top + (area.height() - pixels - text) / 2);
    const auto inside = on.clip(area);
    on.put({area.left + (area.width() - pixels) / 2, top}, *icon_of(type), {.area = {pixels, pixels}});
    on.write({area.left, top + pixels, area.right, top + pixels + text}, name, font, look.text, below);
}

stored_picture icon_with_name(const std::string& type, std::u16string_view name) {
    constexpr draw::size area{128, 88};
    const auto made = std::make_shared<draw::picture>(area, draw::white);
    {
        draw::painter painter(*made);
        paint_icon(painter, {0, 0, area.width, area.height}, type, name,
                   {.font = nullptr, .text = draw::black});
    }
    constexpr int units_an_inch = 2540, pixels_an_inch = 96;
    return {made, area.width * units_an_inch / pixels_an_inch, area.height * units_an_inch / pixels_an_inch,
            true};
}

}  // namespace embed

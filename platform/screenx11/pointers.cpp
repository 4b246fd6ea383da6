#include "screenx11/pointers.h"

#include <algorithm>
#include <utility>

#include "gui/numbers.h"
#include "win/latelibrary.h"

namespace x11 {

namespace {

const win::late_library& library() {
    static const win::late_library found("libxcb-cursor.so.0");
    return found;
}

#define THEMES(name) LATE_CALL(library(), xcb_cursor_##name)

struct stock_names {
    int number;
    const char* names[3];  // themes use different names; the last ones are in the display's own font
};

constexpr stock_names stock_pointers[] = {
    {IDC_ARROW, {"default", "left_ptr", nullptr}},
    {IDC_IBEAM, {"text", "xterm", nullptr}},
    {IDC_WAIT, {"wait", "watch", nullptr}},
    {IDC_CROSS, {"crosshair", "cross", nullptr}},
    {IDC_UPARROW, {"up-arrow", "up_arrow", "sb_up_arrow"}},
    {IDC_SIZENWSE, {"nwse-resize", "size_fdiag", "bottom_right_corner"}},
    {IDC_SIZENESW, {"nesw-resize", "size_bdiag", "bottom_left_corner"}},
    {IDC_SIZEWE, {"ew-resize", "size_hor", "sb_h_double_arrow"}},
    {IDC_SIZENS, {"ns-resize", "size_ver", "sb_v_double_arrow"}},
    {IDC_SIZEALL, {"all-scroll", "size_all", "fleur"}},
    {IDC_NO, {"not-allowed", "forbidden", "X_cursor"}},
    {IDC_HAND, {"pointer", "pointing_hand", "hand2"}},
    {IDC_APPSTARTING, {"progress", "left_ptr_watch", "watch"}},
    {IDC_HELP, {"help", "whats_this", "question_arrow"}},
};

}  // namespace

pointers::pointers(const connection& display) : connection_(display) {}

void pointers::prepare() {
    if (std::exchange(is_prepared_, true)) return;
    if (!library() ||
        THEMES(context_new)(connection_, const_cast<xcb_screen_t*>(&connection_.screen()), &theme_) < 0)
        theme_ = nullptr;
    const auto formats = connection_.ask(xcb_render_query_pict_formats, xcb_render_query_pict_formats_reply);
    if (!formats) return;
    for (auto one = xcb_render_query_pict_formats_formats_iterator(formats.get()); one.rem;
         xcb_render_pictforminfo_next(&one)) {
        const auto& bits = one.data->direct;
        if (one.data->depth == 32 && bits.alpha_mask == 0xFF && bits.alpha_shift == 24 &&
            bits.red_mask == 0xFF && bits.red_shift == 16 && bits.green_shift == 8 && bits.blue_shift == 0)
            format_ = one.data->id;
    }
}

pointers::~pointers() {
    if (theme_) THEMES(context_free)(theme_);
}

xcb_cursor_t pointers::stock(int number) {
    const auto known = stock_.find(number);
    if (known != stock_.end()) return known->second;
    prepare();
    xcb_cursor_t found = XCB_CURSOR_NONE;
    if (number == 0) {
        found = make({{1, 1}, {0}}, {});
    } else if (theme_) {
        const auto* entry = std::ranges::find(stock_pointers, number, &stock_names::number);
        if (entry == std::end(stock_pointers)) entry = stock_pointers;
        for (const char* name : entry->names)
            if (name && !found) found = THEMES(load_cursor)(theme_, name);
    }
    return stock_[number] = found;
}

xcb_cursor_t pointers::make(const pixel_block& picture, draw::point hot_spot) {
    prepare();
    if (!format_ || picture.area.empty() || picture.area.width > 512 || picture.area.height > 512)
        return XCB_CURSOR_NONE;
    const auto width = static_cast<std::uint16_t>(picture.area.width),
               height = static_cast<std::uint16_t>(picture.area.height);
    const xcb_pixmap_t pixels = xcb_generate_id(connection_);
    const xcb_gcontext_t context = xcb_generate_id(connection_);
    const xcb_render_picture_t source = xcb_generate_id(connection_);
    const xcb_cursor_t made = xcb_generate_id(connection_);
    xcb_create_pixmap(connection_, 32, pixels, connection_.root(), width, height);
    xcb_create_gc(connection_, context, pixels, 0, nullptr);
    for (int y = 0; y < height; y += 32) {  // requests have a limited length
        const int rows = std::min(32, height - y);
        xcb_put_image(connection_, XCB_IMAGE_FORMAT_Z_PIXMAP, pixels, context, width,
                      static_cast<std::uint16_t>(rows), 0, static_cast<std::int16_t>(y), 0, 32,
                      static_cast<std::uint32_t>(rows * width * 4),
                      reinterpret_cast<const std::uint8_t*>(picture.pixels.data() + std::size_t(y) * width));
    }
    xcb_render_create_picture(connection_, source, pixels, format_, 0, nullptr);
    xcb_render_create_cursor(connection_, made, source,
                             static_cast<std::uint16_t>(std::clamp(hot_spot.x, 0, width - 1)),
                             static_cast<std::uint16_t>(std::clamp(hot_spot.y, 0, height - 1)));
    xcb_render_free_picture(connection_, source);
    xcb_free_gc(connection_, context);
    xcb_free_pixmap(connection_, pixels);
    return made;
}

}  // namespace x11

// Buttons that drop down from a toolbar button: commands that the host passes, or those of a palette.
#include "draw/painter.h"
#include "interop.h"
#include "objmgr/slots.h"
#include "picker.h"

namespace toolbars {

namespace {

namespace theme = gui::theme;

constexpr int around = 3;

class button_picker : public picker {
  public:
    using picker::picker;

  protected:
    struct command {
        std::uint16_t id;
        std::u16string label;
        std::shared_ptr<const draw::picture> picture;
    };

    // Adds a command. A toolbar button with the same command says how it looks and whether it is enabled.
    void add(std::uint16_t id, std::u16string label) {
        ToolBarGroup* const group = set()->group_with(id);
        const fn_toolitem* const known = group ? group->find(id) : nullptr;
        if (label.empty() && known) label = known->label;
        cells_.push_back({{}, known && !known->tip.empty() ? known->tip : label, !known || known->enabled});
        commands_.push_back({id, std::move(label), picture_of(*set(), id)});
    }

    bool begin(void* record) override {
        const auto& given = *static_cast<const drop_down_buttons*>(record);
        take(given);
        if (!set()) return false;
        for (const std::uint16_t each :
             std::span(given.commands, static_cast<std::size_t>(std::max(0, given.count))))
            add(each, {});
        lay_out(given.columns, set()->metrics.face, 0, around);
        return true;
    }

    void paint_cell(draw::painter& on, int place, theme::state how) override {
        if (!set()) return;
        const command& shown = commands_[static_cast<std::size_t>(place)];
        const draw::rectangle& area = cells_[static_cast<std::size_t>(place)].place;
        const tool_metrics& metrics = set()->metrics;
        theme::paint(on, theme::part::tool_button, how, area);
        const bool is_grey = how & theme::state::disabled;
        on.put(area.corner() + metrics.picture, *shown.picture,
               {.area = metrics.picture_size, .grey = is_grey, .transparency = is_grey ? 50 : 0});
        paint_label(on, metrics, shown.label, area, theme::text_colour(theme::part::tool_button, how));
    }

    void press(int place) override {
        constexpr WPARAM by_pointer = 0x8000'0000;
        SendMessageW(
            notified_, WM_MENUSELECT,
            place < 0 ? nothing_selected : by_pointer | commands_[static_cast<std::size_t>(place)].id, 0);
    }

    void choose(int place) override {
        const command chosen = commands_[static_cast<std::size_t>(place)];
        if (ToolBarSet* const its_set = set())
            FN_ToolItemSetItem(its_set, notified_, command_, chosen.id, chosen.label.c_str());
        PostMessageW(notified_, WM_COMMAND, chosen.id, 0);
    }

  private:
    std::vector<command> commands_;
};

using slots::counted;

counted<OVIString> text_object(const char16_t* text) {
    OVIString* made;
    return counted<OVIString>::adopt(CreateOVIString(text, &made) < 0 ? nullptr : made);
}

counted<palette_key> open_palette(palette_store* store) {
    constexpr OVIID root_id{0x00E541AC, 0xAF00, 0x11D1, {0xBB, 0x3E, 0x00, 0x00, 0x86, 0x09, 0x5D, 0xDA}};
    constexpr std::uint32_t to_read = 0x20019;
    palette_root* root = nullptr;
    palette_key* key = nullptr;
    if (!store || store->GetRoot(root_id, &root) < 0 || !root) return {};
    const auto holds_root = counted<palette_root>::adopt(root);
    const counted<OVIString> path = text_object(u"Palettes\\Palette1");
    return counted<palette_key>::adopt(root->OpenKey(path.get(), to_read, &key) < 0 ? nullptr : key);
}

std::optional<std::u16string> value_of(palette_key& key, int number) {
    char16_t name[] = u"000";
    for (int digit = 2; digit >= 0; --digit, number /= 10)
        name[digit] = static_cast<char16_t>(u'0' + number % 10);
    OVIString* found = nullptr;
    if (key.GetText(text_object(name).get(), &found) < 0 || !found) return {};
    const auto holds_found = counted<OVIString>::adopt(found);
    const char16_t* text = nullptr;
    found->GetString(&text);
    return text ? text : u"";
}

class palette : public button_picker {
    using button_picker::button_picker;

    bool begin(void* record) override {
        constexpr int most = 1000, columns = 4;
        const auto& given = *static_cast<const palette_buttons*>(record);
        take(given);
        if (!set()) return false;
        const counted<palette_key> key = open_palette(given.store);
        for (int number = 0; key && number < most; ++number) {
            const std::optional<std::u16string> value = value_of(*key.get(), number);
            if (!value || !add_entry(*value)) break;
        }
        lay_out(columns, set()->metrics.face, 0, around);
        return true;
    }

    // Returns false after the last entry.
    bool add_entry(std::u16string_view value) {
        const auto next = [&value] {
            const std::size_t comma = std::min(value.find(u','), value.size());
            const std::u16string_view field = value.substr(0, comma);
            value.remove_prefix(std::min(comma + 1, value.size()));
            return field;
        };
        if (next() == u"2") {
            add(0, std::u16string(value));
            return false;
        }
        next();
        std::uint32_t command = 0;
        for (const char16_t digit : next())
            if (digit >= u'0' && digit <= u'9') command = command * 10 + (digit - u'0');
        add(static_cast<std::uint16_t>(command), std::u16string(value));
        return true;
    }
};

}  // namespace

std::unique_ptr<gui::control> make_button_picker(HWND window) {
    return std::make_unique<button_picker>(window);
}
std::unique_ptr<gui::control> make_palette(HWND window) { return std::make_unique<palette>(window); }

}  // namespace toolbars

// Classes for test tools on D-Bus: `Orvant.Test` for any window, others for Gridlets and formatted texts.
#pragma once

#include "toolmember.h"
#include "win/types.h"

namespace testing_tools {

// Keeps no state: the functions that concern a window or menu take its number in each call, so one
// object can serve many windows.
struct general_tool {
    // The other tools' names must begin with this one. `test_classes` cuts off its length to put
    // the process id in between.
    static constexpr const char16_t* name = u"Orvant.Test";
    static std::vector<tool_member> members();

    std::tuple<float> version();
    std::tuple<std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t, bool> version_numbers();
    std::tuple<bool> is_ours(std::int32_t window);
    std::tuple<std::u16string> class_name(std::int32_t window);
    std::tuple<component> inner_object(std::int32_t window);
    // Looks for the tools below by name or class id. The object it returns already has its window
    // and is separate from this one.
    std::tuple<component, bool> tool_for(std::int32_t window, std::u16string name);
    std::tuple<std::u16string, bool> menu_text(std::int32_t menu, std::int32_t command);
};

// Call `use_window` before the rest. A copy takes the chosen window along, which is how `tool_for`
// hands over a prepared tool.
struct gridlet_tool {
    static constexpr const char16_t* name = u"Orvant.Test.Gridlet";
    static std::vector<tool_member> members();

    // Must return true before the other answers mean anything; false leaves no window chosen.
    std::tuple<bool> use_window(std::int32_t number);
    std::tuple<std::int32_t> column();
    std::tuple<> set_column(std::int32_t column);
    std::tuple<std::int32_t> row();
    std::tuple<> set_row(std::int32_t row);
    std::tuple<std::int32_t> row_count();
    std::tuple<std::u16string> band_at_pointer();
    std::tuple<double> item_number();
    std::tuple<std::u16string> item_text();
    std::tuple<std::u16string> describe(std::u16string command);
    std::tuple<std::int32_t, bool> child(std::u16string column);
    // Gives year, month, day, hour, minute, second, microsecond and then a status, which is 0 if
    // there is a value.
    std::tuple<std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t,
               std::int32_t, std::int32_t>
    item_moment(std::int32_t row, std::int32_t column);
    std::tuple<std::u16string, bool> object_at_pointer();
    std::tuple<bool> save_as(std::int32_t type, std::int32_t has_headings, std::u16string file);
    std::tuple<bool> select_row(std::int32_t row, bool is_selected);
    std::tuple<std::int32_t, bool> selected_row();
    std::tuple<bool> is_selected(std::int32_t row);
    std::tuple<bool> tell_all_events();

    // Set by `use_window` alone. It isn't checked again later, so the client chooses anew if the
    // window has closed.
    HWND window = nullptr;
};

// Without a window its functions give empty results, such as 0 or false, instead of asking.
struct text_tool {
    static constexpr const char16_t* name = u"Orvant.Test.RichText";
    static std::vector<tool_member> members();

    std::tuple<bool> use_window(std::int32_t number);
    std::tuple<std::int32_t> line_count();
    std::tuple<std::int32_t, std::int32_t, std::int32_t, std::int32_t, bool> selection();
    std::tuple<bool> select(std::int32_t from_line, std::int32_t from_character, std::int32_t to_line,
                            std::int32_t to_character);
    std::tuple<std::int32_t, bool> line_length(std::int32_t line);
    std::tuple<std::u16string, bool> line(std::int32_t line);
    std::tuple<std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t,
               std::int32_t, std::u16string, bool>
    letter_format();
    // Both numbers start at 1; 0 or less returns false and leaves the caret where it is.
    std::tuple<bool> place_caret(std::int32_t line, std::int32_t character);
    std::tuple<std::int32_t, std::int32_t, bool> caret();
    std::tuple<std::int32_t, bool> band();
    std::tuple<bool> edit_band(std::int32_t band);

    // Null until `use_window` accepts a rich text window, and null again after it refuses one.
    HWND window = nullptr;
};

}  // namespace testing_tools

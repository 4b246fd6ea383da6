// Changes formats by tool bar, menu and keys.
#include <algorithm>

#include "commands.h"
#include "draw/font.h"
#include "gui/dialogs.h"
#include "gui/drawings.h"
#include "gui/words.h"
#include "richcontrol.h"
#include "shr/textview.h"

namespace rich_text {

namespace {

// Sizes in points. The menu offers these, but do_command takes other whole sizes up to 300 as
// well.
constexpr int usual_sizes[]{8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 36, 48, 72};

// Returns an empty tool for a command that only a menu has, such as a size.
tool tool_of(command which) {
    // The search compares the does member of each entry, and the caller gets a copy of the entry.
    const auto found = std::ranges::find(all_tools(), which, &tool::does);
    return found == all_tools().end() ? tool() : *found;
}

// Faces and sizes take whole ranges of numbers: a face is first_face plus its index in
// known_faces(), a size is first_size plus its points, so 12 points is first_size + 12.
std::uint16_t id_of(command which, std::size_t further = 0) {
    return static_cast<std::uint16_t>(static_cast<std::size_t>(which) + further);
}

// Listed once, since fontconfig reads all font files.
const std::vector<std::u16string>& known_faces() {
    // The list stays on the heap until the process ends, so no destructor runs at exit. Its order
    // must not change while menus are in use, because the index of a face is part of its command
    // number.
    static const std::vector<std::u16string>& all = *new std::vector(draw::font_faces());
    return all;
}

}  // namespace

// A flag or an alignment in an entry is enough for has_format and do_command to handle that
// command; the others have branches of their own in do_command.
const std::vector<tool>& all_tools() {
    static const std::vector<tool> all{
        {command::faces, nullptr, u"Font"},
        {command::sizes, nullptr, u"Size"},
        {},
        {command::bold, "bold", u"Bold", 'B', &text_format::bold},
        {command::italic, "italic", u"Italic", 'I', &text_format::italic},
        {command::underlined, "underline", u"Underline", 'U', &text_format::underlined},
        {command::struck, "strikethrough", u"Strikethrough", 0, &text_format::struck},
        {command::colour, "foregroundcolor", u"Color"},
        {},
        {command::left, "left", u"Left", 0, nullptr, alignment::left},
        {command::centre, "center", u"Center", 0, nullptr, alignment::centre},
        {command::right, "right", u"Right", 0, nullptr, alignment::right},
        {command::justified, "justify", u"Fill", 0, nullptr, alignment::justified},
        {},
        {command::undo, "undo", u"Undo", 'Z'},
        {command::redo, "redo", u"Redo", 'Y'}};
    return all;
}

// A mixed selection counts as not having the format. With one bold and one plain piece the result
// is false, so do_command makes both bold, and the next call takes bold away from both.
bool rich_control::has_format(command which) const {
    const tool its = tool_of(which);
    if (const auto flag = its.flag) {
        bool all_have = true;
        each_selected_format([&](const text_format& each) { all_have = all_have && each.*flag; });
        return all_have;
    }
    // For alignment, the paragraph where the selection begins decides. A command without an
    // alignment gives false here, since an empty optional never equals a value.
    return its.aligns == edited_story()[selected().begin.paragraph]->format.alignment;
}

bool rich_control::can_do(command which) const {
    if (!can_write() || !enabled()) return false;
    if (which == command::undo) return document_.can_undo();
    // This is true for every command but redo, which also needs a step to repeat.
    return which != command::redo || document_.can_redo();
}

// Any command but faces gives the size, rounded to whole points: 10.5 points becomes 11.
std::u16string rich_control::value_of(command which) const {
    const text_format format = format_for_next();
    if (which == command::faces) return std::u16string(format.face.text());
    return shr::digits((format.size + units_per_point / 2) / units_per_point);
}

std::shared_ptr<gui::menu> rich_control::menu_of(command which) const {
    const auto made = std::make_shared<gui::menu>();
    const std::u16string now = value_of(which);
    const auto add = [&](std::u16string text, std::uint16_t number) {
        // The comparison must come before the insertion, which moves the text away. Sizes are
        // compared as rounded digits, so letters of 10.5 points check the entry 11, and a size
        // outside the list, such as 13, checks none.
        const bool is_now = text == now;
        made->insert(-1, {.text = std::move(text), .command = number, .checked = is_now});
    };
    if (which == command::faces) {
        for (std::size_t each = 0; each < known_faces().size(); ++each)
            add(known_faces()[each], id_of(command::first_face, each));
    } else {
        for (const int size : usual_sizes)
            add(shr::digits(size), id_of(command::first_size, static_cast<std::size_t>(size)));
    }
    return made;
}

// Returns false if the dialog was cancelled or the control went away while it was open. The test
// of gone() has to come before anything touches the members again.
bool rich_control::choose_colour() {
    const draw::colour now = format_for_next().colour;
    // Kept per thread, so the same colours are handed to the next dialog, whichever control of
    // that thread opens it.
    static thread_local gui::own_colours own{};
    // Letters without a colour of their own start the dialog with the text colour of the window.
    const auto chosen = gui::choose_colour(window(), now.clear() ? its_look().text : now, own);
    if (!chosen || gone()) return false;
    change_letters([&](text_format& format) { format.colour = *chosen; });
    return true;
}

// Returns false for numbers below those of `command`, which belong to the menu of all text controls.
bool rich_control::do_command(std::uint16_t number) {
    const auto which = static_cast<command>(number);
    const bool is_face =
        number >= id_of(command::first_face) && number < id_of(command::first_face, known_faces().size());
    // The first number itself would be size 0 and is left out; 300 points is still included.
    const bool is_size = number > id_of(command::first_size) && number <= id_of(command::first_size, 300);
    if (which < command::bold) return false;
    // The number belongs to this control even if the command can't run now, so it counts as
    // handled.
    if (!can_do(which)) return true;
    const tool its = tool_of(which);
    if (const auto flag = its.flag) {
        // Decided once before the change, so that a mixed selection ends up uniform instead of
        // each piece being flipped.
        const bool wanted = !has_format(which);
        change_letters([&](text_format& format) { format.*flag = wanted; });
    } else if (its.aligns) {
        change_paragraphs([&](paragraph_format& format) { format.alignment = *its.aligns; });
    } else if (which == command::undo || which == command::redo) {
        go_back(which == command::redo);
    } else if (which == command::colour) {
        // Leaving here matters when the control is gone, since was_typed_ below is a member.
        if (!choose_colour()) return true;
    } else if (is_face) {
        const face_name face(known_faces()[number - id_of(command::first_face)]);
        change_letters([&](text_format& format) { format.face = face; });
    } else if (is_size) {
        const std::int32_t size = (number - id_of(command::first_size)) * units_per_point;
        change_letters([&](text_format& format) { format.size = size; });
    }
    was_typed_ = true;
    return true;
}

// Handles the keys that plain text controls don't have.
bool rich_control::press_own(std::uintptr_t key) {
    // GetKeyState is negative while a key is down, so this wants Ctrl without Alt. AltGr arrives
    // as Ctrl with Alt and therefore still types its characters.
    if (GetKeyState(VK_CONTROL) >= 0 || GetKeyState(VK_MENU) < 0) return false;
    // Undo and redo have keys in the table too, but are not taken here. The three letters left all
    // have an entry, so the search below can't reach the end.
    if (key != 'B' && key != 'I' && key != 'U') return false;
    const auto& tools = all_tools();
    const auto found = std::ranges::find(tools, static_cast<char>(key), &tool::key);
    return do_command(id_of(found->does));
}

// Appends to a menu that already has entries: first the submenus for font and size, then the
// formats with drawings. Their numbers come back through do_command.
void rich_control::add_to_menu(gui::menu& shown) {
    shown.insert(-1, {.separator = true});
    const auto below = [&](const char16_t* text, std::shared_ptr<gui::menu> menu) {
        shown.insert(-1, {.text = gui::word(text), .below = std::move(menu), .enabled = can_write()});
    };
    below(u"&Font", menu_of(command::faces));
    below(u"Si&ze", menu_of(command::sizes));
    for (const tool& each : all_tools()) {
        // Fonts and sizes have no drawing and are already there as submenus. The last test leaves
        // out undo and redo and depends on the order of the command values.
        if (each.does == command::none || !each.drawing || each.does >= command::undo) continue;
        shown.insert(-1,
                     {.text = gui::word(each.text),
                      .command = id_of(each.does),
                      .shortcut = each.key ? gui::shortcut_control | static_cast<std::uint32_t>(each.key) : 0,
                      .picture = gui::drawing_of(each.drawing),
                      .enabled = can_do(each.does),
                      .checked = has_format(each.does)});
    }
}

}  // namespace rich_text

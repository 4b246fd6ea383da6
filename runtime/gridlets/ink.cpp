// Functions for ink in Gridlets. The text of an item is a document of strokes.
#include "gridlets/gridletjson.h"
#include "ink/paint.h"
#include "reading.h"
#include "sysfunc/inkfiles.h"
#include "win/utf8.h"

namespace answer = gridlet::answer;

namespace {

bool holds_ink(gridlet::semantic_functions& in, std::u16string_view column) {
    return in.describe(std::u16string(column) + u" edit") == u"ink";
}

// Returns the strokes of an item; none when the column can't have ink or the item does not exist.
std::optional<std::vector<ink::stroke>> ink_of(gridlet::semantic_functions& from, std::int32_t row,
                                               std::u16string_view column) {
    if (!holds_ink(from, column)) return {};
    std::u16string text;
    const std::int32_t found =
        from.get_text_of(row, {from.column_number(column)}, gridlet::buffer::main, false, false, text);
    if (found == answer::null) return std::vector<ink::stroke>();
    return found < 0 ? std::nullopt : ink::load(win::to_utf8(text));
}

// A picture of the strokes with a margin at the right and below.
ink::view view_of(std::span<const ink::stroke> strokes) {
    constexpr int margin = 8;
    draw::rectangle used;
    for (const ink::stroke& each : strokes) used = used | ink::to_units(each.bounds());
    ink::view seen;
    seen.area = {std::max(used.right, 0) + margin, std::max(used.bottom, 0) + margin};
    seen.strokes = strokes;
    return seen;
}

// The arguments are COLUMN, ROW and those that `save` reads. `save` returns a function that saves the
// strokes.
template <typename Save>
std::uint32_t save_ink(COB_THIS* session, std::uint32_t count, Save save) {
    sysfunc::arguments given(session, count);
    const std::u16string_view column = given.text();
    const std::int32_t row = given.long_number();
    const auto saves = save(given);
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type_int);
    const auto gridlet = gridlets::find_defined(session, session->current_object);
    const auto strokes = gridlet ? ink_of(*gridlet, row, column) : std::nullopt;
    return sysfunc::give_success(session, strokes && saves(*strokes));
}

std::int32_t next_number(sysfunc::arguments& given, std::int32_t usual) {
    return given.has_more() ? given.enumerated() : usual;
}

}  // namespace

OV_EXPORT std::uint32_t fnSaveInk(COB_THIS* session, std::uint32_t count) {
    return save_ink(session, count, [](sysfunc::arguments& given) {
        const std::u16string_view file = given.text();
        const std::int32_t format = next_number(given, 0), compression = next_number(given, 0);
        return [=](const std::vector<ink::stroke>& strokes) {
            return save_into(file, ink_bytes(strokes, format, compression));
        };
    });
}

OV_EXPORT std::uint32_t fnSaveInkBlob(COB_THIS* session, std::uint32_t count) {
    return save_ink(session, count, [](sysfunc::arguments& given) {
        return [target = given.reference()](const std::vector<ink::stroke>& strokes) {
            return !target.look().is_null() && save_into(target, ink_bytes(strokes, 0, 0));
        };
    });
}

OV_EXPORT std::uint32_t fnSaveInkPicture(COB_THIS* session, std::uint32_t count) {
    return save_ink(session, count, [](sysfunc::arguments& given) {
        const std::u16string_view file = given.text();
        const std::int32_t format = given.enumerated(), with_ink = next_number(given, 1);
        return [=](const std::vector<ink::stroke>& strokes) {
            ink::view seen = view_of(strokes);
            if (!with_ink) seen.strokes = {};
            return save_into(file, ink_picture_bytes(seen, format));
        };
    });
}

// Clears the ink of an item. Without arguments this is the current item.
OV_EXPORT std::uint32_t fnResetInk(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::u16string_view column = count ? given.text() : u"";
    const std::int32_t row = count ? given.long_number() : 0;
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type_int);
    const auto gridlet = gridlets::find_defined(session, session->current_object);
    if (!gridlet || !holds_ink(*gridlet, count ? std::u16string(column) : gridlet->get_column_name()))
        return sysfunc::give_int(session, answer::failed);
    gridlet::value nothing;
    nothing.is_null = true;
    const std::int32_t done =
        count ? gridlet->set_item(row, {gridlet->column_number(column)}, nothing) : gridlet->set_text(u"");
    return sysfunc::give_success(session, done > 0);
}

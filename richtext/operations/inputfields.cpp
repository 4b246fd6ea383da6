// Operations on input fields by name, and on the field with the caret.
#include "../document/fields.h"
#include "../letters/printing.h"
#include "control.h"

using namespace rich_text;

namespace {

// If told_printing() gives a printing, its letter is read instead of the edited document. A null
// or empty name and a name without a field both give an empty text, so callers cannot tell a
// missing field from an empty one.
std::u16string data_of_name(rich_control& control, const char16_t* name) {
    const letter_printing* const printing = control.letters().told_printing();
    const contents& all = printing ? printing->letter() : control.edited().all();
    const auto found = name && *name ? find_field(all, name) : std::nullopt;
    return found ? data_of(all, *found) : u"";
}

}  // namespace

std::int32_t RTC_IFChangeData(HWND window, const char16_t* name, const char16_t* data) {
    // A name is required, and is checked before the window is used at all.
    if (!name || !*name) return answer::failed;
    return change_for_good(window, [&](rich_control& control) {
        // Null data counts as empty text, so it clears the field rather than failing.
        const std::u16string_view given = data ? data : u"";
        letter_printing* const printing = control.letters().told_printing();
        // The target is chosen as in data_of_name, so that reading a field after changing it looks
        // at the same contents.
        const std::size_t count =
            printing ? printing->change_data(name, given) : change_data(control.edited(), name, given);
        // The number of changed fields is not passed on: one or five give done, while no match
        // gives nothing, which is not the same as failed.
        return count > 0 ? answer::done : answer::nothing;
    });
}

std::int32_t RTC_IFGetDataLength(HWND window, const char16_t* name) {
    // Measures the same text that RTC_IFGetData copies, so a caller can ask for the length first
    // and then make room for it.
    return with(window, [&](rich_control& control) { return length_of(data_of_name(control, name)); });
}

std::int32_t RTC_IFGetData(HWND window, const char16_t* name, char16_t* data, std::int32_t size) {
    return with(window, [&](rich_control& control) { return fill(data, size, data_of_name(control, name)); });
}

std::int32_t RTC_IFGetCurrentNameLength(HWND window) {
    return with(window, [](rich_control& control) { return length_of(control.name_of_field()); });
}

std::int32_t RTC_IFGetCurrentName(HWND window, char16_t* name, std::int32_t size) {
    return with(window, [&](rich_control& control) { return fill(name, size, control.name_of_field()); });
}

std::int32_t RTC_IFDeleteCurrent(HWND window) {
    return change_for_good(window, [](rich_control& control) {
        const auto found = control.current_field();
        // A caret outside of fields is not an error: the answer is nothing, and the document stays
        // as it is.
        if (!found) return answer::nothing;
        remove_field(control.edited(), *found);
        return answer::done;
    });
}

std::int32_t RTC_IFInsert(HWND window, std::int32_t, const char16_t* name) {
    return change_for_good(window, [&](rich_control& control) {
        // A null name fails before put_field is reached. The unnamed number among the parameters
        // has no effect.
        return name && control.put_field(name) ? answer::done : answer::failed;
    });
}

std::int32_t RTC_IFLocate(HWND window, std::int32_t where, const char16_t* name) {
    constexpr std::pair<std::int32_t, location> known[]{{locations::next, location::next},
                                                        {locations::previous, location::previous},
                                                        {locations::first, location::first},
                                                        {locations::last, location::last}};
    // Searches the numbers of the pairs, so that found->second is the place to go to. A number
    // that is not in the table fails before the window is used.
    const auto* const found = std::ranges::find(known, where, &std::pair<std::int32_t, location>::first);
    if (found == std::end(known)) return answer::failed;
    return with(window, [&](rich_control& control) {
        return control.choose_field(found->second, name ? name : u"") ? answer::done : answer::failed;
    });
}

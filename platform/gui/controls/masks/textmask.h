// What can be typed through a mask, and how it stands there; it knows no window.
//
// A mask for numbers, dates and times is a display mask (shr/mask.h) whose fields are all numbers, so that
// they can be typed. One for texts has places:
//
//     @   any character        #   a digit
//     !   any, made large      ^   any, made small
//
// What else stands in a mask is there by itself; it is skipped, and may be typed, too. Empty places show as
// "_". An empty mask lets texts be as they are, takes any number, and has the usual form of dates and times.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "shr/country.h"

namespace gui {

// By the numbers that programs store.
enum class mask_kind : std::uint8_t { text = 1, number, date, time, datetime, number_too };

struct masked_text {
    std::u16string text;
    std::size_t caret = 0;
};

// Letters that were typed one after the other, and what the mask has made of them.
struct typed_letters {
    std::u16string letters, before;
    std::size_t from = 0, to = 0;  // the part of `before` that they replace
    masked_text made;
};

class text_mask {
  public:
    virtual ~text_mask() = default;

    // False for a letter that can stand nowhere.
    virtual bool takes(char16_t) const { return true; }
    // Replaces a part of the text, as far as the new letters fit.
    virtual masked_text replaced(const std::u16string& text, std::size_t from, std::size_t to,
                                 std::u16string_view with) const = 0;
    // Replaces a part of the text by letters that were typed without anything else in between. `letters` has
    // all of them each time, since later ones may tell what the first ones meant.
    virtual masked_text typed(const std::u16string& text, std::size_t from, std::size_t to,
                              std::u16string_view letters) const {
        return replaced(text, from, to, letters);
    }
    // Replaces a part of the text by one that was copied elsewhere.
    virtual masked_text pasted(const std::u16string& text, std::size_t from, std::size_t to,
                               std::u16string_view with) const {
        return replaced(text, from, to, with);
    }
    // Erases from the caret to `to`, and at least one letter that was typed, since those of the mask stay.
    masked_text erased(const std::u16string& text, std::size_t caret, std::size_t to) const;
    // Takes back the last letter, as if it had never been typed: it may have told what the first ones meant,
    // or changed nothing that shows.
    typed_letters taken_back(typed_letters row) const;
    // Returns the text for a value, or for a text in the form of the mask.
    virtual std::u16string shown(std::u16string_view value) const = 0;
    // The value alone: letters, or a number or date as it is written without a mask. Empty when there is
    // none, or only a part of a date.
    virtual std::u16string value(const std::u16string& text) const = 0;
    // As value(), but the user may have typed a date without its time, or a time without seconds. A date
    // without a year gets this one, if it is given.
    virtual std::u16string begun_value(const std::u16string& text, int /*this_year*/ = 0) const {
        return value(text);
    }
    // What people see, without empty places at the end.
    virtual std::u16string seen(const std::u16string& text) const { return text; }
    virtual masked_text stepped(const std::u16string& text, std::size_t caret, int by,
                                double increment) const = 0;
    // Returns what the text becomes when the user leaves it.
    virtual std::u16string finished(const std::u16string& text, int /*this_year*/ = 0) const { return text; }
    // Whether no more can be typed behind the caret.
    virtual bool is_full(const std::u16string&, std::size_t) const { return false; }

  protected:
    // Whether the letter at this place was typed; else the mask has put it there.
    virtual bool was_typed(const std::u16string& /*text*/, std::size_t /*at*/) const { return true; }
};

// Returns null for a mask that nothing can be typed through. The user types as in this country.
std::unique_ptr<text_mask> make_text_mask(mask_kind kind, std::u16string_view mask, const shr::country& by);
// The mask in which people type what a display mask shows, or the nearest one: dates keep its order, with
// numbers for names and whole years. Empty where a part of the date is missing.
std::u16string mask_to_type(mask_kind kind, std::u16string_view mask, const shr::country& by);
// The plain text of a date or time that was written in one piece: as a display mask shows it, or as people
// write it. Empty for any other text. A date without a year gets this one, if it is given.
std::u16string moment_behind(std::u16string_view written, mask_kind kind, std::u16string_view mask,
                             const shr::country& by, int this_year);
std::unique_ptr<text_mask> make_number_mask(std::u16string_view mask, const shr::country& by);

}  // namespace gui

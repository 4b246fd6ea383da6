// Compiles masks, and applies masks for texts. Quotes, keywords and sections are the same for all kinds of
// masks; each kind reads its own fields.
#include "shr/mask.h"

#include <utility>

#include "shr/text.h"
#include "shr/texts/maskcode.h"

using namespace shr::mask;
using shr::country, shr::plain_country;

namespace {

// `word` must be in small letters.
bool skip_word(const char16_t*& at, std::u16string_view word) {
    // `at` moves only once the whole word has matched, so callers can try several words from the
    // same place.
    for (std::size_t i = 0; i < word.size(); ++i)
        if (shr_fold_case(at[i]) != word[i]) return false;
    at += word.size();
    return true;
}

// Takes one character, or all those in quotes. Returns false when the mask ends too early.
bool take_literal(const char16_t*& at, writer& out) {
    const char16_t first = *at++;
    if (first == u'"' || first == u'\'') {
        // Empty quotes write a code that shows nothing but makes the section count as present.
        // With the mask `0;""` a negative number shows nothing, where an empty second section
        // would fall back on the first.
        if (*at == first) out.put(nothing);
        while (*at && *at != first) out.put(*at++);
        // At the closing quote this steps over it and gives true. If the mask ends inside the
        // quotes, it gives the terminating 0, hence false.
        return *at++;
    }
    const char16_t unit = first == u'\\' ? *at++ : first;
    out.put(unit);
    return unit;
}

// Each kind of mask has a class, with an object for each section. `field` reads and writes the next field.
enum class reading { field, no_field, wrong };

// Whether `,` and `E` are fields or plain text depends on what came before them, so the object
// keeps flags about its section. They start afresh with each section.
class number_kind {
  public:
    static constexpr int sections = 4, sections_with_fields = 4;

    number_kind(char16_t*, writer& out, const country&) : out_(out) {}

    reading field(const char16_t*& at) {
        // Every call clears the flag, also a call for a literal, so it holds just for the
        // character right behind a digit field. The comma in `#,##0` is therefore a group sign,
        // and the one in `0 ,0` is text.
        const bool behind_digit = std::exchange(behind_digit_, false);
        switch (*at) {
            case u'0':
            case u'#': return take_digit(at);
            case u'%': return take(at, percent);
            case u',':
                return behind_digit && is_digit(at[1]) && !has_point_ ? take(at, group) : reading::no_field;
            case u'.': return is_digit(at[1]) ? take_point(at) : reading::no_field;
            case u'e':
            case u'E': return behind_digit ? take_exponent(at) : reading::no_field;
            case u'[':
                // `[general]` can't share a section with digit fields: has_digits_ catches those
                // before it, and is_complete_ those after it. Other words in brackets are refused,
                // not shown as text.
                if (!skip_word(at, u"[general]") || has_digits_ || std::exchange(is_complete_, true)) break;
                out_.put(general);
                return reading::field;
            default: return reading::no_field;
        }
        return reading::wrong;
    }

  private:
    static bool is_digit(char16_t unit) { return unit == u'0' || unit == u'#'; }

    reading take(const char16_t*& at, code meaning) {
        ++at;
        out_.put(meaning);
        return reading::field;
    }
    reading take_digit(const char16_t*& at) {
        has_digits_ = behind_digit_ = true;
        return is_complete_ ? reading::wrong : take(at, *at == u'0' ? digit : spare_digit);
    }
    reading take_point(const char16_t*& at) {
        return std::exchange(has_point_, true) ? reading::wrong : take(at, point);
    }
    reading take_exponent(const char16_t*& at) {
        // Without a sign and a `0` behind it, `E` remains a letter. `0E+00` compiles to a digit,
        // the letter E as typed, one code for the sign and two exponent digits.
        if ((at[1] != u'+' && at[1] != u'-') || at[2] != u'0') return reading::no_field;
        out_.put(*at++);
        take(at, *at == u'+' ? exponent_with_sign : exponent_with_minus);
        while (*at == u'0') take(at, exponent_digit);
        is_complete_ = true;
        return reading::field;
    }

    writer& out_;
    bool behind_digit_ = false, has_digits_ = false, has_point_ = false;
    bool is_complete_ = false;  // no digit may follow
};

// An `m` can mean months or minutes, so the object remembers the last field and its place in the
// compiled text. Each field is stored as two units, its code and its number of letters.
class datetime_kind {
  public:
    static constexpr int sections = 2, sections_with_fields = 1;

    datetime_kind(char16_t* compiled, writer& out, const country& its)
        : compiled_(compiled), out_(out), country_(its) {}

    reading field(const char16_t*& at) {
        switch (shr_fold_case(*at)) {
            case u'd': return take_letters(at, day, 4);
            case u'm': return take_letters(at, month, 4);
            case u'y': return take_letters(at, year, 4);
            case u'h': return take_letters(at, hour, 2);
            case u's': return take_letters(at, second, 2);
            case u'f': return take_letters(at, fraction, 6);
            case u'a': return take_half_of_day(at);
            case u'[': return take_keyword(at);
            default: return reading::no_field;
        }
    }

  private:
    reading take_letters(const char16_t*& at, code meaning, int most) {
        const char16_t* first = at;
        while (shr_fold_case(*at) == shr_fold_case(*first)) ++at;
        // write_field relies on this limit, for instance when it takes `6 - letters` as an index
        // for fractions.
        if (at - first > most) return reading::wrong;
        const auto letters = static_cast<char16_t>(at - first);
        // Literals don't change last_, so the `mm` in `hh:mm` still follows an hour. Three or four
        // letters ask for the name of a month and stay a month.
        if (meaning == month && letters <= 2 && last_ == hour) meaning = minute;
        // In `mm:ss` the month is already written when the seconds show that it means minutes, so
        // its code is replaced in place. is_whole must be asked first: in a text that was cut,
        // last_place_ may lie outside the buffer.
        if (meaning == second && last_ == month && out_.is_whole() && compiled_[last_place_ + 1] <= 2)
            compiled_[last_place_] = minute;
        return put(meaning, letters);
    }
    reading take_half_of_day(const char16_t*& at) {
        // This must be read before skip_word moves `at`. The first letter alone decides between
        // capitals and small letters.
        const code meaning = *at == u'a' ? small_half_of_day : half_of_day;
        if (skip_word(at, u"am/pm")) return put(meaning, 2);
        return skip_word(at, u"a/p") ? put(meaning, 1) : reading::no_field;
    }
    reading take_keyword(const char16_t*& at) {
        // An unknown word leaves the mask empty and is refused below, and so is a keyword for
        // which the country has an empty mask.
        const std::u16string_view mask = skip_word(at, u"[shortdate]") || skip_word(at, u"[general]")
                                             ? country_.short_date()
                                         : skip_word(at, u"[longdate]") ? country_.long_date
                                         : skip_word(at, u"[time]")     ? u"hh:mm:ss"
                                                                        : u"";
        if (mask.empty()) return reading::wrong;
        // The mask ends with 0, as all masks do.
        for (const char16_t* next = mask.data(); *next;)
            if (field(next) == reading::no_field) take_literal(next, out_);
        // The keyword's mask ran through this same object, so last_ carries over. That turns the
        // `mm` of `[time]` into minutes.
        return reading::field;
    }
    reading put(code meaning, char16_t letters) {
        last_ = meaning;
        // Taken before the code is put, so it is the index of the code, and the number of letters
        // stands one further.
        last_place_ = out_.length();
        out_.put(meaning);
        out_.put(letters);
        return reading::field;
    }

    char16_t* compiled_;
    writer& out_;
    const country& country_;
    code last_ = nothing;
    std::size_t last_place_ = 0;
};

class string_kind {
  public:
    static constexpr int sections = 2, sections_with_fields = 1;

    string_kind(char16_t*, writer& out, const country&) : out_(out) {}

    reading field(const char16_t*& at) {
        if (!skip_word(at, u"@") && !skip_word(at, u"[general]"))
            return *at == u'[' ? reading::wrong : reading::no_field;
        out_.put(character);
        return reading::field;
    }

  private:
    writer& out_;
};

// Sections from sections_with_fields on may hold literals and quotes only. For dates and strings
// that is the section for null, where no value exists that a field could show.
template <typename Kind>
bool compile_sections(char16_t* compiled, const char16_t* at, writer& out, const country& its) {
    // A character from the range of the codes would later be read as a field, so such a mask is
    // refused before anything is compiled.
    for (const char16_t* each = at; *each; ++each)
        if (is_code(*each)) return false;
    for (int number = 0; number < Kind::sections; ++number) {
        Kind kind(compiled, out, its);
        while (*at && *at != u';') {
            reading read = number < Kind::sections_with_fields ? kind.field(at) : reading::no_field;
            if (read == reading::wrong || (read == reading::no_field && !take_literal(at, out))) return false;
        }
        // The end of the mask is a success only if the buffer held everything, since a cut mask
        // could lack a field or its number of letters.
        if (!*at++) return out.is_whole();
        out.put(section_end);
    }
    // Reached when a `;` follows the last section allowed, even with nothing behind it: the date
    // mask `d;-;` is refused.
    return false;
}

template <typename Kind>
int compile(char16_t* compiled, const char16_t* mask, std::uint32_t size, const country& its) {
    writer out(compiled, size);
    // This stores the address of `its` and no copy, so a country that isn't plain must outlive the
    // compiled mask.
    put_country(out, its);
    const bool is_right = compile_sections<Kind>(compiled, mask, out, its);
    // Starting over leaves an empty text instead of half a mask. The result is 1 for a refused
    // mask and 0 for a good one.
    if (!is_right) out = writer(compiled, size);
    out.finish();
    return !is_right;
}

}  // namespace

int shr_format_compile_number(char16_t* compiled, const char16_t* mask, std::uint32_t size, int,
                              const country& its) {
    return compile<number_kind>(compiled, mask, size, its);
}
int shr_format_compile_datetime(char16_t* compiled, const char16_t* mask, std::uint32_t size,
                                const country& its) {
    return compile<datetime_kind>(compiled, mask, size, its);
}
int shr_format_compile_string(char16_t* compiled, const char16_t* mask, std::uint32_t size) {
    // shr_format_string looks for its sections without calling take_country, so no country may
    // stand in front.
    return compile<string_kind>(compiled, mask, size, plain_country);
}

// Each field takes one character of the value and the last takes all that remain: `@-@` shows
// "abc" as "a-bc". Fields that find nothing left write nothing, but the literals stay, so "a"
// gives "a-".
std::uint32_t shr_format_string(char16_t* text, std::uint32_t size, const char16_t* mask,
                                const char16_t* value, int null) {
    writer out(text, size);
    // For null without a second section the view is empty, and so is the result.
    std::u16string_view fields = section(mask, null ? 1 : 0), rest = value ? value : u"";
    const std::size_t last = fields.rfind(character);
    for (std::size_t i = 0; i < fields.size(); ++i) {
        out.put_literal(fields[i]);
        if (fields[i] != character || rest.empty()) continue;
        // Both halves of a surrogate pair go to the same field, so no character is torn apart by a
        // literal.
        const bool is_pair = rest.size() > 1 && (rest[0] & 0xFC00) == 0xD800;
        const std::size_t length = i == last ? rest.size() : is_pair ? 2 : 1;
        out.put(rest.substr(0, length));
        rest.remove_prefix(length);
    }
    return out.finish();
}

// Writes numbers through a mask. Numbers of all types come as the text that they have without a mask, and are
// rounded in its decimal digits. So a double looks as it reads: 1.005 with two places is 1.01.
#include <cstdlib>
#include <utility>

#include "shr/number.h"
#include "shr/texts/maskcode.h"

namespace shr::mask {

namespace {

// The values are the places of the sections in a mask, counted from 0 as section() does.
enum section_number { of_positive, of_negative, of_zero, of_null };

// The number is 0.DIGITS * 10^whole, without zeros at either end of the digits. Zero has none.
class digit_row {
  public:
    // Expects a text without a sign. "1.005" gives the digits 1005 with whole_ 1, and "0.05" gives
    // the digit 5 with whole_ -1, since each zero between the point and the first digit lowers it.
    explicit digit_row(std::u16string_view text) {
        bool is_whole = true;
        const std::size_t end = std::min(text.find(u'e'), text.size());
        for (char16_t unit : text.substr(0, end)) {
            if (unit == u'.') {
                is_whole = false;
            } else if (unit != u'0' || count_) {
                digits_[count_++] = unit;
                whole_ += is_whole;
            } else {
                whole_ -= !is_whole;
            }
        }
        // The exponent is read up to the end of the underlying text, not of the view, so a 0 must
        // follow there.
        if (end < text.size()) whole_ += shr_text_to_long(text.data() + end + 1);
        drop_zeros();
    }

    bool is_zero() const { return !count_; }
    int whole_digits() const { return count_ ? std::max(whole_, 0) : 0; }
    int places() const { return count_ ? std::max(count_ - whole_, 0) : 0; }
    // Returns the digit that counts 10^power.
    char16_t at(int power) const {
        // With the digits 1005 and whole_ 1, power 0 is index 0 and power -3 is index 3. Powers
        // outside the row count as zeros.
        const int index = whole_ - 1 - power;
        return index >= 0 && index < count_ ? digits_[index] : u'0';
    }

    void shift(int powers) { whole_ += powers; }
    // Moves the point behind so many digits, and returns the exponent that makes up for it.
    int normalize(int whole) { return count_ ? std::exchange(whole_, whole) - whole : 0; }

    void round(int places) {
        // Number of leading digits that survive. It is 0 when the first digit decides alone, as
        // for 0.05 with one place, and below 0 when the number is too small to reach even that.
        const int kept = whole_ + places;
        if (kept >= count_) return;
        const bool goes_up = kept >= 0 && digits_[kept] >= u'5';
        count_ = std::max(kept, 0);
        // The cut can bare zeros at the end, as in 1.001 with two places. Rounding up can't,
        // because the last digit left is raised.
        if (!goes_up) return drop_zeros();
        while (count_ && digits_[count_ - 1] == u'9') --count_;
        // All digits kept were nines, or none were kept. 9.99 with one place becomes 0.1 * 10^2,
        // which is 10.
        if (!count_) {
            digits_[count_++] = u'0';
            ++whole_;
        }
        ++digits_[count_ - 1];
    }

  private:
    void drop_zeros() {
        while (count_ && digits_[count_ - 1] == u'0') --count_;
    }

    char16_t digits_[shr_number_text_size];
    int count_ = 0;
    int whole_ = 0;
};

// What the fields of a section ask for.
struct layout {
    explicit layout(std::u16string_view section) : fields(section) {
        bool is_whole = true;
        int spare = 0;  // number of "#" in front
        for (char16_t unit : fields) {
            if (is_digit_code(unit) && is_whole) {
                // Counts a `#` only while all digits before it were `#` too. `#,##0` has four
                // whole digits and three spare ones, so at least one is shown; `0#` shows at least
                // two.
                spare += unit == spare_digit && spare == whole;
                ++whole;
            } else if (is_digit_code(unit)) {
                ++places;
                // The last `0` decides, so `0.0#` shows at least one place and at most two.
                if (unit == digit) least_places = places;
            } else if (is_code(unit)) {
                is_whole &= unit != point;
                is_grouped |= unit == group;
                is_percent |= unit == percent;
                is_general |= unit == general;
                exponent_width += unit == exponent_digit;
            }
        }
        least_whole = whole - spare;
    }

    bool has_digits() const { return whole || places; }

    std::u16string_view fields;
    int whole = 0, least_whole = 0, places = 0, least_places = 0, exponent_width = 0;
    bool is_grouped = false, is_percent = false, is_general = false;
};

// A number without its sign, as one section shows it.
class shown_number {
  public:
    shown_number(std::u16string_view section, std::u16string_view text, const country& signs)
        : form_(section), text_(text), digits_(text), signs_(signs) {
        // A section of mere text or `[general]` must not round, or 0.4 would count as zero there.
        if (!form_.has_digits()) return;
        // The percent shift comes before rounding, so 0.125 through `0%` is rounded as 12.5 and
        // shows 13%.
        if (form_.is_percent) digits_.shift(2);
        if (form_.exponent_width) exponent_ = digits_.normalize(form_.whole);
        digits_.round(form_.places);
        // Rounding can add a whole digit. 9.96 through `0.0E+0` becomes 10, and the second call
        // turns that into 1.0 with exponent 1.
        if (form_.exponent_width) exponent_ += digits_.normalize(form_.whole);
    }

    bool is_zero() const { return digits_.is_zero(); }
    bool is_visible() const { return form_.has_digits() || form_.is_general; }

    void write(writer& out) const {
        const int places = std::max(digits_.places(), form_.least_places);
        // `next` is the power of the next digit to write, `field` that of the mask's digit fields.
        // The first field also writes all higher digits: for 1234 through `00` it writes 123, and
        // the second writes 4.
        int next = std::max(digits_.whole_digits(), form_.least_whole) - 1, field = form_.whole;
        auto write_down_to = [&](int power) {
            for (; next >= std::max(power, -places); --next) {
                out.put(digits_.at(next));
                if (form_.is_grouped && next > 0 && next % 3 == 0) out.put(signs_.group);
            }
        };
        for (char16_t unit : form_.fields) {
            switch (unit) {
                case digit:
                case spare_digit: write_down_to(--field); break;
                case point:
                    // Writes whole digits that no field has taken, as a mask like `.00` has none
                    // in front of the point.
                    write_down_to(0);
                    // Without places the point is left out too, so 5 through `0.##` is "5".
                    if (places) out.put(signs_.point);
                    break;
                case exponent_with_sign:
                case exponent_with_minus: write_exponent(out, unit == exponent_with_sign); break;
                case percent: out.put(u'%'); break;
                case general:
                    for (const char16_t each : text_) out.put(each == u'.' ? signs_.point : each);
                    break;
                // Drops codes that show nothing here, such as the group sign and the exponent
                // digits, which write_exponent has already covered.
                default: out.put_literal(unit);
            }
        }
    }

  private:
    void write_exponent(writer& out, bool has_sign) const {
        if (exponent_ < 0 || has_sign) out.put(exponent_ < 0 ? u'-' : u'+');
        out.put_number(static_cast<std::uint32_t>(std::abs(exponent_)), form_.exponent_width);
    }

    layout form_;
    std::u16string_view text_;
    digit_row digits_;
    const country& signs_;
    int exponent_ = 0;
};

}  // namespace

void write_number(writer& out, const char16_t* compiled, std::u16string_view number) {
    const country& signs = take_country(compiled);
    // Null is shown as 0 through its own section. If the mask has none, nothing is written.
    if (number.empty()) return shown_number(section(compiled, of_null), u"0", signs).write(out);
    const bool is_negative = number.front() == u'-';
    const std::u16string_view size = number.substr(is_negative), usual = section(compiled, of_positive);
    // Infinity and NaN are written as words.
    if (size.front() > u'9') return out.put(*compiled ? number : u"");
    const std::u16string_view own = is_negative ? section(compiled, of_negative) : usual;
    const shown_number shown(own.empty() ? usual : own, size, signs);
    // Asked after rounding, so -0.004 through `0.00` is shown as zero and without a minus.
    if (shown.is_zero()) {
        const std::u16string_view zero = section(compiled, of_zero);
        // A number that merely rounded to zero is replaced by "0", or a zero section with more
        // places or `[general]` would show its digits again.
        const bool is_exact = digit_row(size).is_zero();
        return shown_number(zero.empty() ? usual : zero, is_exact ? size : u"0", signs).write(out);
    }
    // A negative section brings its own sign, if it wants one. A usual section without a number in
    // it gets no minus.
    if (is_negative && own.empty() && shown.is_visible()) out.put(u'-');
    shown.write(out);
}

}  // namespace shr::mask

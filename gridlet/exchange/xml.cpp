#include "xml.h"

#include "gridlet/rows/itemtext.h"
#include "shr/xmlreader.h"
#include "win/utf8.h"

namespace gridlet {

namespace {

constexpr std::u16string_view hex_digits = u"0123456789ABCDEF";
constexpr std::size_t escape_length = 7;  // _xHHHH_

int digit_of(char16_t unit) {
    const std::size_t place =
        hex_digits.find(unit >= u'a' && unit <= u'f' ? static_cast<char16_t>(unit - 32) : unit);
    return place == hex_digits.npos ? -1 : static_cast<int>(place);
}

// Returns the character whose escape the text begins with; -1 for none.
int escaped_at(std::u16string_view text) {
    if (text.size() < escape_length || !text.starts_with(u"_x") || text[escape_length - 1] != u'_') return -1;
    int number = 0;
    for (const char16_t each : text.substr(2, 4)) {
        if (digit_of(each) < 0) return -1;
        number = number * 16 + digit_of(each);
    }
    return number;
}

void append_escape(std::u16string& to, char16_t unit) {
    to += u"_x";
    for (int shift = 12; shift >= 0; shift -= 4) to += hex_digits[unit >> shift & 15];
    to += u'_';
}

bool is_half(std::u16string_view text, std::size_t at) {
    const auto is_first = [&](std::size_t place) {
        return place < text.size() && (text[place] & 0xFC00) == 0xD800;
    };
    const auto is_second = [&](std::size_t place) {
        return place < text.size() && (text[place] & 0xFC00) == 0xDC00;
    };
    return (is_first(at) && !is_second(at + 1)) || (is_second(at) && !(at && is_first(at - 1)));
}

void append_text(std::u16string& to, std::u16string_view text) {
    for (const char16_t unit : with_escapes(text))
        if (unit == u'<')
            to += u"&lt;";
        else if (unit == u'>')
            to += u"&gt;";
        else if (unit == u'&')
            to += u"&amp;";
        else if (unit == u'\r')
            to += u"&#13;";
        else
            to += unit;
}

std::u16string element_name(std::u16string_view name) {
    std::u16string made;
    for (std::size_t at = 0; at < name.size(); ++at) {
        const char16_t unit = name[at];
        const bool is_letter = (unit | 32) >= u'a' && (unit | 32) <= u'z';
        const bool is_digit = unit >= u'0' && unit <= u'9';
        const bool is_plain =
            is_letter || (unit == u'_' && escaped_at(name.substr(at)) < 0) || (at && is_digit);
        if (is_plain)
            made += unit;
        else
            append_escape(made, unit);
    }
    return made;
}

class reader {
  public:
    reader(const definition& of, rows& to, const import_range& range) : import_(of, to, range) {}

    std::int32_t read(std::string_view bytes, shr::xml::encoding encoding, std::u16string& mistake) {
        shr::xml::reader from(bytes, shr::xml::type_name::refused, encoding);
        int depth = 0;
        for (;;) {
            const shr::xml::piece each = from.next();
            bool fits = each != shr::xml::piece::mistake;
            if (each == shr::xml::piece::end) return import_.count();
            if (each == shr::xml::piece::element && ++depth == 2) begin_row(from);
            if (each == shr::xml::piece::element && depth == 3) begin_item(from.name());
            if (each == shr::xml::piece::text && depth >= 3) text_ += from.text();
            if (each == shr::xml::piece::text && depth == 2 &&
                from.text().find_first_not_of(" \t\r\n") != std::string::npos)
                strange_ = row_name_;
            if (each == shr::xml::piece::element_end) fits = end_element(depth--);
            if (fits) continue;
            mistake = import_.mistake().empty() ? u"The XML text can't be read" : import_.mistake();
            import_.undo();
            return answer::failed;
        }
    }

  private:
    void begin_row(const shr::xml::reader& from) {
        is_wanted_ = import_.begin_row();
        row_name_ = win::from_utf8(from.name());
        const auto attributes = from.attributes();
        if (!attributes.empty()) strange_ = u"the attribute " + win::from_utf8(attributes[0].first);
    }
    void begin_item(const std::string& name) {
        text_.clear();
        const std::u16string wanted = without_escapes(win::from_utf8(name));
        column_ = import_.column_named(wanted);
        if (column_ == import_.columns().size()) strange_ = wanted;
    }
    bool end_element(int depth) {
        if (depth == 3 && is_wanted_ && column_ < import_.columns().size()) {
            texts_.push_back(without_escapes(win::from_utf8(text_)));
            value item;
            if (!read_written(texts_.back(), import_.columns()[column_]->type.type, item))
                return import_.refuse(column_, texts_.back());
            items_.emplace_back(column_, item);
        }
        if (depth != 2) return true;
        // A row that says something, but has no element that names a column, belongs to another kind of
        // document.
        const std::u16string strange = std::exchange(strange_, {});
        if (is_wanted_ && items_.empty() && !strange.empty())
            return import_.refuse(u"there is no column for " + strange);
        // Columns without an element are null.
        std::vector<bool> has_item(import_.columns().size());
        for (const auto& [column, item] : items_) has_item[column] = true;
        for (std::size_t i = 0; i < has_item.size(); ++i)
            if (!has_item[i]) items_.emplace_back(i, value{import_.columns()[i]->type.type, true});
        const bool fits = !is_wanted_ || import_.take(items_);
        items_.clear();
        texts_.clear();
        return fits;
    }

    importer import_;
    std::string text_;
    std::size_t column_ = 0;
    std::u16string row_name_, strange_;  // the row's element, and something in it that names no column
    std::vector<std::pair<std::size_t, value>> items_;
    std::deque<std::u16string> texts_;
    bool is_wanted_ = false;
};

}  // namespace

std::u16string without_escapes(std::u16string_view text) {
    std::u16string made;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const int number = text[at] == u'_' ? escaped_at(text.substr(at)) : -1;
        made += number < 0 ? text[at] : static_cast<char16_t>(number);
        if (number >= 0) at += escape_length - 1;
    }
    return made;
}

std::u16string with_escapes(std::u16string_view text) {
    std::u16string made;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const char16_t unit = text[at];
        const bool is_control = unit < u' ' && unit != u'\t' && unit != u'\n' && unit != u'\r';
        if (is_control || unit >= 0xFFFE || is_half(text, at) ||
            (unit == u'_' && escaped_at(text.substr(at)) >= 0))
            append_escape(made, unit);
        else
            made += unit;
    }
    return made;
}

std::u16string write_xml(const definition& of, const rows& from) {
    std::vector<std::u16string> names;
    for (const element* each : columns_of(of)) names.push_back(element_name(each->name));
    std::u16string made = u"<?xml version=\"1.0\"?>\n<rows>\n";
    for (std::size_t place = 0; place < from.count(buffer::main); ++place) {
        made += u"<row>";
        for (std::size_t i = 0; i < names.size(); ++i) {
            const value item = from.get(from.at(buffer::main, place), i);
            if (item.is_null) continue;
            made += u"<" + names[i] + u">";
            append_text(made, text_of(item));
            made += u"</" + names[i] + u">";
        }
        made += u"</row>\n";
    }
    return made + u"</rows>\n";
}

std::int32_t read_xml(const definition& of, rows& to, std::u16string_view text, const import_range& range,
                      std::u16string& mistake) {
    return reader(of, to, range).read(win::to_utf8(text), shr::xml::encoding::utf8, mistake);
}

std::int32_t read_xml(const definition& of, rows& to, std::string_view bytes, const import_range& range,
                      std::u16string& mistake) {
    return reader(of, to, range).read(bytes, shr::xml::encoding::declared, mistake);
}

}  // namespace gridlet

#include "workbook.h"

#include "gridlet/rows/itemtext.h"
#include "shr/archive.h"
#include "win/utf8.h"
#include "xml.h"

namespace gridlet {

namespace {

constexpr std::size_t most_rows = 1'048'576, most_columns = 16'384, most_letters = 32'767;

constexpr char content_types[] =
    R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">)"
    R"(<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>)"
    R"(<Default Extension="xml" ContentType="application/xml"/>)"
    R"(<Override PartName="/xl/workbook.xml" ContentType=")"
    R"(application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/>)"
    R"(<Override PartName="/xl/styles.xml" ContentType=")"
    R"(application/vnd.openxmlformats-officedocument.spreadsheetml.styles+xml"/>)"
    R"(<Override PartName="/xl/worksheets/sheet1.xml" ContentType=")"
    R"(application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml"/></Types>)";
constexpr char relations[] =
    R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">)"
    R"(<Relationship Id="rId1" Target="xl/workbook.xml" Type=")"
    R"(http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument"/></Relationships>)";
constexpr char relations_of_book[] =
    R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">)"
    R"(<Relationship Id="rId1" Target="worksheets/sheet1.xml" Type=")"
    R"(http://schemas.openxmlformats.org/officeDocument/2006/relationships/worksheet"/>)"
    R"(<Relationship Id="rId2" Target="styles.xml" Type=")"
    R"(http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles"/></Relationships>)";
constexpr char book[] =
    R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<workbook xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" )"
    R"(xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships">)"
    R"(<sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>)";
constexpr char sheet_start[] =
    R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<worksheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><cols>)";
constexpr char styles_start[] =
    R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main">)";

std::string letters_of(std::size_t column) {
    std::string letters;
    for (++column; column; column = (column - 1) / 26)
        letters.insert(letters.begin(), static_cast<char>('A' + (column - 1) % 26));
    return letters;
}

// Returns the days since 1900. Earlier dates and fractions of milliseconds don't fit into sheets.
std::optional<double> days_of(const value& item) {
    const shr_datetime& at = item.moment;
    const bool has_date = item.type != type::time;
    if ((has_date && at.year < 0) || at.microsecond % 1000) return {};
    shr_datetime first;
    shr_datetime_set(&first, 1900, 1, 1, 0, 0, 0, 0);
    double days = has_date ? shr_date_days_after(&at, &first) + 1 : 0;
    if (days > 59) ++days;  // workbooks have a 29 February 1900
    return days +
           (((at.hour * 60 + at.minute) * 60 + at.second) * 1000 + at.microsecond / 1000) / 86'400'000.0;
}

// Builds the sheet in pieces, since it may be long.
class sheet {
  public:
    explicit sheet(std::size_t columns) : widest_(columns) {
        for (std::size_t i = 0; i < columns; ++i) letters_.push_back(letters_of(i));
    }

    void begin_row() {
        constexpr std::size_t piece = 1 << 20;
        if (pieces_.back().size() > piece) pieces_.emplace_back().reserve(piece + piece / 8);
        line_ = std::to_string(++lines_);
        to() += "<row r=\"" + line_ + "\">";
    }
    // A row of nulls gets a cell, since rows without cells are not imported.
    void end_row() { to() += to().ends_with("\">") ? "<c t=\"n\"/></row>" : "</row>"; }
    // An empty text is a cell without a value; for null there is no cell.
    void write_text(std::size_t column, std::u16string_view text) {
        begin_cell(column, text.size());
        if (text.empty()) {
            to() += "/>";
            return;
        }
        to() += " t=\"inlineStr\"><is><t xml:space=\"preserve\">";
        const std::u16string escaped = with_escapes(text);
        has_room_ &= escaped.size() <= most_letters;
        for (const char each : win::to_utf8(escaped))
            if (each == '<')
                to() += "&lt;";
            else if (each == '>')
                to() += "&gt;";
            else if (each == '&')
                to() += "&amp;";
            else if (each == '\r')
                to() += "_x000D_";
            else
                to() += each;
        to() += "</t></is></c>";
    }
    // Writes decimals with `places` digits behind the point.
    void write_item(std::size_t column, const value& item, std::int32_t places) {
        const std::u16string text = text_of(item);
        if (item.type >= type::date) {
            // The built-in date formats follow the reader's country, but none has seconds.
            const bool has_seconds = item.moment.second || item.moment.microsecond;
            const cell_format format = item.type == type::date   ? cell_format{short_date, {}}
                                       : item.type == type::time ? cell_format{0, "hh:mm:ss"}
                                       : has_seconds             ? cell_format{0, "yyyy-mm-dd hh:mm:ss"}
                                                                 : cell_format{short_date_and_time, {}};
            const auto days = days_of(item);
            return days ? write_number(column, text.size(), win::to_utf8(digits_of(*days)), format)
                        : write_text(column, text);
        }
        const auto digits =
            std::ranges::count_if(text, [](char16_t unit) { return unit >= u'0' && unit <= u'9'; });
        const bool is_floating = item.type == type::double_ || item.type == type::real;
        const bool is_exact = is_floating ? std::isfinite(item.number) : digits <= 15;
        if (item.type == type::text || !is_exact) return write_text(column, text);
        if (item.type == type::boolean) {
            begin_cell(column, 1);
            to() += " t=\"b\"><v>" + win::to_utf8(text) + "</v></c>";
            return;
        }
        const std::string zeros(static_cast<std::size_t>(std::max(places, 0)), '0');
        write_number(column, text.size() + zeros.size(), win::to_utf8(text),
                     {0, places < 0      ? ""
                         : zeros.empty() ? "0"
                                         : "0." + zeros});
    }

    // Whether all texts fit into cells.
    bool has_room() const { return has_room_; }
    // Sets the widths of the columns: a number or date that is too wide would show as "####".
    std::vector<std::string> finish() {
        std::string start = sheet_start;
        for (std::size_t i = 0; i < widest_.size(); ++i) {
            const std::string number = std::to_string(i + 1);
            start += "<col min=\"" + number + "\" max=\"" + number + "\" width=\"" +
                     std::to_string(std::max<std::size_t>(widest_[i], 7) + 2) + "\" customWidth=\"1\"/>";
        }
        pieces_.front() = start + "</cols><sheetData>" + pieces_.front();
        to() += "</sheetData></worksheet>";
        return std::move(pieces_);
    }

    std::string styles() const {
        std::string formats, uses;
        std::size_t own = 0;
        for (const cell_format& each : formats_) {
            const std::string number =
                std::to_string(each.mask.empty() ? each.built_in : first_own_format + own++);
            if (!each.mask.empty())
                formats += "<numFmt numFmtId=\"" + number + "\" formatCode=\"" + each.mask + "\"/>";
            uses += "<xf numFmtId=\"" + number +
                    R"(" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/>)";
        }
        const auto counted = [](const std::string& name, std::size_t count, const std::string& all) {
            return "<" + name + " count=\"" + std::to_string(count) + "\">" + all + "</" + name + ">";
        };
        return styles_start + (own ? counted("numFmts", own, formats) : "") +
               R"(<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts>)"
               R"(<fills count="2"><fill><patternFill patternType="none"/></fill>)"
               R"(<fill><patternFill patternType="gray125"/></fill></fills>)"
               R"(<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>)"
               R"(<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>)" +
               counted("cellXfs", formats_.size() + 1,
                       R"(<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>)" + uses) +
               R"(<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>)";
    }

  private:
    // The numbers of formats in workbooks.
    static constexpr std::size_t short_date = 14, short_date_and_time = 22, first_own_format = 164;
    struct cell_format {
        std::size_t built_in = 0;
        std::string mask;  // for formats that are not built in

        bool is_none() const { return !built_in && mask.empty(); }
        bool operator==(const cell_format&) const = default;
    };

    static std::u16string digits_of(double number) {
        value made{type::double_};
        made.number = number;
        return text_of(made);
    }

    std::string& to() { return pieces_.back(); }
    void begin_cell(std::size_t column, std::size_t letters) {
        constexpr std::size_t most = 50;
        widest_[column] = std::max(widest_[column], std::min(letters, most));
        ((to() += "<c r=\"") += letters_[column]) += line_ + "\"";
    }
    void write_number(std::size_t column, std::size_t letters, const std::string& number,
                      const cell_format& format) {
        begin_cell(column, letters);
        auto known = std::ranges::find(formats_, format);
        if (!format.is_none() && known == formats_.end()) known = formats_.insert(known, format);
        if (!format.is_none()) to() += " s=\"" + std::to_string(known - formats_.begin() + 1) + "\"";
        to() += "><v>" + number + "</v></c>";
    }

    std::vector<std::string> pieces_{1};
    std::vector<std::string> letters_;
    std::vector<std::size_t> widest_;  // the length of each column's longest item
    std::vector<cell_format> formats_;
    std::size_t lines_ = 0;
    bool has_room_ = true;
    std::string line_;
};

}  // namespace

std::string write_workbook(const definition& of, const rows& from, bool has_headings) {
    const std::size_t columns = from.columns().size();
    if (from.count(buffer::main) + has_headings > most_rows || columns > most_columns || !columns) return {};
    sheet made(columns);
    if (has_headings) {
        made.begin_row();
        std::size_t column = 0;
        for (const element* each : columns_of(of)) made.write_text(column++, each->name);
        made.end_row();
    }
    for (std::size_t place = 0; place < from.count(buffer::main); ++place) {
        made.begin_row();
        for (std::size_t i = 0; i < columns; ++i) {
            const value item = from.get(from.at(buffer::main, place), i);
            const column_type& its_type = from.columns()[i].type();
            if (!item.is_null)
                made.write_item(i, item, its_type.type == type::decimal ? its_type.detail : -1);
        }
        made.end_row();
    }
    if (!made.has_room()) return {};
    const std::vector<std::string> sheet = made.finish();
    const std::string fixed[] = {content_types, relations, book, relations_of_book, made.styles()};
    const shr::packed_part parts[] = {
        {u"[Content_Types].xml", {&fixed[0], 1}}, {u"_rels/.rels", {&fixed[1], 1}},
        {u"xl/workbook.xml", {&fixed[2], 1}},     {u"xl/_rels/workbook.xml.rels", {&fixed[3], 1}},
        {u"xl/styles.xml", {&fixed[4], 1}},       {u"xl/worksheets/sheet1.xml", sheet}};
    std::string bytes;
    return shr::pack_parts(parts, bytes) == shr::archive_failure::none ? bytes : std::string();
}

}  // namespace gridlet

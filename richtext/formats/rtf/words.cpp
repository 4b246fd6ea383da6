// Control words for letters and paragraphs.
#include <algorithm>
#include <utility>

#include "reader.h"

namespace rich_text::rtf {

namespace {

// Further tab stops of a paragraph are ignored.
constexpr std::size_t most_tabs = 64;

// Numbers other than 0 turn the format on: \b and \b1 set bold, \b0 ends it.
template <bool text_format::*Member>
void set_format(reader& to, std::int32_t number) {
    to.top().format.*Member = number != 0;
}

// Returns the format for complex or Asian letters when the next words are about these; null for the usual
// format.
script_format* told_script(reader& to) {
    // With script::western the result is null, and the callers then change nothing.
    group& top = to.top();
    script_format* told = top.told == script::complex ? &top.complex
                          : top.told == script::asian ? &top.asian
                                                      : nullptr;
    // Marks that the document gave this script a format, even if the value that follows equals the
    // default.
    if (told) told->is_told = true;
    return told;
}

template <bool script_format::*Member>
void set_in_script(reader& to, std::int32_t number) {
    if (script_format* told = told_script(to)) told->*Member = number != 0;
}

// Chooses the format that \ab, \ai, \af and \afs change from here on. \b, \f and \fs change the
// usual one regardless of it.
template <script Which>
void tell(reader& to, std::int32_t) {
    to.top().told = Which;
}

template <std::int32_t paragraph_format::*Member>
void set_length(reader& to, std::int32_t number) {
    to.top().paragraph.*Member = length_of(number);
}

template <alignment To>
void align(reader& to, std::int32_t) {
    to.top().paragraph.alignment = To;
}

template <raising To>
void raise(reader& to, std::int32_t number) {
    to.top().format.raised = number ? To : raising::none;
}

// The words for a tab stop come before its \tx, so kind and leader wait in next_tab until add_tab
// takes them.
template <tab_stop::kind To>
void set_tab(reader& to, std::int32_t) {
    to.top().next_tab.is = To;
}

template <char16_t Leader>
void lead(reader& to, std::int32_t) {
    to.top().next_tab.leader = Leader;
}

template <char16_t Letter>
void put(reader& to, std::int32_t) {
    to.put_letter(Letter);
}

// Puts a letter that is never a replacement after \u.
template <char16_t Letter>
void put_control(reader& to, std::int32_t) {
    const char16_t letter = Letter;
    to.put({&letter, 1});
}

void set_ground(reader& to, std::int32_t number) { to.top().format.ground = to.colour(number); }

// RTF counts sizes in half points: \fs24 gives 24 * units_per_point / 2, which is 12 points. The
// number is limited before it is multiplied, so a huge one can't overflow.
std::int32_t size_of(std::int32_t half_points) {
    constexpr std::int32_t largest = 2 * 300;  // fonts can't be larger
    return std::clamp(half_points, 2, largest) * units_per_point / 2;
}

void set_font(reader& to, std::int32_t number) {
    // In the font table the word starts an entry, and a number that comes twice starts it afresh.
    // Elsewhere it chooses a font, and an unknown number leaves the present one.
    if (to.top().to == target::fonts) {
        to.told_font = number;
        to.fonts[number] = {{}, to.page(to.usual_page)};
    } else if (const font* found = to.find_font(number)) {
        to.top().letters = found;
        to.top().format.face = found->face;
    }
}

void set_script_font(reader& to, std::int32_t number) {
    const font* found = to.find_font(number);
    // Looks at the font first, so that an unknown number doesn't mark the script as told.
    if (script_format* told = found ? told_script(to) : nullptr) told->face = found->face;
}

void set_script_size(reader& to, std::int32_t number) {
    if (script_format* told = told_script(to)) told->size = size_of(number);
}

void make_plain(reader& to, std::int32_t) {
    group& top = to.top();
    top.format = to.plain();
    top.complex = top.asian = {};
    top.told = script::western;
    // Null when the font table lacks the usual font.
    top.letters = to.find_font(to.usual_font);
    top.is_hidden = false;
}

void add_tab(reader& to, std::int32_t number) {
    // Taking next_tab also resets it, so kind and leader count for one tab stop: after
    // \tqr\tx1000\tx2000 the second has the defaults again.
    tab_stop made = std::exchange(to.top().next_tab, {});
    made.place = length_of(number);
    std::vector<tab_stop>& tabs = to.top().paragraph.tabs.change();
    // Keeps the tab stops sorted by place; a new one goes behind those at the same place.
    const auto after =
        std::upper_bound(tabs.begin(), tabs.end(), made.place,
                         [](std::int32_t place, const tab_stop& of) { return place < of.place; });
    if (tabs.size() < most_tabs) tabs.insert(after, made);
}

void set_spacing(reader& to, std::int32_t number) {
    using kind = line_spacing::kind;
    line_spacing& spacing = to.top().paragraph.spacing;
    // \sl-240 means exactly 12 points, \sl240 at least 12 points, and \sl0 the default spacing.
    spacing = number == 0  ? line_spacing{}
              : number < 0 ? line_spacing{kind::exact, length_of(-number)}
                           : line_spacing{kind::at_least, length_of(number)};
}

// The word \sl before this one gave the spacing as if a line had 12 points. Makes it a percentage of the
// line's real height.
void multiply_spacing(reader& to, std::int32_t number) {
    line_spacing& spacing = to.top().paragraph.spacing;
    // \slmult0 keeps the spacing as a height. A percentage stays too, so a second \slmult1 doesn't
    // convert it twice.
    if (!number || spacing.is == line_spacing::kind::percent) return;
    // One percent of 12 points. \sl360 is 18 points, which make 150 percent; adding half the
    // divisor rounds to the nearest.
    constexpr std::int32_t percent = 12 * units_per_point / 100;
    spacing = {line_spacing::kind::percent, std::max((spacing.amount + percent / 2) / percent, 1)};
}

// Also takes the paragraph out of a table, so \intbl has to follow \pard and not precede it.
void reset_paragraph(reader& to, std::int32_t) {
    to.top().paragraph = {};
    to.top().next_tab = {};
    to.top().in_table = false;
}

}  // namespace

// The number beside each name is used when the word comes without one: \fs alone means \fs24, and
// \b means \b1.
const word_table& letter_words() {
    constexpr auto letter = word::kind::letter;
    static const word_table words{
        {"plain", {0, make_plain}},
        {"f", {0, set_font}},
        {"fs", {24, [](reader& to, std::int32_t number) { to.top().format.size = size_of(number); }}},
        {"b", {1, set_format<&text_format::bold>}},
        {"i", {1, set_format<&text_format::italic>}},
        {"strike", {1, set_format<&text_format::struck>}},
        {"striked", {1, set_format<&text_format::struck>}},
        {"super", {1, raise<raising::superscript>}},
        {"sub", {1, raise<raising::subscript>}},
        {"up", {6, raise<raising::superscript>}},
        {"dn", {6, raise<raising::subscript>}},
        {"nosupersub", {0, raise<raising::none>}},
        {"cf", {0, [](reader& to, std::int32_t number) { to.top().format.colour = to.colour(number); }}},
        {"cb", {0, set_ground}},
        {"chcbpat", {0, set_ground}},
        {"highlight", {0, set_ground}},
        {"v", {1, [](reader& to, std::int32_t number) { to.top().is_hidden = number != 0; }}},
        {"deleted", {1, [](reader& to, std::int32_t number) { to.top().is_hidden = number != 0; }}},
        {"ab", {1, set_in_script<&script_format::bold>}},
        {"ai", {1, set_in_script<&script_format::italic>}},
        {"af", {0, set_script_font}},
        {"afs", {24, set_script_size}},
        {"rtlch", {0, tell<script::complex>}},
        {"ltrch", {0, tell<script::western>}},
        {"loch", {0, tell<script::western>}},
        {"hich", {0, tell<script::western>}},
        {"dbch", {0, tell<script::asian>}},

        {"u", {0, [](reader& to, std::int32_t number) { to.put_unicode(number); }}},
        {"uc",
         {1, [](reader& to, std::int32_t number) { to.top().replacements = std::clamp(number, 0, 100); }}},
        {"tab", {0, put_control<u'\t'>}},
        {"line", {0, put_control<line_end>}},
        {"lquote", {0, put<u'‘'>, letter}},
        {"rquote", {0, put<u'’'>, letter}},
        {"ldblquote", {0, put<u'“'>, letter}},
        {"rdblquote", {0, put<u'”'>, letter}},
        {"bullet", {0, put<u'•'>, letter}},
        {"endash", {0, put<u'–'>, letter}},
        {"emdash", {0, put<u'—'>, letter}},
        {"enspace", {0, put<u'\x2002'>, letter}},
        {"emspace", {0, put<u'\x2003'>, letter}},
        {"qmspace", {0, put<u'\x2005'>, letter}},
        {"zwj", {0, put<u'\x200D'>, letter}},
        {"zwnj", {0, put<u'\x200C'>, letter}},
        {"ltrmark", {0, put<u'\x200E'>, letter}},
        {"rtlmark", {0, put<u'\x200F'>, letter}},
    };
    return words;
}

const word_table& underline_words() {
    static const word_table words = [] {
        word_table made{{"ulnone", {0, set_format<&text_format::underlined>}}};
        for (const char* name :
             {"ul", "uld", "uldash", "uldashd", "uldashdd", "uldb", "ulhair", "ulhwave", "ulldash", "ulth",
              "ulthd", "ulthdash", "ulthdashd", "ulthdashdd", "ulthldash", "ululdbwave", "ulw", "ulwave"})
            made.push_back({name, {1, set_format<&text_format::underlined>}});
        return made;
    }();
    return words;
}

// These words fill the paragraph format of the group, and \par or \cell ends the paragraph with
// what they left there. The format stays until \pard, so the next paragraph begins with the same
// one.
const word_table& paragraph_words() {
    static const word_table words{
        {"par", {0, [](reader& to, std::int32_t) { to.end_paragraph(); }}},
        {"pard", {0, reset_paragraph}},
        {"ql", {0, align<alignment::left>}},
        {"qc", {0, align<alignment::centre>}},
        {"qr", {0, align<alignment::right>}},
        {"qj", {0, align<alignment::justified>}},
        {"li", {0, set_length<&paragraph_format::left_indent>}},
        {"ri", {0, set_length<&paragraph_format::right_indent>}},
        {"fi", {0, set_length<&paragraph_format::first_indent>}},
        {"sb", {0, set_length<&paragraph_format::space_before>}},
        {"sa", {0, set_length<&paragraph_format::space_after>}},
        {"sl", {0, set_spacing}},
        {"slmult", {0, multiply_spacing}},
        {"tx", {0, add_tab}},
        {"tqc", {0, set_tab<tab_stop::kind::centre>}},
        {"tqr", {0, set_tab<tab_stop::kind::right>}},
        {"tqdec", {0, set_tab<tab_stop::kind::decimal>}},
        {"tldot", {0, lead<u'.'>}},
        {"tlmdot", {0, lead<u'·'>}},
        {"tlhyph", {0, lead<u'-'>}},
        {"tlul", {0, lead<u'_'>}},
        {"tlth", {0, lead<u'_'>}},
        {"tleq", {0, lead<u'='>}},
        {"pagebb",
         {1, [](reader& to, std::int32_t number) { to.top().paragraph.begins_page = number != 0; }}},
        {"keepn",
         {1, [](reader& to, std::int32_t number) { to.top().paragraph.stays_with_next = number != 0; }}},
        {"rtlpar", {0, [](reader& to, std::int32_t) { to.top().paragraph.right_to_left = true; }}},
        {"ltrpar", {0, [](reader& to, std::int32_t) { to.top().paragraph.right_to_left = false; }}},
        {"intbl", {1, [](reader& to, std::int32_t number) { to.top().in_table = number != 0; }}},
    };
    return words;
}

}  // namespace rich_text::rtf

#include "blocks.h"

#include "scanner.h"

namespace quillon {

namespace {

// The first words of a line: enough to tell which block begins or ends there.
struct line_start {
    static constexpr std::size_t most = 4;

    std::array<std::u16string_view, most> words;
    std::size_t count = 0;
    char16_t sign = 0;  // the first character behind the words; 0 for none

    bool is(std::size_t place, std::u16string_view word) const {
        if (place >= count || words[place].size() != word.size()) return false;
        for (std::size_t i = 0; i < word.size(); ++i)
            if ((words[place][i] | 0x20) != word[i]) return false;
        return true;
    }
};

class block_finder {
  public:
    explicit block_finder(std::u16string_view text) : text_(text) {}

    std::vector<ob_source_block> run() {
        for (std::uint32_t line = 1; at_ < text_.size(); ++line) {
            line_start start = read_line();
            if (start.count || start.sign)
                add_line(line, start);
            else if (has_comment_ && !comment_line_)
                comment_line_ = line;
        }
        // Comments at the end belong to the last block.
        if (comment_line_ && !blocks_.empty()) blocks_.back().last_line = comment_line_;
        return std::move(blocks_);
    }

  private:
    // Reads a line and moves to the next one.
    line_start read_line() {
        line_start start;
        has_comment_ = in_comment_;
        continues_ = nesting_ && !end_;
        bool words_end = continues_;
        for (; at_ < text_.size() && text_[at_] != u'\n'; ++at_) {
            char16_t unit = text_[at_];
            if (in_comment_) {
                if (unit == u'*' && next_is(u'/')) ++at_, in_comment_ = false;
            } else if (unit == u'/' && next_is(u'*')) {
                ++at_;
                in_comment_ = has_comment_ = true;
            } else if (unit == u'/' && next_is(u'/')) {
                has_comment_ = true;
                at_ = std::min(text_.find(u'\n', at_), text_.size());
                break;
            } else if (unit == u'"' || unit == u'\'') {
                skip_text(unit);
                note_sign(start, unit, words_end);
            } else if (begins_name(unit) && !words_end && start.count < line_start::most) {
                read_word(start);
            } else if (unit != u' ' && unit != u'\t' && unit != u'\r' && unit != 0xFEFF) {
                if (!end_) count_nesting(unit);
                note_sign(start, unit, words_end);
            }
        }
        at_ += at_ < text_.size();
        return start;
    }
    bool next_is(char16_t unit) const { return at_ + 1 < text_.size() && text_[at_ + 1] == unit; }
    // Counts open brackets, since a list of values may stand on several lines.
    void count_nesting(char16_t unit) {
        nesting_ += unit == u'{' || unit == u'(';
        nesting_ -= nesting_ && (unit == u'}' || unit == u')');
    }
    static void note_sign(line_start& start, char16_t unit, bool& words_end) {
        if (!start.sign) start.sign = unit;
        words_end = true;
    }
    void read_word(line_start& start) {
        std::size_t first = at_;
        while (at_ + 1 < text_.size() && continues_name(text_[at_ + 1])) ++at_;
        start.words[start.count++] = text_.substr(first, at_ + 1 - first);
    }
    void skip_text(char16_t quote) {
        while (at_ + 1 < text_.size() && text_[at_ + 1] != u'\n') {
            ++at_;
            if (text_[at_] == quote) return;
            if (text_[at_] == u'~' && at_ + 1 < text_.size() && text_[at_ + 1] != u'\n') ++at_;
        }
    }

    void add_line(std::uint32_t line, const line_start& start) {
        std::uint32_t first_line = std::exchange(comment_line_, 0);
        if (continues_ || (end_ && !begins_after_all(start))) {
            blocks_.back().last_line = line;
            if (end_ && ends_block(start)) end_ = nullptr;
            return;
        }
        end_ = nullptr;
        std::uint32_t kind = kind_of(start);
        bool is_shared = start.is(0, u"shared");
        if (!merges(kind, is_shared)) blocks_.push_back({kind, first_line ? first_line : line, line, 0});
        blocks_.back().last_line = line;
        is_shared_ = is_shared;
        if (end_) nesting_ = 0;
    }

    bool ends_block(const line_start& start) const {
        return start.is(0, u"end") && (start.is(1, end_) || (start.is(1, u"subroutine") && is_routine()));
    }
    bool is_routine() const { return std::u16string_view(end_) == u"function"; }
    // Whether the line can't stand in the open block, whose `end` must be missing then.
    bool begins_after_all(const line_start& start) const {
        std::u16string_view end = end_;
        if (end == u"forward") return false;
        const std::size_t first = keyword_place(start);
        bool is_routine_head = (start.is(first, u"function") || start.is(first, u"subroutine")) &&
                               start.count > first + 1 && end != u"prototypes";
        // In a type, `event NAME` declares an event.
        const bool is_event_head = start.is(0, u"event") && start.count == 2 && !start.sign && end != u"type";
        return is_routine_head || is_event_head || (start.is(0, u"global") && start.is(1, u"type"));
    }
    // The word that tells what is declared: the second one behind `public` and its like.
    static std::size_t keyword_place(const line_start& start) {
        const bool has_access = start.is(0, u"public") || start.is(0, u"private") ||
                                start.is(0, u"protected") || start.is(0, u"system") || start.is(0, u"global");
        return has_access ? 1 : 0;
    }

    // Whether the line continues the last block: lines of one kind that have no `end` form one block.
    bool merges(std::uint32_t kind, bool is_shared) const {
        if (blocks_.empty() || blocks_.back().kind != kind) return false;
        return kind == source_variables ? is_shared == is_shared_
                                        : kind == source_continuation || kind == source_namespaces;
    }

    std::uint32_t kind_of(const line_start& start) {
        const std::size_t first = keyword_place(start);
        if (start.is(0, u"forward")) {
            end_ = start.is(1, u"prototypes") ? u"prototypes" : u"forward";
            return start.is(1, u"prototypes") ? source_forward_prototypes : source_declaration;
        }
        if (start.is(first, u"type")) {
            bool has_prototypes = start.is(1, u"prototypes") && start.count == 2;
            bool has_variables = start.is(1, u"variables") && start.count == 2;
            end_ = has_prototypes ? u"prototypes" : has_variables ? u"variables" : u"type";
            return has_prototypes  ? source_prototypes
                   : has_variables ? source_instance_variables
                                   : source_type;
        }
        if (start.is(first, u"function") || start.is(first, u"subroutine")) {
            end_ = u"function";
            return source_function;
        }
        if (start.is(0, u"event") || start.is(0, u"on")) {
            end_ = start.is(0, u"event") ? u"event" : u"on";
            return source_event;
        }
        if (start.is(0, u"global") || start.is(0, u"shared")) return source_variables;
        if (start.is(0, u"namespace") || start.is(0, u"using")) return source_namespaces;
        return source_continuation;
    }

    std::u16string_view text_;
    std::size_t at_ = 0;
    bool in_comment_ = false, has_comment_ = false;
    std::uint32_t nesting_ = 0, comment_line_ = 0;
    const char16_t* end_ = nullptr;  // the word behind the `end` of the open block; null outside of blocks
    bool continues_ = false;         // the line that was read last begins within brackets
    bool is_shared_ = false;
    std::vector<ob_source_block> blocks_;
};

}  // namespace

std::vector<ob_source_block> find_blocks(std::u16string_view text) { return block_finder(text).run(); }

std::vector<std::u16string_view> outline_of(std::u16string_view text) {
    std::vector<std::u16string_view> outline;
    name_table names;
    report ignored;
    std::uint32_t line = 1;
    auto pass_lines_before = [&](std::uint32_t wanted) {
        std::u16string_view from = text;
        for (; line < wanted; ++line) text.remove_prefix(std::min(text.find(u'\n'), text.size() - 1) + 1);
        return from.substr(0, from.size() - text.size());
    };
    for (const ob_source_block& block : find_blocks(text)) {
        pass_lines_before(block.first_line);
        scanner tokens(pass_lines_before(block.last_line + 1), block.first_line, names, ignored);
        const bool is_script = block.kind == source_event || block.kind == source_function;
        for (bool has_begun = false; !tokens.peek().is(token_kind::end_of_text);) {
            const token next = tokens.next();
            const bool ends_line = next.is(token_kind::line_end);
            if (has_begun || !ends_line) outline.push_back(tokens.text_of(next));
            if (has_begun && ends_line && is_script) break;
            has_begun = !ends_line;
        }
    }
    return outline;
}

}  // namespace quillon

// Cuts a source text into its blocks, which the compiler's scanner finds.
#include "compilerlibrary.h"
#include "objmgr/tracecategories.h"
#include "varinfo.h"

namespace {

using make_scanner = source_scanner*(shr_trace_context* trace, shr_heap* heap);
using scan_text = std::uint32_t(source_scanner* scanner, source_reader read);
constinit devtools::compiler_function<make_scanner> scn_init(u"scn_init");
using free_scanner = void(source_scanner* scanner);
constinit devtools::compiler_function<scan_text> scn_source(u"scn_source");
constinit devtools::compiler_function<free_scanner> scn_free(u"scn_free");

// The text that the scanner reads. Only one text is scanned at a time.
std::mutex scanning;
// The scanner's callback takes no argument, so the place in the text is kept here, shared by
// scan_with() and ob_source_getch(). Between scans it points to an empty literal.
const char16_t* next_unit = u"";

class text_cutter {
  public:
    text_cutter(COB_THIS* session, std::u16string_view text, shr_subpool subpool)
        : session_(session), text_(text), subpool_(subpool) {}

    // Sets the block's place, and returns its text; null for a block without text.
    char16_t* cut(ob_source_block& block) {
        while (line_ < block.first_line && at_ < text_.size()) skip_line();
        std::size_t start = at_;
        while (line_ <= block.last_line && at_ < text_.size()) skip_line();
        bool is_whole = line_ > block.last_line || at_ == text_.size();
        // A block that begins after the end of the text, or ends before the current line, takes
        // nothing, and its start stays as the scanner set it.
        if (start == at_ || !is_whole) return nullptr;
        block.start = static_cast<std::uint32_t>(start);
        const std::u16string whole(text_.substr(start, at_ - start));
        return ob_dup_string_in_subpool(session_, whole.c_str(), subpool_);
    }

  private:
    void skip_line() {
        // Without a further line end the search gives npos, which the minimum turns into the last
        // unit, so that the step behind it lands on the size. An empty text would make the
        // subtraction wrap; the loops in cut() rule that out.
        at_ = std::min(text_.find(u'\n', at_), text_.size() - 1) + 1;
        ++line_;
    }

    COB_THIS* session_;
    std::u16string_view text_;
    shr_subpool subpool_;
    std::size_t at_ = 0;
    std::uint32_t line_ = 1;
};

bool scan_with(source_scanner* scanner, scan_text* scan, const char16_t* text) {
    std::lock_guard lock(scanning);
    next_unit = text;
    std::uint32_t result = scan(scanner, ob_source_getch);
    next_unit = u"";
    return result == 1;
}

}  // namespace

// Stays on the terminator, so that further reads at the end give zero again.
char16_t ob_source_getch() { return *next_unit ? *next_unit++ : u'\0'; }

char16_t** ob_scan_source_blocks(COB_THIS* session, const char16_t* text, std::uint32_t length,
                                 ob_source_block** blocks, std::uint32_t* count, shr_subpool subpool) {
    make_scanner* make = scn_init.find(session);
    scan_text* scan = scn_source.find(session);
    free_scanner* release = scn_free.find(session);
    if (!make || !scan || !release) return nullptr;
    std::unique_ptr<source_scanner, free_scanner*> scanner(make(session->trace, session->heap), release);
    if (!scan_with(scanner.get(), scan, text)) {
        trace_line(session, trace::always, "Error scanning object source\n");
        return nullptr;
    }
    std::vector<ob_source_block> found(scanner->blocks, scanner->blocks + scanner->block_count);
    std::vector<char16_t*> texts;
    text_cutter cutter(session, {text, length}, subpool);
    // cut() sets the start of each block, so it must run before the blocks are copied for the
    // caller. Blocks without text add a null, which keeps both arrays parallel.
    for (ob_source_block& each : found) texts.push_back(cutter.cut(each));
    *blocks = devtools::give_array(session, found, count);
    return *blocks ? devtools::give_array(session, texts, count) : nullptr;
}

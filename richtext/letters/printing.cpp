/*
 * Prints one letter for each row, or a single one without rows. print() notes the ids of the rows
 * and opens the job; print_letter() then fills a copy of the document, lays it out, and for each
 * chosen page runs the header and footer events before it paints. Scripts in these events may
 * change the rows and the page's fields, so the row is looked up again after each event, and
 * change_data() works only while one is running.
 */
#include "printing.h"

#include <unordered_set>

#include "../document/fields.h"
#include "draw/printqueue.h"
#include "gui/dialogs.h"

namespace rich_text {

// Printers want the paper's size in 1/100 mm, and the shorter side as its width.
void choose_paper(const page_setup& page, draw::print_settings& settings) {
    const auto hundredths = [](std::int32_t length) {
        // Half an inch in units is added to round to the nearest, and 64 bits keep the product
        // from overflowing. A length of half an inch gives 1270.
        return static_cast<int>((std::int64_t{length} * 2540 + units_per_inch / 2) / units_per_inch);
    };
    settings.landscape = page.width > page.height;
    settings.width = hundredths(std::min(page.width, page.height));
    settings.height = hundredths(std::max(page.width, page.height));
}

page_setup with_size(page_setup page) {
    // Marks the copy as having a size even when the usual paper is refused below, so that the
    // choice is made only once.
    if (std::exchange(page.has_size, true)) return page;
    const draw::paper usual = draw::print_queue(u"").usual_paper();
    const auto length = [](int hundredths) {
        return static_cast<std::int32_t>(std::int64_t{hundredths} * units_per_inch / 2540);
    };
    const auto has_room = [](std::int32_t size, std::int32_t margins) {
        return size - margins >= units_per_inch / 2;
    };
    // The paper is taken only if its margins leave half an inch or more in both directions;
    // otherwise the page keeps its measures.
    if (!has_room(length(usual.width), page.left + page.right) ||
        !has_room(length(usual.height), page.top + page.bottom))
        return page;
    page.width = length(usual.width);
    page.height = length(usual.height);
    return page;
}

namespace {

draw::print_settings on_paper(const page_setup& page, draw::print_settings settings) {
    choose_paper(page, settings);
    settings.units = units_per_inch;
    return settings;
}

}  // namespace

// The print job, its dialog and the number of printed pages.
class letter_printing::work {
  public:
    // `how` is kept as a reference and must outlive the work. Opening the job may fail, so ask
    // has_job() before anything is painted.
    work(const print_choice& how, const page_setup& page, std::int32_t letters)
        : how_(how),
          letters_(letters),
          job_(draw::print_job::open(how.title, on_paper(page, how.settings))),
          dialog_(how.dialog_over, u"Printing") {}

    bool has_job() const { return job_ != nullptr; }
    bool has(std::int32_t page) const { return how_.pages.has(page); }
    bool goes_on(std::int32_t letter, std::int32_t page, std::int32_t pages) {
        return letters_ > 1 ? dialog_.goes_on(u"Letter", letter, letters_)
                            : dialog_.goes_on(u"Page", page, pages);
    }
    void paint(const layout& from, std::int32_t page) {
        // A new page is begun before each page but the first, so that no empty one follows the
        // last.
        if (printed_++ > 0) job_->next_page();
        from.paint_page(job_->page(), static_cast<std::size_t>(page - 1), {.on_paper = true});
    }

    std::int32_t end(bool is_whole) {
        // A job is closed only when the letters are complete and have pages. Otherwise it is
        // cancelled, also when the chosen pages don't occur in any letter.
        if (is_whole && printed_ > 0) return job_->close() ? answer::done : answer::failed;
        job_->cancel();
        return is_whole ? answer::nothing : answer::failed;
    }

  private:
    const print_choice& how_;
    const std::int32_t letters_;
    const std::unique_ptr<draw::print_job> job_;
    gui::long_work dialog_;
    std::int32_t printed_ = 0;
};

letter_printing::letter_printing(const contents& of, std::shared_ptr<rows> from, page_event tell)
    : of_(of), rows_(std::move(from)), tell_(std::move(tell)), letter_(of) {}

// Returns the row with this id; 0 when it has gone. Looks first behind the row `near`, where it mostly is.
std::int32_t letter_printing::place_of(std::uint32_t id, std::int32_t near) const {
    // Goes up from the row behind `near`, then down through the rest: with `near` 3 of 10 rows, it
    // tries 4, 3, 2, 1 and then 5 to 10. Rows that moved up after a removal are thus found soon.
    const std::int32_t count = rows_->count(), likely = std::min(near + 1, count);
    for (std::int32_t row = likely; row > 0; --row)
        if (rows_->id(row) == id) return row;
    for (std::int32_t row = likely + 1; row <= count; ++row)
        if (rows_->id(row) == id) return row;
    return 0;
}

// Prints a letter for each id, since scripts may move, remove or retrieve rows between letters.
std::int32_t letter_printing::print(const print_choice& how) {
    // Without rows there is one letter, whose id is never looked at.
    std::vector<std::uint32_t> all(rows_ ? static_cast<std::size_t>(rows_->count()) : 1);
    for (std::size_t i = 0; rows_ && i < all.size(); ++i)
        all[i] = rows_->id(static_cast<std::int32_t>(i) + 1);
    if (all.empty()) return answer::nothing;
    work on(how, of_.page, static_cast<std::int32_t>(all.size()));
    if (!on.has_job()) return answer::failed;
    std::int32_t row = 0;
    for (std::size_t i = 0; i < all.size(); ++i)
        if (!print_letter(all[i], static_cast<std::int32_t>(i) + 1, row, on)) return on.end(false);
    // When a script has replaced all rows meanwhile, none of the printed letters is valid, and printing has
    // failed.
    const std::unordered_set<std::uint32_t> ids(all.begin(), all.end());
    bool is_there = !rows_;
    for (row = 1; !is_there && row <= rows_->count(); ++row) is_there = ids.contains(rows_->id(row));
    return on.end(is_there);
}

// Skips a letter whose row is removed before its first page. `row` is where the last row was found.
bool letter_printing::print_letter(std::uint32_t id, std::int32_t letter, std::int32_t& row, work& on) {
    bool has_begun = false;
    // Also updates `row`, as the row may have moved. Once a page is painted, the letter is printed
    // to its end even if the row has gone, and `row` is then 0.
    const auto has_gone = [&] { return rows_ && !(row = place_of(id, row)) && !has_begun; };
    if (has_gone()) return true;
    // Begins with the unchanged document again, since the last letter's items and the changes by
    // scripts are still in the copy.
    letter_ = of_;
    // The namespace is needed here, as the member change_data() hides the function of that name.
    if (rows_) rich_text::change_data(letter_, data_of_items(items_of(of_, *rows_, row)));
    layout_.lay_out();
    const auto pages = static_cast<std::int32_t>(layout_.pages());
    for (std::int32_t page = 1; page <= pages; ++page) {
        if (!on.has(page)) continue;
        if (!on.goes_on(letter, page, pages)) return false;
        // Both events come before painting, as either may change what the page shows.
        for (const band each : {band::header, band::footer}) {
            if (has_gone()) return true;
            if (!tell_page(each, {page, pages, row})) return false;
        }
        if (has_gone()) return true;
        on.paint(layout_, page);
        has_begun = true;
    }
    return true;
}

bool letter_printing::tell_page(band which, const told_page& page) {
    told_ = which;
    const bool goes_on = !tell_ || tell_(which, page);
    // Ends the time in which change_data() accepts changes.
    told_.reset();
    return goes_on;
}

std::size_t letter_printing::change_data(std::u16string_view name, std::u16string_view data) {
    if (!told_) return 0;
    // The first page may have bands of its own, so both kinds are changed. The change stays for
    // the letter's later pages.
    const std::array bands = told_ == band::header ? std::array{band::header, band::first_header}
                                                   : std::array{band::footer, band::first_footer};
    const std::size_t count = rich_text::change_data(letter_, name, data, bands);
    // Only the bands are laid out again, so the text and the number of pages already told stay the
    // same.
    for (const band each : bands) layout_.lay_out_in_its_room(each);
    return count;
}

}  // namespace rich_text

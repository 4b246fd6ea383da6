#include "printing.h"

#include "gui/dialogs.h"
#include "gui/theme/theme.h"
#include "pages.h"
#include "win/error.h"

namespace gridlet {

// When the script of `printpage` returns 1 for a page, only those before it are printed; after PrintCancel()
// none is.
std::int32_t printing::print_pages(draw::size room, const semantic_functions::next_page& next,
                                   gui::long_work& work, std::int32_t first, std::int32_t last) {
    if (is_printing_) return answer::failed;
    is_printing_ = true;
    is_cancelled_ = false;
    of_.offered().retrieve_all();
    contents& printed = of_.of();
    const row_lock lock = printed.lock_rows();
    const std::unique_ptr<printed_pages> all = pages_of(of_, room);
    if (last < first || last > all->count()) last = all->count();
    std::int32_t done = 0;
    const std::int32_t count = std::max(last - first + 1, 0);
    const auto goes_on = [&] { return !printed.has_ended() && !is_cancelled_; };
    if (printed.notify(event::printstart, {number_value(count)}) == 1) is_cancelled_ = true;
    for (std::int32_t page = first; page <= last && goes_on(); ++page) {
        if (!work.goes_on(u"Page", done + 1, count)) is_cancelled_ = true;
        if (!goes_on() || printed.notify(event::printpage, {number_value(page), number_value(1)}) == 1) break;
        const auto paint = [&](draw::painter& on) {
            const gui::theme::with_colours on_paper(&gui::theme::built_in_colours());
            all->paint(on, page);
        };
        if (goes_on() && !next(paint)) is_cancelled_ = true;
        if (!goes_on()) break;
        ++done;
    }
    is_printing_ = false;
    printed.notify(event::printend, {number_value(done)});
    return printed.has_ended() || is_cancelled_ || !done ? answer::failed : answer::done;
}

std::int32_t printing::print(const gui::printer_choice& choice, std::u16string_view title, bool has_dialog) {
    draw::print_settings settings = choice.settings;
    const auto letters = letters_of(of_);
    if (letters) letters->choose_paper(settings);
    const auto job = draw::print_job::open(title, settings);
    if (!job) return answer::failed;
    const draw::rectangle room =
        letters ? draw::rectangle::at({}, job->page_size()) : room_of(of_.of().shown_definition(), *job);
    const auto next = [&, is_first = true](const auto& paint) mutable {
        if (!std::exchange(is_first, false)) job->next_page();
        const auto inside = job->page().move_origin(room.corner());
        paint(job->page());
        return true;
    };
    gui::long_work work(has_dialog ? GetActiveWindow() : nullptr, u"Printing");
    const std::int32_t printed = print_pages(room.area(), next, work, choice.first_page, choice.last_page);
    if (printed != answer::done) {
        job->cancel();
        SetLastError(ERROR_SUCCESS);  // an earlier error is not the reason
        return printed;
    }
    return job->close() ? answer::done : answer::failed;
}

std::int32_t printing::print_on(draw::size room, const semantic_functions::next_page& next) {
    gui::long_work work(nullptr, {});
    return print_pages(room, next, work);
}

std::int32_t printing::save_pdf(std::u16string_view file, std::string* bytes) {
    gui::printer_choice choice;
    choose_paper(of_.of().shown_definition(), choice.settings);
    choice.settings.file = file;
    choice.settings.bytes = bytes;
    return print(choice, {}, !bytes);
}

std::int32_t printing::cancel() {
    if (!is_printing_) return answer::failed;
    is_cancelled_ = true;
    return answer::done;
}

}  // namespace gridlet

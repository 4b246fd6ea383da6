// On paper, and in PDF files.
#include "gridlet/view/pages.h"
#include "gui/dialogs.h"
#include "object.h"

namespace gridlet {

// Where `printpage` ends it, what has been painted is printed; `PrintCancel` prints nothing.
std::int32_t object::print_pages(draw::size room, const next_page& next, gui::long_work& work,
                                 std::int32_t first, std::int32_t last) {
    if (is_printing_) return answer::failed;
    is_printing_ = true;
    is_cancelled_ = false;
    retrieve_children();
    const row_lock lock(data_);
    pages all(*this, room);
    if (last < first || last > all.count()) last = all.count();
    std::int32_t printed = 0;
    const std::int32_t count = std::max(last - first + 1, 0);
    const auto goes_on = [&] { return !has_ended() && !is_cancelled_; };
    if (notify(event::printstart, {number_value(count)}) == 1) is_cancelled_ = true;
    for (std::int32_t page = first; page <= last && goes_on(); ++page) {
        if (!work.goes_on(u"Page", printed + 1, count)) is_cancelled_ = true;
        if (!goes_on() || notify(event::printpage, {number_value(page), number_value(1)}) == 1) break;
        draw::painter* const on = goes_on() ? next() : nullptr;
        if (!on) break;
        all.paint(*on, page);
        ++printed;
    }
    is_printing_ = false;
    notify(event::printend, {number_value(printed)});
    return has_ended() || is_cancelled_ || !printed ? answer::failed : answer::done;
}

std::int32_t object::print_job(std::u16string_view title, const gui::printer_choice& choice,
                               HWND dialog_over) {
    const auto job = draw::print_job::open(title, choice.settings);
    if (!job) return answer::failed;
    const draw::rectangle room = room_of(definition_, *job);
    std::optional<draw::painter::scope> inside;
    const auto next = [&, is_first = true]() mutable {
        inside.reset();
        if (!std::exchange(is_first, false)) job->next_page();
        inside.emplace(job->page().move_origin(room.corner()));
        return &job->page();
    };
    gui::long_work work(dialog_over, u"Printing");
    const std::int32_t printed = print_pages(room.area(), next, work, choice.first_page, choice.last_page);
    inside.reset();
    if (printed != answer::done) {
        job->cancel();
        return printed;
    }
    return job->close() ? answer::done : answer::failed;
}

std::int32_t object::print(std::optional<std::int32_t> has_dialog, std::optional<bool> asks) {
    gui::printer_choice choice;
    std::u16string title;
    choose_paper(definition_, choice.settings);
    if (!host_.choose_printer(number_, asks.value_or(false), choice, title)) return answer::failed;
    choice.settings.units = 96;
    return print_job(title, choice, has_dialog.value_or(1) ? GetActiveWindow() : nullptr);
}

// In an event of the printing.
std::int32_t object::print_cancel() {
    if (!is_printing_) return answer::failed;
    is_cancelled_ = true;
    return answer::done;
}

std::int32_t object::print_on(const draw::size& room, const next_page& next) {
    gui::long_work work(nullptr, {});
    return print_pages(room, next, work);
}

std::int32_t object::print_pdf(std::u16string_view file, std::string* bytes) {
    gui::printer_choice choice;
    choose_paper(definition_, choice.settings);
    choice.settings.file = file;
    choice.settings.bytes = bytes;
    return print_job({}, choice);
}

std::int32_t object::get_pdf(std::string& pdf) { return print_pdf({}, &pdf); }

}  // namespace gridlet

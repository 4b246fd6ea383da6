#include "draw/printqueue.h"
#include "gridlet/view/pages.h"
#include "gui/dialogs.h"
#include "object.h"

namespace gridlet {

std::int32_t object::print(std::optional<std::int32_t> has_dialog, std::optional<bool> asks) {
    if (!take_texts()) return answer::failed;
    gui::printer_choice choice;
    std::u16string title;
    choose_paper(definition_, choice.settings);
    if (!host_.choose_printer(number_, asks.value_or(false), choice, title)) return answer::failed;
    choice.settings.units = 96;
    const std::int32_t printed = printing_.print(choice, title, has_dialog.value_or(1));
    const std::u16string& printer = choice.settings.printer;
    if (printed < 0 && !has_ended() && choice.settings.file.empty() && !draw::print_queue(printer))
        edited_.tell(printer.empty() ? u"There is no printer" : u"There is no printer " + printer);
    return printed;
}

std::int32_t object::print_cancel() { return printing_.cancel(); }

std::int32_t object::print_on(const draw::size& room, const next_page& next) {
    return take_texts() ? printing_.print_on(room, next) : answer::failed;
}

std::int32_t object::get_pdf(std::string& pdf) {
    return take_texts() ? printing_.save_pdf({}, &pdf) : answer::failed;
}

}  // namespace gridlet

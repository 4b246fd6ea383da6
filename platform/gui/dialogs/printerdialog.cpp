// The dialog for a printer. The print service is asked on threads of their own, since it may take its time.
#include <algorithm>
#include <charconv>
#include <mutex>
#include <thread>

#include "draw/papers.h"
#include "gui/controls/button/button.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/edit/edit.h"
#include "gui/dialogs.h"
#include "gui/dialogs/dialog.h"
#include "gui/theme/theme.h"
#include "gui/words.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace gui {

namespace {

constexpr int most_copies = 999;

class printer_dialog final : public dialog {
  public:
    printer_dialog(HWND owner, const printer_choice& now);

    printer_choice choice;

  protected:
    void arrange(draw::size room) override;
    void told(int id, int code) override;
    void go_on(int what) override;

  private:
    enum ids : int {
        printer_list = 100,
        paper_list,
        all_pages,
        some_pages,
        first_page,
        last_page,
        copy_count,
        others
    };
    enum answers : int { printers_found, features_found };

    // What the threads bring. They may outlive the dialog.
    struct findings {
        std::mutex lock;
        std::vector<draw::printer> printers;
        std::u16string asked;  // the printer whose features are wanted
        draw::printer_features features;
    };

    HWND add_box(std::u16string_view text) {
        return add(u"button", BS_AUTOCHECKBOX | WS_TABSTOP, word(text), others);
    }
    static bool checked(HWND box) { return SendMessageW(box, BM_GETCHECK, 0, 0) != 0; }
    static void check(HWND box, bool on) { SendMessageW(box, BM_SETCHECK, on, 0); }
    static int number_in(HWND field, int otherwise, int most);
    bool writes_file() const { return chosen_in(printer_) == static_cast<int>(printers_.size()); }

    void show_printers();
    void ask_features();
    void show_features(const draw::printer_features& features);
    void take_paper();
    void accept();

    std::shared_ptr<findings> found_ = std::make_shared<findings>();
    std::vector<draw::printer> printers_;
    std::vector<draw::paper> papers_;
    HWND printer_label_, printer_, paper_label_, paper_, direction_label_, direction_, pages_label_, all_,
        some_, from_, to_label_, to_, copies_label_, copies_, collate_, sides_label_, sides_, colours_,
        accept_, cancel_;
};

printer_dialog::printer_dialog(HWND owner, const printer_choice& now)
    : dialog(owner, word(u"Print"), {430, 282}),
      choice(now),
      printer_label_(add_label(u"&Printer:")),
      printer_(add_drop_down(printer_list)),
      paper_label_(add_label(u"Pape&r:")),
      paper_(add_drop_down(paper_list)),
      direction_label_(add_label(u"Or&ientation:")),
      direction_(add_drop_down(others)),
      pages_label_(add_label(u"Pages:")),
      all_(add(u"button", BS_AUTORADIOBUTTON | WS_GROUP | WS_TABSTOP, word(u"&All Pages"), all_pages)),
      some_(add(u"button", BS_AUTORADIOBUTTON | WS_TABSTOP, word(u"Ran&ge"), some_pages)),
      from_(add_edit(first_page)),
      to_label_(add_label(word_or_nothing(u"&to"))),
      to_(add_edit(last_page)),
      copies_label_(add_label(u"Copie&s:")),
      copies_(add_edit(copy_count, WS_GROUP)),
      collate_(add_box(u"C&ollate")),
      sides_label_(add_label(u"T&wo-sided:")),
      sides_(add_drop_down(others)),
      colours_(add_box(u"&Color")),
      accept_(add_button(u"Print", IDOK, true)),
      cancel_(add_button(u"Cancel", IDCANCEL)) {
    const draw::print_settings& settings = choice.settings;
    using texts = std::vector<std::u16string>;
    fill(printer_, texts{word(u"Getting printer information…")}, 0);
    fill(direction_, texts{word(u"Portrait"), word(u"Landscape")}, settings.landscape);
    fill(sides_, texts{word(u"One Sided"), word(u"Long Edge (Standard)"), word(u"Short Edge (Flip)")},
         static_cast<std::size_t>(settings.both));
    const bool some = choice.first_page > 1 || choice.last_page > 0;
    check(some ? some_ : all_, true);
    if (some) SetWindowTextW(from_, shr::digits(choice.first_page).c_str());
    if (choice.last_page) SetWindowTextW(to_, shr::digits(choice.last_page).c_str());
    SetWindowTextW(copies_, shr::digits(settings.copies).c_str());
    check(collate_, settings.collate);
    check(colours_, settings.colours);
    EnableWindow(printer_, false);
    EnableWindow(accept_, false);
    show_features({});
    std::thread([found = found_, window = window()] {
        std::vector<draw::printer> printers = draw::find_printers();
        {
            const std::scoped_lock guard(found->lock);
            found->printers = std::move(printers);
        }
        later(window, printers_found);
    }).detach();
}

void printer_dialog::arrange(draw::size room) {
    constexpr int least_label = 84, number = 50, box = 20;
    const auto width_of = [](HWND control) {
        std::u16string text = win::text_of(control);
        std::erase(text, u'&');
        return theme::usual_font()->width(text);
    };
    int labels = least_label;
    for (const HWND each :
         {printer_label_, paper_label_, direction_label_, pages_label_, copies_label_, sides_label_})
        labels = std::max(labels, width_of(each) + gap);
    const int left = margin + labels, right = room.width - margin;
    int top = margin;
    const auto line = [&](HWND label, HWND control, int width, int height = row_height) {
        place_line(label, labels, control, {margin, top, left + width, top + height});
    };
    const auto next = [&] { top += row_height + gap; };
    line(printer_label_, printer_, right - left, list_height);
    next();
    line(paper_label_, paper_, right - left, list_height);
    next();
    line(direction_label_, direction_, 140, list_height);
    place(colours_, {left + 160, top, right, top + row_height});
    next();
    const int all = std::max(50, width_of(all_) + box), to = win::text_of(to_label_).empty() ? 0 : 18;
    line(pages_label_, all_, all);
    int x = left + all + 10;
    for (const auto& [control, width] : {std::pair{some_, std::max(56, width_of(some_) + box)},
                                         {from_, number},
                                         {to_label_, to},
                                         {to_, number}}) {
        const int down = control == to_label_ ? 5 : 0;
        place(control, {x, top + down, x + width, top + row_height});
        if (width) x += width + gap;
    }
    next();
    line(copies_label_, copies_, number);
    place(collate_, {left + 60, top, right, top + row_height});
    next();
    line(sides_label_, sides_, 200, list_height);
    place_buttons({cancel_, accept_});
}

void printer_dialog::show_printers() {
    {
        const std::scoped_lock guard(found_->lock);
        printers_ = found_->printers;
    }
    std::vector<std::u16string> texts;
    std::size_t chosen = printers_.size();
    for (std::size_t at = 0; at < printers_.size(); ++at) {
        const draw::printer& each = printers_[at];
        texts.push_back(each.description.empty() ? each.name : each.description);
        if (choice.settings.printer.empty() ? each.usual : each.name == choice.settings.printer) chosen = at;
    }
    texts.push_back(word(u"Print to File"));
    if (chosen == printers_.size() && choice.settings.file.empty()) chosen = 0;
    fill(printer_, texts, chosen);
    EnableWindow(printer_, true);
    EnableWindow(accept_, true);
    if (!GetFocus()) SetFocus(printer_);
    ask_features();
}

void printer_dialog::ask_features() {
    SetWindowTextW(accept_, word(writes_file() ? u"Save" : u"Print").c_str());
    if (writes_file()) return show_features({.colours = true});
    const std::u16string name = printers_[static_cast<std::size_t>(chosen_in(printer_))].name;
    {
        const std::scoped_lock guard(found_->lock);
        found_->asked = name;
    }
    std::thread([found = found_, window = window(), name] {
        draw::printer_features features = draw::features_of(name);
        {
            const std::scoped_lock guard(found->lock);
            if (found->asked != name) return;
            found->features = std::move(features);
        }
        later(window, features_found);
    }).detach();
}

void printer_dialog::show_features(const draw::printer_features& features) {
    // PDF files have no papers of their own, and some printers don't tell theirs. Then the wanted
    // one is offered, too.
    papers_ = features.papers.empty() ? draw::usual_papers() : features.papers;
    const std::string& wanted = choice.settings.paper;
    if (features.papers.empty() && !wanted.empty() &&
        !std::ranges::count(papers_, wanted, &draw::paper::name))
        papers_.push_back({.name = wanted, .text = win::from_utf8(wanted)});
    std::vector<std::u16string> texts{word(u"Printer Default")};
    std::size_t chosen = 0;
    for (std::size_t at = 0; at < papers_.size(); ++at) {
        texts.push_back(papers_[at].text);
        if (papers_[at].name == wanted) chosen = at + 1;
    }
    fill(paper_, texts, chosen);
    EnableWindow(sides_, features.both_sides);
    EnableWindow(colours_, features.colours);
}

void printer_dialog::take_paper() {
    const int paper = chosen_in(paper_);
    choice.settings.paper = paper > 0 ? papers_[static_cast<std::size_t>(paper - 1)].name : std::string();
}

void printer_dialog::go_on(int what) {
    if (what == printers_found) return show_printers();
    draw::printer_features features;
    {
        const std::scoped_lock guard(found_->lock);
        features = found_->features;
    }
    if (!writes_file()) show_features(features);
}

int printer_dialog::number_in(HWND field, int otherwise, int most) {
    const std::string text = win::to_utf8(win::text_of(field));
    int number = 0;
    const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), number);
    return failure == std::errc() && number > 0 ? std::min(number, most) : otherwise;
}

void printer_dialog::accept() {
    draw::print_settings& settings = choice.settings;
    settings.file.clear();
    if (writes_file()) {
        const auto file = choose_files(window(), {.what = file_question::kind::save,
                                                  .title = word(u"Print to File"),
                                                  .extension = u"pdf",
                                                  .filters = {{word(u"PDF"), {u"*.pdf"}}}});
        if (!file || !IsWindow(window())) return;
        settings.file = file->front();
    } else {
        settings.printer = printers_[static_cast<std::size_t>(chosen_in(printer_))].name;
    }
    take_paper();
    settings.landscape = chosen_in(direction_) == 1;
    settings.copies = number_in(copies_, 1, most_copies);
    settings.collate = checked(collate_);
    settings.colours = checked(colours_);
    settings.both = static_cast<draw::print_sides>(chosen_in(sides_));
    const bool some = checked(some_);
    choice.first_page = some ? number_in(from_, 1, INT32_MAX) : 1;
    choice.last_page = some ? number_in(to_, 0, INT32_MAX) : 0;
    end(IDOK);
}

void printer_dialog::told(int id, int code) {
    switch (id) {
        case IDOK: return code ? void() : accept();
        case printer_list: return code == CBN_SELCHANGE ? ask_features() : void();
        case paper_list: return code == CBN_SELCHANGE ? take_paper() : void();
        case first_page:
        case last_page:
            if (code != EN_CHANGE) return;
            check(all_, false);
            check(some_, true);
            return;
        default: return dialog::told(id, code);
    }
}

}  // namespace

std::optional<printer_choice> choose_printer(HWND owner, const printer_choice& now) {
    if (!has_screen()) return std::nullopt;
    printer_dialog it(owner, now);
    if (it.run() != IDOK) return std::nullopt;
    return it.choice;
}

}  // namespace gui

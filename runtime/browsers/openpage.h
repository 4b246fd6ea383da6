// The web page behind an object of the class `webbrowser`, from `create` on, with or without a window.
//
// What the engine tells comes by a message to a window of the page's own, on the session's thread. A script
// may destroy the object in any event: whoever calls one holds the page, and asks `has_ended` afterwards.
#pragma once

#include <array>
#include <deque>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "browsers/engine.h"
#include "gui/dialogs.h"
#include "objmgr/objects.h"
#include "win/window.h"

namespace browsers {

// What shows the page and its popups.
class page_view {
  public:
    virtual void take(const browser::event&) = 0;

  protected:
    ~page_view() = default;
};

class open_page : public std::enable_shared_from_this<open_page> {
  public:
    // Null without an engine.
    static std::shared_ptr<open_page> open(COB_THIS* session, OB_OBJECT* object);
    ~open_page();
    open_page(const open_page&) = delete;
    open_page& operator=(const open_page&) = delete;

    // Nothing is told any more, and the page closes.
    void end();
    bool has_ended() const { return !object_; }

    browser::page& page() { return *page_; }
    void take(const gui::input&);  // what people do with the page
    void take_settings();
    // The address of the object's field, once.
    void load_first();
    void show_in(page_view* view) { view_ = view; }
    // Messages go on meanwhile, for half a minute at most.
    browser::answer wait_for(int question);
    // Asks the user for the printer.
    browser::outcome print();
    browser::outcome save_pdf(std::u16string_view path, gui::printer_choice choice = {});

  private:
    open_page(COB_THIS* session, OB_OBJECT* object) : session_(session), object_(object) {}

    static LRESULT take_message(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
    // On the paper of the job.
    browser::answer make_pdf(const gui::printer_choice& choice, const draw::print_job& job);
    void take_events();
    void tell(const browser::event&);
    void print_for_page();
    browser::outcome choose_and_print();
    // True when a script has run and answered 0.
    template <class... Values>
    bool fire(std::uint16_t slot, const Values&... values) {
        std::array<value_record, sizeof...(values)> arguments{argument(values)...};
        return run_script(slot, arguments);
    }
    bool run_script(std::uint16_t slot, std::span<value_record> arguments);
    value_record argument(bool is_true) const;
    value_record argument(int number) const;
    value_record argument(std::int64_t number) const;
    value_record argument(const std::u16string& text) const;

    COB_THIS* session_;
    OB_OBJECT* object_;
    HWND messages_ = nullptr;
    std::unique_ptr<browser::page> page_;
    page_view* view_ = nullptr;
    std::deque<browser::event> events_;  // that scripts have not heard of yet
    bool has_message_ = false;           // for these
    std::vector<browser::answer> answers_;
    std::u16string title_;
    bool has_loaded_first_ = false;
    bool prints_ = false, refuses_to_print_ = false;  // the latter for the page alone
};

// The page of an object; null when it has none.
std::shared_ptr<open_page> page_of(COB_THIS* session, OB_OBJECT* object);
// The window class of the control.
void register_view();
// Before the window around the control gets a key. True for one that waits until the page has left it.
bool offer_key(HWND control, std::uint32_t message, WPARAM first, LPARAM second);
// The control shows the page of its object. Null: none.
void show_page(HWND control, std::shared_ptr<open_page> page);

}  // namespace browsers

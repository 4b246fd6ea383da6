// The web page of an object of the class `webbrowser`, from "create" on, with or without a window.
//
// Events of the engine arrive on the session's thread, by a hidden window of the page. A script may destroy
// the object in any event: code that fires one holds the page, and checks has_ended() afterwards.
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

// The control that shows the page and its popups.
class page_view {
  public:
    virtual void take(const browser::event&) = 0;

  protected:
    ~page_view() = default;
};

class open_page : public std::enable_shared_from_this<open_page> {
  public:
    // Returns null when there is no engine, or it can't open a page.
    static std::shared_ptr<open_page> open(COB_THIS* session, OB_OBJECT* object);
    ~open_page();
    open_page(const open_page&) = delete;
    open_page& operator=(const open_page&) = delete;

    // No more events fire, and the page closes with its last holder.
    void end();
    bool has_ended() const { return !object_; }

    browser::page& page() { return *page_; }
    void take(const gui::input&);  // passes the user's input on to the page
    void take_settings();
    // Loads the address in the object's field, but only once.
    void load_first();
    void show_in(page_view* view) { view_ = view; }
    // Waits for an answer of the engine, for half a minute at most. Messages are handled meanwhile.
    browser::answer wait_for(int question);
    // Asks the user for the printer.
    browser::outcome print();
    browser::outcome save_pdf(std::u16string_view path, gui::printer_choice choice = {});

  private:
    open_page(COB_THIS* session, OB_OBJECT* object) : session_(session), object_(object) {}

    static LRESULT take_message(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
    // Uses the paper size of the job.
    browser::answer make_pdf(const gui::printer_choice& choice, const draw::print_job& job);
    void take_events();
    void tell(const browser::event&);
    void print_for_page();
    browser::outcome choose_and_print();
    // Fires an event. Returns true when a script has run and returned 0.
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
    std::deque<browser::event> events_;  // not fired yet
    bool has_message_ = false;           // a message to fire events_ is posted
    std::vector<browser::answer> answers_;
    std::u16string title_;
    bool has_loaded_first_ = false;
    // refuses_to_print_: the user has refused what the page wanted to print, and has not used the page since.
    bool prints_ = false, refuses_to_print_ = false;
};

// Returns the page of an object; null when it has none.
std::shared_ptr<open_page> page_of(COB_THIS* session, OB_OBJECT* object);
void register_view();
// Called before the control's window handles a key. Returns true when that must wait for the page.
bool offer_key(HWND control, std::uint32_t message, WPARAM first, LPARAM second);
// Makes the control show a page, or none when `page` is null.
void show_page(HWND control, std::shared_ptr<open_page> page);

}  // namespace browsers

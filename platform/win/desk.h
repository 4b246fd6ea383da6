// The table of all windows, with a record for each.
//
// The layer that shows windows uses it, too. One lock guards the records, the classes and the links between
// windows; it is held for a few instructions and never while a window procedure runs. A window's number,
// thread and procedure also stand in its slot of the table, where they are read without the lock. A window's
// number is made of the slot's index and how often the slot was used.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "win/layer.h"
#include "win/window.h"

namespace win {

struct window_class {
    ATOM atom;
    std::u16string name, menu_name;
    WNDCLASSEXW info;
    std::uint32_t windows;  // how many windows have this class
};

struct window {
    HWND handle = nullptr;
    std::uint32_t thread_id = 0;
    window_class* its_class = nullptr;
    HINSTANCE instance = nullptr;
    std::uint32_t style = 0, extended_style = 0;
    std::intptr_t id = 0;  // of a child window; for other windows the menu
    std::intptr_t user_data = 0;
    RECT rect{};
    std::u16string text;
    std::vector<std::byte> extra;
    std::vector<std::pair<ATOM, HANDLE>> properties;
    HWND owner = nullptr;
    window* parent = nullptr;  // `desktop` or `message_only` below for a window that is not a child
    window* first_child = nullptr;
    window* last_child = nullptr;
    window* next = nullptr;
    window* previous = nullptr;
    bool ending = false;
    // What the layer that shows windows keeps (layer.h); null for a window that only gets messages.
    std::unique_ptr<window_part> part;
};

struct desk {
    std::mutex lock;
    std::vector<std::unique_ptr<window_class>> classes;
    window desktop, message_only;  // the roots of the windows that are not children

    // Call these with the lock held. find returns null and sets the last error when there is no such window.
    window* find(HWND handle);
    window_class* find_class(const char16_t* name, HINSTANCE instance);
    bool add(std::unique_ptr<window>& record);  // false when the table is full
    // Removes a window with all windows inside it. Declare `removed` before taking the lock, so that the
    // records are deleted after its release.
    void remove(window* record, std::vector<std::unique_ptr<window>>& removed);
    // Returns null when there is such a class already.
    window_class* add_class(const WNDCLASSEXW& info, ATOM atom);
    static void link(window* child, window* parent, bool last);
    static void unlink(window* child);
    // Puts a window behind `other`, another child of its parent, or in front of all when `other` is null.
    static void link_behind(window* child, window* parent, window* other);
    // Returns the outermost window around this one.
    const window* outermost(const window* record) const {
        while (record->parent != &desktop && record->parent != &message_only) record = record->parent;
        return record;
    }
};
desk& the_desk();

// These take no lock. They return 0 or null when there is no such window.
std::uint32_t thread_of(HWND handle);
WNDPROC procedure_of(HWND handle);
void set_procedure(HWND handle, WNDPROC procedure);

// Runs the procedure of one of the calling thread's windows.
LRESULT call_window(HWND handle, std::uint32_t message, WPARAM wparam, LPARAM lparam);

// Copies text with a closing 0, cut at the capacity; returns its length.
int copy_text(std::u16string_view text, char16_t* buffer, int capacity);

// Names get numbers from 0xC000 upwards, without regard to case, for the life of the process. A number may
// also be passed in place of a name. 0 means that no number is left, or that find_atom doesn't know the name.
ATOM add_atom(const char16_t* name);
ATOM find_atom(const char16_t* name);

}  // namespace win

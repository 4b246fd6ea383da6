// What a session keeps for its windows. Made by FN_Init, freed by FN_Uninit; the session's thread alone uses
// it. What belongs to one subsystem is attached, not added here.
#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "objmgr/attachments.h"
#include "objmgr/rtdata.h"

struct FN_CTLDATA;
class kept_control;

// All records of what a session shows, in the order in which they were opened; controldata.h.
struct control_list {
    void add(FN_CTLDATA* record);
    // Takes it from the list and from its holder, lets its object go, and frees it once it isn't kept any
    // more. Its parts must have ended.
    void end(FN_CTLDATA* record);

    // Calls may open and end any of them: those that are there now are visited, if they still are then.
    template <typename Call>
    void for_each(Call&& call) const;
    template <typename Test>
    FN_CTLDATA* find(Test&& test) const;
    std::vector<kept_control> all() const;
    std::size_t size() const { return size_; }
    std::size_t seen() const { return seen_; }  // without data stores

  private:
    FN_CTLDATA* first_ = nullptr;
    FN_CTLDATA* last_ = nullptr;
    std::size_t size_ = 0, seen_ = 0;
};

struct session_windows {
    control_list controls;

    HWND active = nullptr;   // the window that was activated last
    HWND current = nullptr;  // the window in whose event, or in that of whose control, a script runs
    HWND helper = nullptr;   // of a host; windows without another opener belong to it
    std::u16string icon;     // of windows that name none; empty for the usual

    std::uint32_t response_windows = 0;     // that are open or being opened
    std::uint32_t suspended = 0;            // messages fire no event
    bool application_is_active = false;     // its object is there; else assignments change objects alone
    bool had_windows = false;               // a program that has shown one ends with the last
    std::atomic<bool> was_seen{false};      // from the first window on, messages are dialogs
    bool all_close = false;                 // they have been told to, by a halt or an error
    bool was_in_front = false;              // the first window comes to the foreground, others don't
    bool asks = false;                      // a message box of a script is open
    POINT last_move{INT32_MIN, INT32_MIN};  // of the pointer, on the screen

    attachments attached;
};

// Null for sessions without a window system, such as those of tools.
inline session_windows* windows_of(const COB_THIS* session) {
    return session->rtdata ? session->rtdata->windows : nullptr;
}

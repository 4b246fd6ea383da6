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

// The records of all controls and windows of a session (controldata.h), in the order of their opening.
struct control_list {
    void add(FN_CTLDATA* record);
    // Takes a record out of the list and its holder, releases its object, and frees it when no kept_control
    // refers to it any more. Its parts must have ended.
    void end(FN_CTLDATA* record);

    // `call` may open and end records: those that are there now are visited, except any that end before.
    template <typename Call>
    void for_each(Call&& call) const;
    template <typename Test>
    FN_CTLDATA* find(Test&& test) const;
    std::vector<kept_control> all() const;
    std::size_t size() const { return size_; }
    std::size_t seen() const { return seen_; }  // number of records without data stores

  private:
    FN_CTLDATA* first_ = nullptr;
    FN_CTLDATA* last_ = nullptr;
    std::size_t size_ = 0, seen_ = 0;
};

struct session_windows {
    control_list controls;

    HWND active = nullptr;   // the window that was activated last
    HWND current = nullptr;  // a script of this window or one of its controls runs
    HWND helper = nullptr;   // a window of the host; windows without another opener belong to it
    std::u16string icon;     // for windows that name none; empty for the usual icon

    std::uint32_t response_windows = 0;  // how many are open or being opened
    std::uint32_t suspended = 0;         // not 0: messages fire no event
    // Set while the application object exists. Otherwise, assignments change objects but no windows.
    bool application_is_active = false;
    bool had_windows = false;               // once there was a window, the program ends with its last one
    std::atomic<bool> was_seen{false};      // a window was shown: from then on messages are dialogs
    bool all_close = false;                 // all windows were told to close, by a halt or an error
    bool was_in_front = false;              // the first window has come to the foreground; others don't
    bool asks = false;                      // a message box of a script is open
    POINT last_move{INT32_MIN, INT32_MIN};  // the pointer's last place on the screen

    attachments attached;
};

// Null for sessions without a window system, such as those of tools.
inline session_windows* windows_of(const COB_THIS* session) {
    return session->rtdata ? session->rtdata->windows : nullptr;
}

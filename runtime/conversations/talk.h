// The conversations of a session and its windows.
//
// A script that asks a partner waits for the answer. Meanwhile the session handles other messages, so scripts
// of events may ask and be asked, too. The data of a conversation's event belongs to that event alone.
#pragma once

#include <optional>

#include "objmgr/sessionwindows.h"
#include "partners.h"

namespace conversations {

// The conversation of a window with one partner.
struct conversation {
    HWND partner;
    bool serves;  // whether this window is the server
    std::u16string application, topic;
    std::vector<std::u16string> items;  // those that the client has links to
    std::uint32_t channels = 0;         // opened by the client

    bool is_needed() const { return channels || !items.empty(); }
};

struct served_topic {
    std::u16string application, topic;
    std::vector<std::u16string> items;  // when empty, all items are served
};

struct window_talk {
    std::optional<served_topic> served;
    std::vector<conversation> all;

    conversation* find(HWND partner, bool serves);
    conversation* find(const std::u16string& application, const std::u16string& topic, bool serves);
};

bool same(const std::u16string& one, const std::u16string& other);  // names, without regard to case
bool holds(const std::vector<std::u16string>& items, const std::u16string& item);

enum class reply { none, refused, agreed, data, ended };

struct answer {
    reply kind = reply::none;
    HWND partner = nullptr;
    saying said;

    bool is_agreed() const { return kind == reply::agreed; }
};

// A question whose answer a script awaits, and the question around it.
struct open_question {
    std::uint32_t number;
    HWND asker, partner;
    bool is_search;  // for a partner, which the answer names
    answer got;
    open_question* around;
};

// A message whose event is running, and the one around it.
struct told_saying {
    std::uint32_t message;
    HWND window, partner;
    const saying* said;
    bool agrees = true;  // what the script answers
    bool is_answered = false;
    told_saying* around = nullptr;
};

struct session_talk {
    open_question* questions = nullptr;
    told_saying* told = nullptr;

    static session_talk& of(COB_THIS* session) { return windows_of(session)->attached.get<session_talk>(); }
};

// Posts the message and waits. Returns reply::none when the partner has gone or the time is over.
answer ask(COB_THIS* session, HWND asker, HWND partner, std::uint32_t message, saying said);
// Finds a window that serves the topic, in this process or another program, and begins a conversation.
answer seek(COB_THIS* session, HWND asker, const std::u16string& application, const std::u16string& topic);

}  // namespace conversations

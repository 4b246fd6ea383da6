// What a session and its windows know of their conversations.
//
// A script that asks a partner waits for the answer to its own question. The session's other messages are
// handled meanwhile, so events may ask and be asked, too. The data that an event of a conversation gets
// belongs to that event alone.
#pragma once

#include <optional>

#include "objmgr/sessionwindows.h"
#include "partners.h"

namespace conversations {

// What a window has with one partner.
struct conversation {
    HWND partner;
    bool serves;  // this window does
    std::u16string application, topic;
    std::vector<std::u16string> items;  // that the one who asks wants to be told of
    std::uint32_t channels = 0;         // that the one who asks has opened

    bool is_needed() const { return channels || !items.empty(); }
};

struct served_topic {
    std::u16string application, topic;
    std::vector<std::u16string> items;  // none: every item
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

// A question of a script that is open, and those around it.
struct open_question {
    std::uint32_t number;
    HWND asker, partner;
    bool is_search;  // for a partner, who is known with the answer
    answer got;
    open_question* around;
};

// A message whose event runs, and those around it.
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

// Posts the message and waits. No answer when the partner has gone or the time is over.
answer ask(COB_THIS* session, HWND asker, HWND partner, std::uint32_t message, saying said);
// Whoever serves the topic: in this session, in this process, in another program. It has agreed then.
answer seek(COB_THIS* session, HWND asker, const std::u16string& application, const std::u16string& topic);

}  // namespace conversations

// Messages from partners, and the events that tell scripts of them.
#include <algorithm>

#include "app/records/events.h"
#include "conversations/conversations.h"
#include "engine/pendingexception.h"
#include "shr/text.h"
#include "talk.h"

namespace conversations {

bool same(const std::u16string& one, const std::u16string& other) {
    return shr_text_same_name(one.c_str(), other.c_str());
}

bool holds(const std::vector<std::u16string>& items, const std::u16string& item) {
    return std::ranges::any_of(items, [&](const std::u16string& each) { return same(each, item); });
}

conversation* window_talk::find(HWND partner, bool serves) {
    const auto found = std::ranges::find_if(
        all, [=](const conversation& each) { return each.partner == partner && each.serves == serves; });
    return found == all.end() ? nullptr : &*found;
}

conversation* window_talk::find(const std::u16string& application, const std::u16string& topic, bool serves) {
    const auto found = std::ranges::find_if(all, [&](const conversation& each) {
        return each.serves == serves && same(each.application, application) && same(each.topic, topic);
    });
    return found == all.end() ? nullptr : &*found;
}

namespace {

void answer_with(HWND partner, HWND from, std::uint32_t message, const saying& asked, bool agrees) {
    post(partner, from, message, {.answers = asked.question, .agrees = agrees});
}

// Gives the script of an event access to the message, and lets it decide on the answer.
class told_event {
  public:
    told_event(FN_CTLDATA& window, HWND partner, std::uint32_t message, const saying& said)
        : talk_(session_talk::of(window.session)), told_{message, window.window, partner,   &said,
                                                         true,    false,         talk_.told} {
        talk_.told = &told_;
    }
    ~told_event() { talk_.told = told_.around; }
    told_event(const told_event&) = delete;
    told_event& operator=(const told_event&) = delete;

    const told_saying& run(std::uint16_t event) const {
        app::fire(told_.window, reinterpret_cast<WPARAM>(told_.partner), 0, event);
        return told_;
    }

  private:
    session_talk& talk_;
    told_saying told_;
};

open_question* find_question(COB_THIS* session, HWND asker, std::uint32_t number) {
    open_question* each = session_talk::of(session).questions;
    while (each && !(each->number == number && each->asker == asker)) each = each->around;
    return each;
}

// Returns the question that the message answers; null, and drops the message, when no script waits for it.
const open_question* take_answer(FN_CTLDATA& window, HWND partner, reply kind, saying& said) {
    open_question* const asked = find_question(window.session, window.window, said.answers);
    if (asked && asked->got.kind == reply::none) asked->got = {kind, partner, std::move(said)};
    return asked;
}

// Whether the asking script has given up. It would not know of a conversation or link that began now.
bool comes_too_late(const saying& said) {
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::floor<std::chrono::milliseconds>(now) > said.until;
}

// Answers a client that looks for a topic. Within a session all windows are asked: the one that serves the
// topic agrees, or the window that contains it. Other clients ask only the serving window.
void begin(FN_CTLDATA& window, HWND client, const saying& wanted) {
    const open_question* const asked = find_question(window.session, client, wanted.question);
    if ((asked && asked->got.kind != reply::none) || comes_too_late(wanted)) return;
    FN_CTLDATA* const server = app::record_of(find_offer(wanted.item, wanted.text));
    if (!server || GetAncestor(server->window, GA_ROOT) != GetAncestor(window.window, GA_ROOT)) {
        if (!asked) answer_with(client, window.window, WM_DDE_ACK, wanted, false);
        return;
    }
    window_talk& talk = server->attached.get<window_talk>();
    saying said{.answers = wanted.question, .agrees = true, .is_known = talk.find(client, true) != nullptr};
    if (!said.is_known) talk.all.push_back({client, true, wanted.item, wanted.text, {}});
    if (asked)
        SendMessageW(client, WM_DDE_ACK, reinterpret_cast<WPARAM>(server->window),
                     reinterpret_cast<LPARAM>(&said));
    else
        post(client, server->window, WM_DDE_ACK, std::move(said));
}

// Ends conversations with a partner. Returns false when the message only answers this window's own farewell.
bool end(FN_CTLDATA& window, HWND partner, saying& said) {
    if (said.answers) {
        take_answer(window, partner, reply::ended, said);
        return false;
    }
    for (open_question* each = session_talk::of(window.session).questions; each; each = each->around)
        if (said.as_server && each->asker == window.window && each->partner == partner &&
            each->got.kind == reply::none)
            each->got = {reply::ended, partner, {.agrees = true}};
    const auto ended = std::erase_if(window.attached.get<window_talk>().all, [&](const conversation& each) {
        return each.partner == partner && (each.serves ? said.as_client : said.as_server);
    });
    if (said.question) answer_with(partner, window.window, WM_DDE_TERMINATE, said, ended != 0);
    return true;
}

bool accepts(const FN_CTLDATA& window, HWND client, const std::u16string& item) {
    window_talk* const talk = window.attached.find<window_talk>();
    const conversation* const with_client = talk ? talk->find(client, true) : nullptr;
    return with_client && talk->served && same(talk->served->application, with_client->application) &&
           same(talk->served->topic, with_client->topic) &&
           (talk->served->items.empty() || holds(talk->served->items, item));
}

void note_link(const FN_CTLDATA& window, HWND client, const std::u16string& item, bool begins) {
    window_talk* const talk = window.attached.find<window_talk>();
    conversation* const with_client = talk ? talk->find(client, true) : nullptr;
    if (!with_client) return;
    std::erase_if(with_client->items, [&](const std::u16string& each) { return same(each, item); });
    if (begins) with_client->items.push_back(item);
}

constexpr std::uint16_t event_of(std::uint32_t message) {
    switch (message) {
        case WM_DDE_ADVISE: return ovm_ddeadvise;
        case WM_DDE_UNADVISE: return ovm_ddeunadvise;
        case WM_DDE_REQUEST: return ovm_dderequest;
        case WM_DDE_POKE: return ovm_ddepoke;
        case WM_DDE_DATA: return ovm_ddedata;
        default: return ovm_ddeexecute;
    }
}

void serve(const kept_control& window, std::uint32_t message, HWND client, const saying& said) {
    const HWND server = window->window;
    if (message == WM_DDE_ADVISE && comes_too_late(said)) return;
    if (message != WM_DDE_EXECUTE && !accepts(*window, client, said.item))
        return answer_with(client, server, WM_DDE_ACK, said, false);
    COB_THIS* const session = window->session;
    const objmgr::nesting_scope nesting(session);  // an error is reported after the answer
    const std::uint32_t errors_before = engine::errors_on_their_way(session);
    const told_event event(*window, client, message, said);
    const told_saying& told = event.run(event_of(message));
    if (message == WM_DDE_REQUEST) {
        if (!told.is_answered) answer_with(client, server, WM_DDE_ACK, said, false);
        return;
    }
    const bool agrees = told.agrees && engine::errors_on_their_way(session) == errors_before;
    if (window && agrees && (message == WM_DDE_ADVISE || message == WM_DDE_UNADVISE))
        note_link(*window, client, said.item, message == WM_DDE_ADVISE);
    answer_with(client, server, WM_DDE_ACK, said, agrees);
}

}  // namespace

}  // namespace conversations

bool conversations::take_message(const kept_control& window, std::uint32_t message, WPARAM from,
                                 LPARAM parameter) {
    using namespace conversations;
    const auto partner = reinterpret_cast<HWND>(from);
    saying& said = *reinterpret_cast<saying*>(parameter);
    switch (message) {
        case WM_DDE_INITIATE: begin(*window, partner, said); return false;
        case WM_DDE_TERMINATE: return !end(*window, partner, said);
        case WM_DDE_ACK: {
            const bool agrees = said.agrees;
            const open_question* const asked =
                take_answer(*window, partner, agrees ? reply::agreed : reply::refused, said);
            return !(asked && asked->is_search && agrees);
        }
        case WM_DDE_DATA:
            if (!said.answers)
                told_event(*window, partner, message, said).run(event_of(message));
            else
                take_answer(*window, partner, reply::data, said);
            return true;
        default: serve(window, message, partner, said); return true;
    }
}

void conversations::end_those_of(FN_CTLDATA& window) {
    using namespace conversations;
    window_talk* const talk = window.attached.find<window_talk>();
    if (!talk) return;
    if (std::exchange(talk->served, std::nullopt)) withdraw(window.window);
    for (const conversation& each : std::exchange(talk->all, {}))
        post(each.partner, window.window, WM_DDE_TERMINATE,
             {.as_client = !each.serves, .as_server = each.serves});
}

// Script functions for the client of a conversation. They use an open channel, or begin a conversation for
// one call, by the names of application and topic.
#include "functions.h"

using namespace sysfunc;

namespace conversations {

static window_talk* talk_of(HWND asker) {
    FN_CTLDATA* const window = app::record_of(asker);
    return window ? &window->attached.get<window_talk>() : nullptr;
}

bool leave(COB_THIS* session, HWND asker, HWND server) {
    if (window_talk* const talk = talk_of(asker))
        std::erase_if(talk->all,
                      [server](const conversation& each) { return each.partner == server && !each.serves; });
    const answer got = ask(session, asker, server, WM_DDE_TERMINATE, {.as_client = true});
    return got.kind == reply::ended && got.said.agrees;
}

namespace {

constexpr std::int16_t done = 1, not_there = -1, refused = -2, not_closed = -3;

class counterpart {
  public:
    counterpart(COB_THIS* session, arguments& given) : session_(session), asker_(talking_window(session)) {
        const value_record* const first = given.value();
        if (first && first->type == type_string) {
            application_ = text_of(session, first);
            topic_ = given.text();
        } else if (first) {
            server_ = window_of(first);
        }
        has_null_ = given.has_null();
        const value_record* const next = server_ && given.has_more() ? given.value() : nullptr;
        if (!next || next->type == type_boolean) return;  // a boolean has no effect
        asker_ = window_of(next);
        has_null_ |= next->is_null();
    }

    bool has_null() const { return has_null_; }

    // Sends a message and waits for the answer, which `got` receives. Returns the result for the script.
    std::int16_t ask(std::uint32_t message, saying said, answer& got) {
        if (!IsWindow(asker_)) return not_there;
        bool ends = false;
        if (!server_) {
            const answer found = seek(session_, asker_, application_, topic_);
            if (!found.is_agreed()) return not_there;
            server_ = found.partner;
            ends = !found.said.is_known;
        }
        if (!is_there(server_)) return not_there;
        got = conversations::ask(session_, asker_, server_, message, std::move(said));
        const bool is_closed = !ends || got.kind == reply::ended || leave(session_, asker_, server_);
        if (got.kind == reply::none || got.kind == reply::refused) return refused;
        return is_closed ? done : not_closed;
    }

  private:
    HWND window_of(const value_record* value) const {
        return reinterpret_cast<HWND>(static_cast<std::uintptr_t>(
            value->is_null() ? 0 : static_cast<std::uint32_t>(ot_get_long_value(session_, value))));
    }

    COB_THIS* session_;
    HWND asker_, server_ = nullptr;
    std::u16string application_, topic_;
    bool has_null_ = false;
};

HWND read_window(arguments& given) { return reinterpret_cast<HWND>(std::uintptr_t{given.ulong_number()}); }
HWND read_asker(COB_THIS* session, arguments& given) {
    return given.has_more() ? read_window(given) : talking_window(session);
}

// Two windows have one conversation for all channels and links between them.
void note_channel(HWND asker, HWND server, const std::u16string& application, const std::u16string& topic) {
    window_talk* const talk = talk_of(asker);
    if (!talk) return;
    conversation* known = talk->find(server, false);
    if (!known) known = &talk->all.emplace_back(conversation{server, false, application, topic, {}});
    ++known->channels;
}

bool end_channel(COB_THIS* session, HWND asker, HWND server) {
    window_talk* const talk = talk_of(asker);
    if (conversation* const known = talk ? talk->find(server, false) : nullptr) {
        if (!known->channels) return false;
        --known->channels;
        if (known->is_needed()) return true;
    }
    return leave(session, asker, server);
}

std::uint32_t open_channel(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string application(given.text()), topic(given.text());
    const HWND asker = read_asker(session, given);
    if (given.has_null()) return give_null(session, type_long);
    const answer found = IsWindow(asker) ? seek(session, asker, application, topic) : answer();
    if (!found.is_agreed()) return give_long(session, not_there);
    note_channel(asker, found.partner, application, topic);
    return give_long(session, static_cast<std::int32_t>(reinterpret_cast<std::uintptr_t>(found.partner)));
}

std::uint32_t close_channel(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"CloseChannel")) return 0;
    arguments given(session, count);
    const HWND server = read_window(given), asker = read_asker(session, given);
    if (given.has_null()) return give_null(session, type_int);
    return give_int(session, IsWindow(asker) && end_channel(session, asker, server) ? done : not_closed);
}

std::uint32_t exec_remote(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"ExecRemote")) return 0;
    arguments given(session, count);
    saying command{.text = std::u16string(given.text())};
    counterpart server(session, given);
    if (server.has_null()) return give_null(session, type_int);
    answer got;
    return give_int(session, server.ask(WM_DDE_EXECUTE, std::move(command), got));
}

std::uint32_t get_remote(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"GetRemote")) return 0;
    arguments given(session, count);
    saying wanted{std::u16string(given.text())};
    const variable target = given.reference();
    counterpart server(session, given);
    if (server.has_null()) return give_null(session, type_int);
    answer got;
    const std::int16_t result = server.ask(WM_DDE_REQUEST, std::move(wanted), got);
    if (got.kind != reply::data) return give_int(session, result == not_there ? not_there : refused);
    target.set_text(got.said.text);
    return give_int(session, result);
}

std::uint32_t set_remote(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"SetRemote")) return 0;
    arguments given(session, count);
    saying data{std::u16string(given.text()), std::u16string(given.text())};
    counterpart server(session, given);
    if (server.has_null()) return give_null(session, type_int);
    answer got;
    const std::int16_t result = server.ask(WM_DDE_POKE, std::move(data), got);
    return give_int(session, got.kind == reply::ended ? refused : result);
}

// The first arguments of both functions for links.
struct link_names {
    explicit link_names(arguments& given)
        : item(given.text()), application(given.text()), topic(given.text()), has_null(given.has_null()) {}
    const std::u16string item, application, topic;
    const bool has_null;
};

std::int16_t start_link(COB_THIS* session, const kept_control& window, const link_names& names) {
    const HWND asker = window->window;
    conversation* known = window->attached.get<window_talk>().find(names.application, names.topic, false);
    if (known && holds(known->items, names.item)) return not_there;
    HWND server = known ? known->partner : nullptr;
    bool begins = false;
    if (!server) {
        const answer found = seek(session, asker, names.application, names.topic);
        if (!found.is_agreed()) return not_there;
        server = found.partner;
        begins = !found.said.is_known;
    }
    const bool agreed = ask(session, asker, server, WM_DDE_ADVISE, {names.item}).is_agreed();
    if (agreed && window) {
        window_talk& talk = window->attached.get<window_talk>();
        known = talk.find(names.application, names.topic, false);
        if (!known)
            known = &talk.all.emplace_back(conversation{server, false, names.application, names.topic, {}});
        known->items.push_back(names.item);
        return done;
    }
    if (begins && window) leave(session, asker, server);
    return refused;
}

std::int16_t stop_link(COB_THIS* session, const kept_control& window, const link_names& names) {
    const HWND asker = window->window;
    conversation* const known =
        window->attached.get<window_talk>().find(names.application, names.topic, false);
    if (!known || !holds(known->items, names.item)) return not_there;
    const HWND server = known->partner;
    std::erase_if(known->items, [&](const std::u16string& each) { return same(each, names.item); });
    const bool is_last = !known->is_needed();
    if (!ask(session, asker, server, WM_DDE_UNADVISE, {names.item}).is_agreed()) return refused;
    return !is_last || leave(session, asker, server) ? done : not_closed;
}

std::uint32_t change_link(COB_THIS* session, std::uint32_t count,
                          std::int16_t (*change)(COB_THIS*, const kept_control&, const link_names&)) {
    arguments given(session, count);
    const link_names names(given);
    if (names.has_null) return give_null(session, type_int);
    const kept_control window(app::record_of(talking_window(session)));
    if (!window) return rt_error(session, error::null_object), 0;
    return give_int(session, change(session, window, names));
}

std::uint32_t start_hot_link(COB_THIS* session, std::uint32_t count) {
    return is_refused(session, u"StartHotLink") ? 0 : change_link(session, count, start_link);
}
std::uint32_t stop_hot_link(COB_THIS* session, std::uint32_t count) {
    return change_link(session, count, stop_link);
}

}  // namespace

}  // namespace conversations

OV_CONVERSATION_FUNCTION(OpenChannel, conversations::open_channel)
OV_CONVERSATION_FUNCTION(CloseChannel, conversations::close_channel)
OV_CONVERSATION_FUNCTION(ExecRemote, conversations::exec_remote)
OV_CONVERSATION_FUNCTION(GetRemote, conversations::get_remote)
OV_CONVERSATION_FUNCTION(SetRemote, conversations::set_remote)
OV_CONVERSATION_FUNCTION(StartHotLink, conversations::start_hot_link)
OV_CONVERSATION_FUNCTION(StopHotLink, conversations::stop_hot_link)

// Script functions for the server of a conversation, and for events of both sides.
#include "functions.h"

using namespace sysfunc;

namespace conversations {

namespace {

constexpr std::int16_t done = 1, failed = -1, not_closed = -3;

// The first arguments: a window object, which may be left out, application and topic.
struct server_names {
    server_names(COB_THIS* session, arguments& given) {
        const value_record* const first = given.value();
        HWND its_window = talking_window(session);
        if (first && !first->is_null() && first->type != type_string) {
            const FN_CTLDATA* const record = app::record_of(session, first->pointer<OB_OBJECT>());
            its_window = record ? record->window : nullptr;
            application = given.text();
        } else if (first && !first->is_null()) {
            application = text_of(session, first);
        }
        topic = given.text();
        has_null = given.has_null();
        window = kept_control(app::record_of(its_window));
    }
    kept_control window;
    std::u16string application, topic;
    bool has_null;
};

bool is_served(COB_THIS* session, const server_names& names) {
    return windows_of(session)->controls.find([&](const FN_CTLDATA& each) {
        const window_talk* const talk = each.attached.find<window_talk>();
        return talk && talk->served && same(talk->served->application, names.application) &&
               same(talk->served->topic, names.topic);
    });
}

std::uint32_t start_server(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"StartServerDDE")) return 0;
    arguments given(session, count);
    const server_names names(session, given);
    if (names.has_null) return give_null(session, type_int);
    if (!names.window) return rt_error(session, error::null_object), 0;
    std::vector<std::u16string> items;
    while (given.has_more()) {
        std::u16string item(given.text());
        if (given.has_null()) break;
        items.push_back(std::move(item));
    }
    std::optional<served_topic>& served = names.window->attached.get<window_talk>().served;
    if (served || is_served(session, names)) return give_int(session, failed);
    served = {names.application, names.topic, std::move(items)};
    offer(names.window->window, names.application, names.topic);
    return give_int(session, done);
}

std::int16_t stop_server(COB_THIS* session, const server_names& names) {
    const kept_control& window = names.window;
    window_talk* const talk = window->attached.find<window_talk>();
    if (!talk || !talk->served) return failed;
    talk->served.reset();
    const HWND server = window->window;
    withdraw(server);
    while (const conversation* const open =
               window ? talk->find(names.application, names.topic, true) : nullptr) {
        const HWND client = open->partner;
        if (ask(session, server, client, WM_DDE_TERMINATE, {.as_server = true}).kind == reply::none &&
            is_there(client))
            return not_closed;
        if (window)
            std::erase_if(talk->all,
                          [=](const conversation& each) { return each.partner == client && each.serves; });
    }
    return done;
}

std::uint32_t stop_server(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"StopServerDDE")) return 0;
    arguments given(session, count);
    const server_names names(session, given);
    if (names.has_null) return give_null(session, type_int);
    if (!names.window) return rt_error(session, error::null_object), 0;
    return give_int(session, stop_server(session, names));
}

// Returns the message whose event is running; null outside of such events.
told_saying* told_to(COB_THIS* session) {
    return windows_of(session) ? session_talk::of(session).told : nullptr;
}

const conversation* conversation_of(const told_saying& told) {
    const FN_CTLDATA* const window = app::record_of(told.window);
    window_talk* const talk = window ? window->attached.find<window_talk>() : nullptr;
    return talk ? talk->find(told.partner, told.message != WM_DDE_DATA) : nullptr;
}

std::uint32_t give_texts(COB_THIS* session, std::uint32_t count,
                         std::initializer_list<std::u16string_view> texts) {
    arguments given(session, count);
    std::vector<variable> targets;
    for (std::size_t i = 0; i < texts.size(); ++i) targets.push_back(given.reference());
    const std::u16string_view* text = texts.begin();
    for (const variable& each : targets) each.set_text(*text++);
    return give_int(session, done);
}

std::uint32_t get_data(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"GetDataDDE")) return 0;
    const told_saying* const told = told_to(session);
    if (!told || (told->message != WM_DDE_DATA && told->message != WM_DDE_POKE))
        return give_int(session, failed);
    return give_texts(session, count, {told->said->text});
}

std::uint32_t get_data_origin(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"GetDataDDEOrigin")) return 0;
    const told_saying* const told = told_to(session);
    const conversation* const its =
        told && told->message != WM_DDE_EXECUTE ? conversation_of(*told) : nullptr;
    if (!its) return give_int(session, failed);
    const conversation known = *its;  // storing the texts may run scripts
    return give_texts(session, count, {known.application, known.topic, told->said->item});
}

std::uint32_t get_command(COB_THIS* session, std::uint32_t count) {
    const told_saying* const told = told_to(session);
    if (!told || told->message != WM_DDE_EXECUTE) return give_int(session, failed);
    return give_texts(session, count, {told->said->text});
}

std::uint32_t get_command_origin(COB_THIS* session, std::uint32_t count) {
    const told_saying* const told = told_to(session);
    const conversation* const its =
        told && told->message == WM_DDE_EXECUTE ? conversation_of(*told) : nullptr;
    if (!its) return give_int(session, failed);
    const std::u16string application = its->application;
    return give_texts(session, count, {application});
}

std::uint32_t respond(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const bool agrees = given.enumerated() != 0;
    told_saying* const told = told_to(session);
    if (!told) return give_int(session, failed);
    if (given.has_null()) return give_null(session, type_int);
    told->agrees = agrees;
    return give_int(session, done);
}

std::int16_t answer_event(told_saying* told, std::u16string_view text) {
    if (!told || told->message == WM_DDE_EXECUTE) return failed;
    saying data{told->said->item, std::u16string(text)};
    if (told->message == WM_DDE_REQUEST && !std::exchange(told->is_answered, true))
        data.answers = told->said->question;
    return post(told->partner, told->window, WM_DDE_DATA, std::move(data)) ? done : failed;
}

// Sends data to all clients that have a link to the item.
std::int16_t tell_links(const FN_CTLDATA& window, const saying& data, const std::u16string& application,
                        const std::u16string& topic) {
    std::int16_t result = failed;
    const window_talk* const talk = window.attached.find<window_talk>();
    if (!talk) return failed;
    for (const conversation& each : talk->all)
        if (each.serves && same(each.application, application) && same(each.topic, topic) &&
            holds(each.items, data.item) && post(each.partner, window.window, WM_DDE_DATA, data))
            result = done;
    return result;
}

std::uint32_t set_data(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"SetDataDDE")) return 0;
    arguments given(session, count);
    const std::u16string_view text = given.text();
    if (!given.has_more()) {
        told_saying* const told = told_to(session);
        if (told && given.has_null()) return give_null(session, type_int);
        return give_int(session, answer_event(told, text));
    }
    const std::u16string application(given.text()), topic(given.text());
    const saying data{std::u16string(given.text()), std::u16string(text)};
    if (given.has_null()) return give_null(session, type_int);
    const FN_CTLDATA* const window = app::record_of(talking_window(session));
    if (!window) return rt_error(session, error::null_object), 0;
    return give_int(session, tell_links(*window, data, application, topic));
}

}  // namespace

}  // namespace conversations

OV_CONVERSATION_FUNCTION(StartServerDDE, conversations::start_server)
OV_CONVERSATION_FUNCTION(StopServerDDE, conversations::stop_server)
OV_CONVERSATION_FUNCTION(GetDataDDE, conversations::get_data)
OV_CONVERSATION_FUNCTION(GetDataDDEOrigin, conversations::get_data_origin)
OV_CONVERSATION_FUNCTION(GetCommandDDE, conversations::get_command)
OV_CONVERSATION_FUNCTION(GetCommandDDEOrigin, conversations::get_command_origin)
OV_CONVERSATION_FUNCTION(RespondRemote, conversations::respond)
OV_CONVERSATION_FUNCTION(SetDataDDE, conversations::set_data)

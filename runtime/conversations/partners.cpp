#include "partners.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <system_error>
#include <thread>

#include "conversations/conversations.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "win/error.h"
#include "win/sync.h"

namespace conversations {

namespace {

constexpr std::uint32_t first_window = 0x10000;
constexpr std::uint32_t longest_text = 1 << 27;
// A program that does not read for so long is given up.
constexpr std::uint32_t write_milliseconds = 5000;

std::uint32_t number_of(HWND window) {
    return static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(window));
}
HWND window_of(std::uint32_t number) { return reinterpret_cast<HWND>(std::uintptr_t{number}); }

// Stands before the two texts in the pipe. When `to` is 0, the message is for the program itself.
struct header {
    std::uint32_t message, from, to, question, answers, item_length, text_length;
    std::uint8_t agrees, is_known, as_client, as_server;
    std::int64_t until;
};
static_assert(sizeof(header) == 40);

struct link {
    std::unique_ptr<win::stream> pipe;
    std::u16string name;  // the pipe's name, if this program has opened it
    std::mutex writing;
    bool has_ended = false;  // guarded by the lock of meeting_place

    bool send(std::uint32_t to, HWND from, std::uint32_t message, const saying& said) {
        if (said.item.size() + said.text.size() > longest_text) return false;
        const header head{message,
                          number_of(from),
                          to,
                          said.question,
                          said.answers,
                          static_cast<std::uint32_t>(said.item.size()),
                          static_cast<std::uint32_t>(said.text.size()),
                          said.agrees,
                          said.is_known,
                          said.as_client,
                          said.as_server,
                          said.until.count()};
        const std::u16string texts = said.item + said.text;
        const std::scoped_lock guard(writing);
        if (pipe->write({reinterpret_cast<const char*>(&head), sizeof head},
                        {reinterpret_cast<const char*>(texts.data()), texts.size() * sizeof(char16_t)}))
            return true;
        pipe->stop();  // a part of the message may have been sent
        return false;
    }
    bool receive(header& head, saying& said) {
        if (!pipe->read_all({reinterpret_cast<char*>(&head), sizeof head}) ||
            !is_of_conversation(head.message) || head.item_length > longest_text ||
            head.text_length > longest_text - head.item_length)
            return false;
        said = {{},
                {},
                head.question,
                std::chrono::milliseconds(head.until),
                head.answers,
                head.agrees != 0,
                head.is_known != 0,
                head.as_client != 0,
                head.as_server != 0};
        return read_text(said.item, head.item_length) && read_text(said.text, head.text_length);
    }

  private:
    // Memory grows as the text arrives, since the announced length may be wrong.
    bool read_text(std::u16string& text, std::size_t length) {
        constexpr std::size_t piece = 1 << 20;
        while (text.size() < length) {
            const std::size_t done = text.size(), more = std::min(piece, length - done);
            text.resize(done + more);
            if (!pipe->read_all({reinterpret_cast<char*>(text.data() + done), more * sizeof(char16_t)}))
                return false;
        }
        return true;
    }
};

// Stands for a window of another program. `partners` are the windows here that talk with it. It is kept while
// messages from it wait in queues, so that they can be answered.
struct stand_in {
    std::shared_ptr<link> its_link;
    std::uint32_t window;
    std::vector<HWND> partners;
    std::shared_ptr<void> waiting = std::make_shared<char>();  // each queued message holds it, too

    bool is_done() const { return window && partners.empty() && waiting.use_count() == 1; }
};

struct offered_topic {
    HWND window;
    std::u16string application, topic;
};

// Never destroyed: threads of links use it until the process ends.
struct meeting_place {
    std::mutex lock;
    std::map<std::uint32_t, stand_in> stand_ins;
    std::uint32_t last_number = 0;
    std::vector<offered_topic> offers;
    std::shared_ptr<win::stream_listener> door;  // open while there are offers
    std::u16string door_name;

    // Returns the number that stands for the window; 0 when its program has gone, or when there are too many.
    std::uint32_t number_for(const std::shared_ptr<link>& its_link, std::uint32_t window) {
        if (its_link->has_ended) return 0;
        for (const auto& [number, each] : stand_ins)
            if (each.window == window && each.its_link == its_link) return number;
        std::erase_if(stand_ins, [](const auto& entry) { return entry.second.is_done(); });
        if (stand_ins.size() >= first_window - 1) return 0;
        do last_number = last_number % (first_window - 1) + 1;
        while (stand_ins.contains(last_number));
        stand_ins[last_number] = {its_link, window, {}};
        return last_number;
    }
    // Updates the partners, which get a farewell when the other program ends. A window is no partner any more
    // after the last message of its conversation.
    void note(std::uint32_t number, HWND partner, std::uint32_t message, const saying& said) {
        const auto found = stand_ins.find(number);
        if (found == stand_ins.end() || !found->second.window) return;
        std::vector<HWND>& partners = found->second.partners;
        std::erase(partners, partner);
        if (message != WM_DDE_TERMINATE || said.question)
            partners.push_back(partner);
        else if (found->second.is_done())
            stand_ins.erase(found);
    }
};

meeting_place& place() {
    static meeting_place& only = *new meeting_place;
    return only;
}

bool post_here(HWND to, HWND from, std::uint32_t message, saying said, std::shared_ptr<void> sender = {}) {
    struct posted {
        saying said;
        std::shared_ptr<void> sender;
    };
    std::shared_ptr<posted> kept(new posted{std::move(said), std::move(sender)});
    return win::post_message(to, message, reinterpret_cast<WPARAM>(from),
                             {reinterpret_cast<LPARAM>(&kept->said), std::move(kept)});
}

void deliver(const std::shared_ptr<link>& from, const header& head, saying said) {
    HWND to = window_of(head.to);
    if (!to && head.message == WM_DDE_INITIATE) to = find_offer(said.item, said.text);
    std::unique_lock guard(place().lock);
    const std::uint32_t number = place().number_for(from, head.from);
    if (number && IsWindow(to)) {
        place().note(number, to, head.message, said);
        const auto found = place().stand_ins.find(number);
        std::shared_ptr<void> sender = found == place().stand_ins.end() ? nullptr : found->second.waiting;
        guard.unlock();
        post_here(to, window_of(number), head.message, std::move(said), std::move(sender));
        return;
    }
    guard.unlock();
    // The window has gone, so the question is refused here.
    if (said.question) from->send(head.from, nullptr, WM_DDE_ACK, {.answers = said.question});
}

// Posts the farewells under the lock, so a window that finds its partner gone has them in its queue already.
void take_leave(const std::shared_ptr<link>& ended) {
    const saying farewell{.as_client = true, .as_server = true};
    const std::scoped_lock guard(place().lock);
    ended->has_ended = true;
    std::erase_if(place().stand_ins, [&](const auto& entry) {
        if (entry.second.its_link != ended) return false;
        for (HWND each : entry.second.partners)
            post_here(each, window_of(entry.first), WM_DDE_TERMINATE, farewell);
        return true;
    });
}

void listen_to(const std::shared_ptr<link>& partner) {
    header head{};
    for (saying said; partner->receive(head, said);) deliver(partner, head, std::move(said));
    take_leave(partner);
}

bool listen_beside(const std::shared_ptr<link>& partner) {
    try {
        std::thread([partner] { listen_to(partner); }).detach();
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}

std::shared_ptr<link> make_link(std::unique_ptr<win::stream> pipe, std::u16string_view name = {}) {
    auto made = std::make_shared<link>();
    pipe->limit_writing(write_milliseconds);
    made->pipe = std::move(pipe);
    made->name = name;
    return made;
}

constexpr std::u16string_view pipe_names = u"conversations";

// Called with `place().lock` held.
void open_door() {
    std::unique_ptr<win::stream_listener> opened;
    for (int number = 1; !opened; ++number) {
        place().door_name = std::u16string(pipe_names) + shr::digits(number);
        opened = win::listen_pipe(place().door_name);
        if (!opened && GetLastError() != ERROR_SHARING_VIOLATION) return;
    }
    place().door = std::move(opened);
    try {
        std::thread([door = place().door] {
            while (auto pipe = door->accept()) listen_beside(make_link(std::move(pipe)));
        }).detach();
    } catch (const std::system_error&) {
        place().door = nullptr;
    }
}

}  // namespace

bool post(HWND to, HWND from, std::uint32_t message, saying said) {
    const std::uint32_t number = number_of(to);
    if (number >= first_window) return post_here(to, from, message, std::move(said));
    std::unique_lock guard(place().lock);
    const auto found = place().stand_ins.find(number);
    if (found == place().stand_ins.end()) return false;
    const std::shared_ptr<link> its_link = found->second.its_link;
    const std::uint32_t window = found->second.window;
    place().note(number, from, message, said);
    guard.unlock();
    return its_link->send(window, from, message, said);
}

bool is_there(HWND partner) {
    if (number_of(partner) >= first_window) return IsWindow(partner);
    const std::scoped_lock guard(place().lock);
    return place().stand_ins.contains(number_of(partner));
}

kept_partner::kept_partner(HWND partner) : number_(number_of(partner)) {
    const std::scoped_lock guard(place().lock);
    const auto found = place().stand_ins.find(number_);
    if (found != place().stand_ins.end()) waiting_ = found->second.waiting;
}
kept_partner::~kept_partner() {
    const std::scoped_lock guard(place().lock);
    waiting_.reset();
    const auto found = place().stand_ins.find(number_);
    if (found != place().stand_ins.end() && found->second.is_done()) place().stand_ins.erase(found);
}

void offer(HWND window, const std::u16string& application, const std::u16string& topic) {
    const std::scoped_lock guard(place().lock);
    place().offers.push_back({window, application, topic});
    if (!place().door) open_door();
}

void withdraw(HWND window) {
    const std::scoped_lock guard(place().lock);
    std::erase_if(place().offers, [window](const offered_topic& each) { return each.window == window; });
    if (!place().offers.empty() || !place().door) return;
    place().door->stop();
    place().door = nullptr;
}

HWND find_offer(const std::u16string& application, const std::u16string& topic) {
    HWND found = nullptr;
    const std::scoped_lock guard(place().lock);
    for (const offered_topic& each : place().offers) {
        if (!shr_text_same_name(each.application.c_str(), application.c_str()) ||
            !shr_text_same_name(each.topic.c_str(), topic.c_str()))
            continue;
        if (GetWindowThreadProcessId(each.window, nullptr) == GetCurrentThreadId()) return each.window;
        if (!found) found = each.window;
    }
    return found;
}

std::vector<HWND> other_programs() {
    std::vector<HWND> programs;
    for (const std::u16string& name : win::pipes_named(pipe_names)) {
        std::unique_lock guard(place().lock);
        if (place().door && name == place().door_name) continue;
        const auto known = std::ranges::find_if(
            place().stand_ins, [&](const auto& entry) { return entry.second.its_link->name == name; });
        std::shared_ptr<link> its_link;
        if (known != place().stand_ins.end()) its_link = known->second.its_link;
        guard.unlock();
        if (!its_link) {
            std::unique_ptr<win::stream> pipe = win::connect_pipe(name);
            if (!pipe) continue;
            its_link = make_link(std::move(pipe), name);
            if (!listen_beside(its_link)) continue;
        }
        guard.lock();
        if (const std::uint32_t number = place().number_for(its_link, 0))
            programs.push_back(window_of(number));
    }
    return programs;
}

void listen_to(std::unique_ptr<win::stream> pipe) { listen_to(make_link(std::move(pipe))); }

}  // namespace conversations

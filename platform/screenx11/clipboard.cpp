/*
 * Exchanges data with other programs through an X11 selection, both as its owner and as a
 * receiver. `offer`, `fetch` and `catch_up` post jobs to the loop, where the requests are made,
 * and `handle` takes the events that answer them. A fetch goes from `begin` through `arrived` to
 * `finish`; a request from another program goes from `answer` to `provide`, and on to `send_piece`
 * when the data are large. `own_`, `theirs_` and the two counters are shared under the lock, while
 * `fetches_` and `sendings_` have no lock and belong to the loop's thread.
 */
#include "screenx11/clipboard.h"

#include <xcb/xfixes.h>

#include <algorithm>

#include "win/utf8.h"

namespace x11 {

namespace {

constexpr std::size_t largest = std::size_t{1} << 30;
constexpr auto patience = std::chrono::seconds(4);  // without any progress
constexpr std::size_t least = 4000;  // bytes that must arrive in that time, once they come in pieces
// With 4 seconds of `patience` this allows 15 * 4 = 60 seconds.
constexpr int longest = 15;          // times `patience`: the longest fetch, since the program waits for it

std::string_view view(const clipboard::bytes& data) {
    return {reinterpret_cast<const char*>(data.data()), data.size()};
}

clipboard::bytes bytes_of(std::string_view text) {
    const auto* const first = reinterpret_cast<const std::byte*>(text.data());
    return {first, first + text.size()};
}

// Latin-1 codes equal the first 256 of Unicode, so each byte becomes one UTF-16 unit. Without
// `unsigned char`, bytes from 0x80 up could be widened as negative numbers.
std::string from_latin(std::string_view text) {
    return win::to_utf8(std::u16string(reinterpret_cast<const unsigned char*>(text.data()),
                                       reinterpret_cast<const unsigned char*>(text.data()) + text.size()));
}

std::string to_latin(std::string_view text) {
    std::string result;
    // U+00E9 fits and stays one byte, while U+20AC becomes a question mark.
    for (const char16_t unit : win::from_utf8(text)) result += unit < 0x100 ? static_cast<char>(unit) : '?';
    return result;
}

std::optional<clipboard::bytes> wait_for(std::shared_future<std::optional<clipboard::bytes>> answer) {
    try {
        return answer.get();
    } catch (const std::future_error&) {  // the screen was closed meanwhile
        return std::nullopt;
    }
}

}  // namespace

clipboard::clipboard(const connection& display, loop& jobs, xcb_atom_t selection, giver give)
    : connection_(display),
      loop_(jobs),
      selection_(selection),
      give_(std::move(give)),
      window_(display.make_window()) {
    // The server's limit counts units of 4 bytes, and 64 bytes are kept free for the request's own
    // fields. A limit of 65535 gives 65535 * 4 - 64 = 262076, just below the cap of 262144.
    piece_ = std::min<std::size_t>(xcb_get_maximum_request_length(display) * std::size_t{4} - 64, 256 * 1024);
    const auto* const fixes = xcb_get_extension_data(display, &xcb_xfixes_id);
    if (!fixes || !fixes->present) return;
    first_event_ = fixes->first_event;
    // The extension must be asked for its version before it is used.
    xcb_discard_reply(display, xcb_xfixes_query_version(display, 1, 0).sequence);
    // The last two events tell that the selection has lost its owner without getting a new one.
    xcb_xfixes_select_selection_input(display, window_, selection_,
                                      XCB_XFIXES_SELECTION_EVENT_MASK_SET_SELECTION_OWNER |
                                          XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_WINDOW_DESTROY |
                                          XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_CLIENT_CLOSE);
}

// Treats the present owner as a change, so that what was offered before this object existed
// becomes known too.
void clipboard::find_owner() { owner_changed(connection_.owner_of(selection_), XCB_CURRENT_TIME); }

// The new kinds count at once, before the server has heard of them. `claims_` holds the number of
// ownership requests whose event hasn't come back yet, which lets `owner_changed` tell outdated
// events from current ones. No kinds means giving the selection up, which needs a request just
// when something was offered.
void clipboard::offer(std::vector<std::string> kinds) {
    const bool gives = !kinds.empty();
    {
        const std::lock_guard guard(lock_);
        if (!gives && own_.empty()) return;
        own_ = std::move(kinds);
        theirs_.clear();
        ++claims_;
    }
    loop_.post([this, gives] {
        xcb_set_selection_owner(connection_, gives ? window_ : xcb_window_t{XCB_WINDOW_NONE}, selection_,
                                XCB_CURRENT_TIME);
    });
}

// Waits until `offered` reflects the owner changes that the server has reported so far. It must
// not run on the loop's thread, since it waits for jobs there. Each of the two waits ends after
// `patience`, so the whole takes about 8 seconds at the most.
void clipboard::catch_up() {
    auto promise = std::make_shared<std::promise<void>>();
    const std::future<void> told = promise->get_future();
    loop_.post([this, promise = std::move(promise)] {
        // After this answer all earlier events stand in the queue, and are handled before the next job.
        if (!connection_.lost()) connection_.owner_of(selection_);
        loop_.post([promise] { promise->set_value(); });
    });
    if (told.wait_for(patience) != std::future_status::ready) return;
    std::unique_lock guard(lock_);
    // `begin` counts a question for the owner's targets up and `finish` counts it down, also when
    // it failed.
    answered_.wait_for(guard, patience, [this] { return questions_ == 0; });
}

std::vector<std::string> clipboard::offered() {
    const std::lock_guard guard(lock_);
    if (!own_.empty()) return own_;
    std::vector<std::string> kinds;
    // One kind can stand here under several atoms, such as text in UTF-8 and in Latin-1, but is
    // listed once.
    for (const target& one : theirs_)
        if (std::ranges::find(kinds, one.kind) == kinds.end()) kinds.push_back(one.kind);
    return kinds;
}

// Own data come straight from `give_`, without the server. Otherwise the caller is blocked until
// `finish` fulfils the promise, so this must not be called on the loop's thread.
std::optional<clipboard::bytes> clipboard::fetch(const std::string& kind) {
    xcb_atom_t wanted = XCB_ATOM_NONE;
    bool own = false;
    {
        const std::lock_guard guard(lock_);
        own = std::ranges::find(own_, kind) != own_.end();
        // The first match wins, so the order made by `read_targets` decides which encoding is
        // asked for.
        const auto found = std::ranges::find(theirs_, kind, &target::kind);
        if (!own && found != theirs_.end()) wanted = found->atom;
    }
    if (own) return give_(kind);
    if (!wanted) return std::nullopt;
    auto promise = std::make_shared<std::promise<std::optional<bytes>>>();
    const std::shared_future answer = promise->get_future().share();
    loop_.post([this, wanted, promise = std::move(promise)] { begin(wanted, std::move(*promise)); });
    return wait_for(answer);
}

void clipboard::begin(xcb_atom_t target, std::promise<std::optional<bytes>> answer) {
    if (connection_.lost()) return answer.set_value(std::nullopt);
    // Each fetch has a window of its own. That identifies its answer, and lets several fetches use
    // the same `transfer` property at the same time.
    const xcb_window_t window = connection_.make_window();
    fetches_.push_back({window, target, std::move(answer)});
    if (target == connection_.atoms().targets) {
        const std::lock_guard guard(lock_);
        ++questions_;
    }
    xcb_convert_selection(connection_, window, selection_, target, connection_.atoms().transfer,
                          XCB_CURRENT_TIME);
    // The first look wants at least one byte, unless the transfer in pieces has begun by then.
    watch(window, false, 1, longest);
}

// Ends a fetch that has got no data since the last look, or too little, or has no time left.
void clipboard::watch(xcb_window_t window, bool in_pieces, std::size_t wanted, int left) {
    loop_.later(patience, [this, window, in_pieces, wanted, left] {
        // The fetch is looked up anew, as it may have ended since the timer was set.
        const auto fetch = std::ranges::find(fetches_, window, &fetching::window);
        if (fetch == fetches_.end()) return;
        // Amounts are compared only if the mode is the same as at the last look. A fetch that has
        // just switched to pieces may still have no data, and gets another period.
        const bool is_slow = fetch->in_pieces == in_pieces && fetch->data.size() < wanted;
        if (is_slow || left == 1) return finish(fetch, false);
        // A transfer with 10000 bytes now must have 14000 at the next look.
        watch(window, fetch->in_pieces, fetch->data.size() + least, left - 1);
    });
}

// Every fetch that was begun ends here, complete or not. It is moved out of the list first, which
// makes the iterator invalid for the caller.
void clipboard::finish(std::list<fetching>::iterator fetch, bool complete) {
    xcb_destroy_window(connection_, fetch->window);
    fetching ended = std::move(*fetch);
    fetches_.erase(fetch);
    if (ended.target == connection_.atoms().targets) {
        // Atoms arrive as 4 bytes each, so 12 bytes give 3. They are copied because the byte
        // buffer is not an array of integers.
        std::vector<std::uint32_t> atoms(ended.data.size() / 4);
        std::copy_n(ended.data.data(), atoms.size() * 4, reinterpret_cast<std::byte*>(atoms.data()));
        // The new list is stored before the counter falls; otherwise `catch_up` could wake and
        // still find the old one.
        read_targets(atoms);
        const std::lock_guard guard(lock_);
        --questions_;
        answered_.notify_all();
    }
    // Receivers of plain text get UTF-8, whichever target it was fetched from.
    if (ended.target == XCB_ATOM_STRING) ended.data = bytes_of(from_latin(view(ended.data)));
    ended.answer.set_value(complete ? std::optional(std::move(ended.data)) : std::nullopt);
}

// Called when the owner has stored all data, or the next piece, in a property of our window.
void clipboard::arrived(std::list<fetching>::iterator fetch) {
    // The 1 deletes the property after reading, and the length is counted in units of 4 bytes.
    const auto part = connection_.ask(xcb_get_property, xcb_get_property_reply, 1, fetch->window,
                                      connection_.atoms().transfer, XCB_ATOM_ANY, 0, largest / 4);
    if (!part || part->type == XCB_ATOM_NONE) {
        // Between pieces a missing property is no failure: the event may be about a value that was
        // read already. `watch` ends the fetch if nothing follows.
        if (!fetch->in_pieces) finish(fetch, false);
        return;
    }
    // The data come in pieces. Reading has deleted the property, which asks for the first one.
    if (part->type == connection_.atoms().incr) {
        fetch->in_pieces = true;
        return;
    }
    const auto* const data = static_cast<const std::byte*>(xcb_get_property_value(part.get()));
    const auto length = static_cast<std::size_t>(xcb_get_property_value_length(part.get()));
    fetch->data.insert(fetch->data.end(), data, data + length);
    if (fetch->data.size() > largest) return finish(fetch, false);
    // An empty piece marks the end of a transfer in pieces. Data sent whole are complete after one
    // read, even if empty.
    if (!fetch->in_pieces || length == 0) finish(fetch, true);
}

// Sorts an ownership event into our own, an outdated one, or a real change by another program.
void clipboard::owner_changed(xcb_window_t owner, xcb_timestamp_t time) {
    {
        const std::lock_guard guard(lock_);
        // A release comes back with no owner, so it is known by an open claim and an empty `own_`.
        if (owner == window_ || (claims_ > 0 && owner == XCB_WINDOW_NONE && own_.empty())) {
            if (claims_ > 0) --claims_;
            owned_since_ = time;
            return;
        }
        // If another program took the selection just before our claim, its event comes first and
        // is skipped here. Our own event follows and brings the count back to 0.
        if (claims_ > 0) return;
        own_.clear();
        theirs_.clear();
    }
    // This comes after the lock is released, because `begin` takes it for this target.
    if (owner != XCB_WINDOW_NONE) begin(connection_.atoms().targets, {});
}

// Turns the owner's atoms into kinds, best encoding first. Names are kept in `names_`, so an atom
// known from an earlier list needs no request.
void clipboard::read_targets(const std::vector<std::uint32_t>& atoms) {
    std::vector<std::pair<xcb_atom_t, xcb_get_atom_name_cookie_t>> asked;
    // All requests go out before the first reply is awaited, which costs about one round trip
    // instead of one for each name. At most 256 new names are asked for at a time.
    for (const xcb_atom_t atom : atoms)
        if (atom && !names_.contains(atom) && asked.size() < 256)
            asked.emplace_back(atom, xcb_get_atom_name(connection_, atom));
    for (const auto& [atom, cookie] : asked) {
        const owned<xcb_get_atom_name_reply_t> name(xcb_get_atom_name_reply(connection_, cookie, nullptr));
        if (name)
            names_[atom].assign(xcb_get_atom_name_name(name.get()),
                                static_cast<std::size_t>(xcb_get_atom_name_name_length(name.get())));
    }

    // Texts come first in UTF-8, which keeps all characters.
    std::vector<target> found;
    const auto offers = [&](xcb_atom_t atom) { return std::ranges::find(atoms, atom) != atoms.end(); };
    if (offers(connection_.atoms().utf8))
        found.push_back({std::string(plain_text), connection_.atoms().utf8});
    for (const xcb_atom_t atom : atoms) {
        std::string name = names_[atom];
        // Names without a slash are not MIME types, and this also skips atoms whose name could not
        // be read.
        if (name.find('/') == std::string::npos) continue;
        std::string small = name;
        for (char& letter : small)
            if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
        // A name that equals `plain_text` but for capitals is taken as that kind; others keep
        // their spelling.
        found.push_back({small == plain_text ? small : name, atom});
    }
    // Latin-1 comes last, as it lacks most characters and should be fetched only if nothing better
    // is offered.
    if (offers(XCB_ATOM_STRING)) found.push_back({std::string(plain_text), XCB_ATOM_STRING});
    const std::lock_guard guard(lock_);
    // The program may have made an offer of its own while the names were read; that one then
    // stands.
    if (own_.empty()) theirs_ = std::move(found);
}

// Returns true when the event was meant for this clipboard. The top bit of the type marks events
// sent by other programs, as selection answers are, so it must be masked off before comparing.
bool clipboard::handle(const xcb_generic_event_t& event) {
    const int type = event.response_type & 0x7F;
    if (first_event_ && type == first_event_ + XCB_XFIXES_SELECTION_NOTIFY) {
        const auto& change = reinterpret_cast<const xcb_xfixes_selection_notify_event_t&>(event);
        if (change.selection != selection_) return false;
        owner_changed(change.owner, change.selection_timestamp);
        return true;
    }
    switch (type) {
        case XCB_SELECTION_REQUEST: {
            const auto& request = reinterpret_cast<const xcb_selection_request_event_t&>(event);
            if (request.owner != window_) return false;
            answer(request);
            return true;
        }
        case XCB_SELECTION_NOTIFY: {
            const auto& notice = reinterpret_cast<const xcb_selection_notify_event_t&>(event);
            // The clipboard manager has finished or refused; either way the job of `hand_over`
            // runs. It is taken out first, so it can't run twice.
            if (notice.selection == connection_.atoms().clipboard_manager && handed_over_)
                std::exchange(handed_over_, {})();
            const auto fetch = std::ranges::find(fetches_, notice.requestor, &fetching::window);
            if (fetch == fetches_.end()) return false;
            if (notice.property == XCB_ATOM_NONE)
                finish(fetch, false);
            else
                arrived(fetch);
            return true;
        }
        case XCB_PROPERTY_NOTIFY: {
            const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
            // A new value is a piece for one of our fetches. A deletion means that a receiver has
            // taken a piece of ours.
            if (change.state == XCB_PROPERTY_NEW_VALUE) {
                const auto fetch = std::ranges::find(fetches_, change.window, &fetching::window);
                if (fetch == fetches_.end()) return false;
                // Until pieces are announced, the selection event says when the data are ready.
                if (fetch->in_pieces) arrived(fetch);
                return true;
            }
            // The window alone is not enough, since one receiver may have several transfers
            // running through different properties.
            const auto sending = std::ranges::find_if(sendings_, [&](const auto& one) {
                return one.to == change.window && one.property == change.atom;
            });
            if (sending == sendings_.end()) return false;
            send_piece(sending);
            return true;
        }
        default: return false;
    }
}

std::vector<clipboard::target> clipboard::own_targets() {
    std::vector<std::string> kinds;
    {
        const std::lock_guard guard(lock_);
        // Copied, so that the lock isn't held while atoms are looked up.
        kinds = own_;
    }
    std::vector<target> result;
    for (const std::string& kind : kinds) {
        result.push_back({kind, connection_.atom(kind)});
        if (kind != plain_text) continue;
        // Programs ask for text under different names, so one kind is offered under each of these
        // as well.
        for (const xcb_atom_t atom : {connection_.atoms().utf8, connection_.atom("text/plain"),
                                      connection_.atoms().text, xcb_atom_t{XCB_ATOM_STRING}})
            result.push_back({kind, atom});
    }
    return result;
}

// The requestor is always sent a notice, and a property of none in it tells of a refusal.
void clipboard::answer(const xcb_selection_request_event_t& request) {
    // Old programs leave the property's name to us.
    const xcb_atom_t property = request.property ? request.property : request.target;
    const bool given = request.target == connection_.atoms().multiple
                           ? provide_several(request.requestor, property)
                           : provide(request.requestor, request.target, property);
    xcb_selection_notify_event_t notice{};
    notice.response_type = XCB_SELECTION_NOTIFY;
    notice.time = request.time;
    notice.requestor = request.requestor;
    notice.selection = request.selection;
    notice.target = request.target;
    notice.property = given ? property : xcb_atom_t{XCB_ATOM_NONE};
    xcb_send_event(connection_, 0, request.requestor, 0, reinterpret_cast<const char*>(&notice));
}

bool clipboard::provide_several(xcb_window_t to, xcb_atom_t property) {
    std::vector<std::uint32_t> pairs = connection_.get(to, property);  // of a target and the property for it
    // A refused pair doesn't stop the rest. With A, P, B, Q and B refused, the list written back
    // is A, P, B, none.
    for (std::size_t i = 0; i + 1 < pairs.size(); i += 2)
        if (!provide(to, pairs[i], pairs[i + 1])) pairs[i + 1] = XCB_ATOM_NONE;
    connection_.set(to, property, connection_.atoms().atom_pair, pairs);
    return !pairs.empty();
}

// Stores the data in the receiver's property, or announces there that they come in pieces. False
// means that nothing is offered or the target is unknown.
bool clipboard::provide(xcb_window_t to, xcb_atom_t wanted, xcb_atom_t property) {
    const atom_table& atoms = connection_.atoms();
    const std::vector<target> targets = own_targets();
    if (targets.empty()) return false;
    if (wanted == atoms.targets) {
        std::vector<std::uint32_t> list{atoms.targets, atoms.multiple, atoms.timestamp};
        for (const target& one : targets) list.push_back(one.atom);
        connection_.set(to, property, XCB_ATOM_ATOM, list);
        return true;
    }
    if (wanted == atoms.timestamp) {
        connection_.set(to, property, XCB_ATOM_INTEGER, std::span(&owned_since_, 1));
        return true;
    }
    const auto found = std::ranges::find(targets, wanted, &target::atom);
    if (found == targets.end()) return false;
    auto given = std::make_shared<bytes>(give_(found->kind));
    // TEXT leaves the encoding to the owner, so the property's type must name the one used.
    const xcb_atom_t type = wanted == atoms.text ? atoms.utf8 : wanted;
    if (type == XCB_ATOM_STRING) *given = bytes_of(to_latin(view(*given)));
    if (given->size() <= piece_) {
        connection_.set(to, property, type, view(*given));
        return true;
    }
    // Programs that ask for the same data share one copy.
    std::shared_ptr<const bytes> data = std::move(given);
    for (const sending& other : sendings_)
        if (*other.data == *data) data = other.data;
    const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    // Deletions must be reported before the announcement is written. If the receiver's first one
    // were missed, no piece would ever be sent.
    xcb_change_window_attributes(connection_, to, XCB_CW_EVENT_MASK, &events);
    const auto size = static_cast<std::uint32_t>(std::min<std::size_t>(data->size(), INT32_MAX));
    connection_.set(to, property, atoms.incr, std::span(&size, 1));
    sendings_.push_back({to, property, type, std::move(data)});
    // The first piece waits until the receiver deletes the announcement.
    watch_sending(to, property, 0);
    return true;
}

// Sends the next piece, when the receiver has taken the one before.
void clipboard::send_piece(std::list<sending>::iterator one) {
    // With pieces of 262076 bytes, 600000 bytes go out as 262076, 262076 and 75848, and a fourth
    // call sends the empty one.
    const std::string_view rest = view(*one->data).substr(one->sent);
    const std::string_view piece = rest.substr(0, piece_);
    connection_.set(one->to, one->property, one->type, piece);
    one->sent += piece.size();
    ++one->steps;
    if (!piece.empty()) return;  // an empty piece is the end
    const std::uint32_t events = 0;
    const xcb_window_t to = one->to;
    sendings_.erase(one);
    // Another transfer to the same window still needs its events.
    if (std::ranges::find(sendings_, to, &sending::to) == sendings_.end())
        xcb_change_window_attributes(connection_, to, XCB_CW_EVENT_MASK, &events);
}

// Drops a transfer whose receiver has taken nothing for 16 seconds, as it may be gone. `steps` is
// the count at the last look.
void clipboard::watch_sending(xcb_window_t to, xcb_atom_t property, std::uint32_t steps) {
    loop_.later(patience * 4, [this, to, property, steps] {
        const auto one = std::ranges::find_if(
            sendings_, [&](const sending& s) { return s.to == to && s.property == property; });
        if (one == sendings_.end()) return;
        if (one->steps == steps)
            sendings_.erase(one);
        else
            watch_sending(to, property, one->steps);
    });
}

// Asks the clipboard manager to save the offered data, so that they outlive the program. After
// true the loop must keep running, since the manager fetches the data through `answer` before
// `done` is called. After false `done` is not called.
bool clipboard::hand_over(loop::job done) {
    const atom_table& atoms = connection_.atoms();
    if (own_targets().empty() || connection_.lost()) return false;
    if (connection_.owner_of(atoms.clipboard_manager) == XCB_WINDOW_NONE) return false;
    handed_over_ = std::move(done);
    xcb_convert_selection(connection_, window_, atoms.clipboard_manager, atoms.save_targets, atoms.transfer,
                          XCB_CURRENT_TIME);
    return true;
}

// Ends each waiting fetch without data, which frees its caller. The lock is taken after that,
// because `finish` may need it.
void clipboard::give_up() {
    while (!fetches_.empty()) finish(fetches_.begin(), false);
    sendings_.clear();
    const std::lock_guard guard(lock_);
    theirs_.clear();
}

}  // namespace x11

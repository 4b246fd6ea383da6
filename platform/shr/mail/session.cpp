#include <algorithm>
#include <chrono>
#include <cstdio>
#include <map>
#include <mutex>
#include <set>

#include "shr/addressbook.h"
#include "shr/localtime.h"
#include "shr/mail/imap.h"
#include "shr/mail/message.h"
#include "shr/mail/smtp.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace shr::mail {

namespace {

using steady = std::chrono::steady_clock;

// Returns the UID within the id of a message. Nothing when the inbox has another validity by now.
std::optional<std::uint32_t> uid_of(std::u16string_view id, std::uint32_t validity) {
    const std::string text = win::to_utf8(id);
    const std::size_t point = text.find('.');
    if (point == text.npos || number_in(std::string_view(text).substr(0, point)) != validity)
        return std::nullopt;
    return number_in(std::string_view(text).substr(point + 1));
}

std::u16string id_of(std::uint32_t validity, std::uint32_t uid) {
    return win::from_utf8(std::to_string(validity) + "." + std::to_string(uid));
}

std::u16string local_date(std::string_view date) {
    shr_datetime local{};
    const auto moment = moment_of(date);
    if (!moment || !local_time(local, *moment)) return {};
    char text[64];
    std::snprintf(text, sizeof text, "%04d/%02d/%02d %02d:%02d", local.year + 1900, local.month + 1,
                  int{local.day}, int{local.hour}, int{local.minute});
    return win::from_utf8(text);
}

// Returns the text in quotes for a search. When it is encoded in the header, returns "", which fits all.
std::string quoted(std::u16string_view text) {
    std::string made = "\"";
    for (const char16_t unit : text) {
        if (unit < u' ' || unit >= 0x7F) return "\"\"";
        if (unit == u'"' || unit == u'\\') made += '\\';
        made += static_cast<char>(unit);
    }
    return made + '"';
}

}  // namespace

struct session::inside {
    inside(const mail::profile& its_profile, std::u16string_view its_password, std::uint32_t its_seconds);
    ~inside();
    inside(const inside&) = delete;
    inside& operator=(const inside&) = delete;

    // All open sessions of the process.
    struct open_sessions {
        std::mutex lock;
        std::set<inside*> all;
    };
    static open_sessions& open();

    mail::profile profile;
    std::u16string password;
    std::uint32_t seconds;
    std::unique_ptr<imap_connection> connection;
    steady::time_point last_use;
    std::mutex use;  // held by each call
    file_folder files;
    std::map<std::u16string, std::u16string> successors;  // new ids of messages that were saved again
    std::map<std::u16string, std::set<part>> known;       // how a message was read, by its newest id
    std::vector<std::uint32_t> listed;                    // UIDs that the last list() has found
    std::ptrdiff_t last_envelope = -1;       // index in `listed` of the envelope that was read last
    std::map<std::uint32_t, fetched> ahead;  // envelopes that were fetched in advance
    steady::time_point ahead_since;

    status connect();
    std::optional<std::uint32_t> find(std::u16string_view id) const;
    // `uids` are separated by commas.
    std::map<std::uint32_t, fetched> fetch(const std::string& uids, const char* items);
    std::optional<fetched> fetch_envelope(std::uint32_t uid);
    std::optional<fetched> fetch_whole(std::uint32_t uid);
    std::vector<std::uint32_t> of_type(const std::vector<std::uint32_t>& uids, std::u16string_view type);
    status append(const std::string& bytes, const std::string& marks, std::u16string& id);
    status remove(std::uint32_t uid);
};

session::inside::open_sessions& session::inside::open() {
    static auto& all = *new open_sessions;  // threads may use it while the process ends
    return all;
}

session::inside::inside(const mail::profile& its_profile, std::u16string_view its_password,
                        std::uint32_t its_seconds)
    : profile(its_profile), password(its_password), seconds(its_seconds) {
    const std::scoped_lock guard(open().lock);
    open().all.insert(this);
}

session::inside::~inside() {
    const std::scoped_lock guard(open().lock);
    open().all.erase(this);
}

// Servers close connections that have been idle for long. After a computer has slept, one may be gone without
// notice, and a test would take as long as a silent server gets: so old ones are not tested.
status session::inside::connect() {
    constexpr auto surely_open = std::chrono::seconds(30), hardly_open = std::chrono::seconds(300);
    const auto idle = steady::now() - last_use;
    if (idle > hardly_open) connection.reset();
    if (connection && (idle > surely_open || connection->has_news())) connection->ask("NOOP");
    if (connection && connection->is_lost()) connection.reset();
    last_use = steady::now();
    if (connection) return status::success;
    return profile.imap.empty() ? status::failure
                                : imap_connection::open(profile, password, seconds, connection);
}

std::optional<std::uint32_t> session::inside::find(std::u16string_view id) const {
    std::u16string now(id);
    for (auto next = successors.find(now); next != successors.end(); next = successors.find(now))
        now = next->second;
    return uid_of(now, connection->validity());
}

std::map<std::uint32_t, fetched> session::inside::fetch(const std::string& uids, const char* items) {
    std::map<std::uint32_t, fetched> all;
    for (const std::string& answer :
         connection->ask("UID FETCH " + uids + " (UID FLAGS INTERNALDATE " + items + ")").answers)
        if (auto found = read_fetch(answer); found && found->bytes)
            all.emplace(found->uid, std::move(*found));
    return all;
}

// Programs that list messages read one envelope after the other, and each would take the way to the server
// and back. So the next ones are fetched in advance, in the direction of the last two, and kept for seconds.
std::optional<fetched> session::inside::fetch_envelope(std::uint32_t uid) {
    constexpr auto moment = std::chrono::seconds(5);
    constexpr int most = 100;
    const std::ptrdiff_t place = std::ranges::lower_bound(listed, uid) - listed.begin(),
                         step = place - std::exchange(last_envelope, place);
    if (steady::now() - ahead_since > moment) ahead.clear();
    if (!ahead.contains(uid)) {
        std::string uids = std::to_string(uid);
        for (std::ptrdiff_t i = 1; std::abs(step) == 1 && i < most; ++i)
            if (const auto next = static_cast<std::size_t>(place + i * step); next < listed.size())
                uids += "," + std::to_string(listed[next]);
        ahead = fetch(uids, "BODY.PEEK[HEADER]");
        ahead_since = steady::now();
    }
    auto found = ahead.extract(uid);
    return found ? std::optional(std::move(found.mapped())) : std::nullopt;
}

std::optional<fetched> session::inside::fetch_whole(std::uint32_t uid) {
    auto found = fetch(std::to_string(uid), "BODY.PEEK[]").extract(uid);
    return found ? std::optional(std::move(found.mapped())) : std::nullopt;
}

// Servers also find types that only begin or end with the wanted one, so the headers are compared here.
std::vector<std::uint32_t> session::inside::of_type(const std::vector<std::uint32_t>& uids,
                                                    std::u16string_view type) {
    constexpr std::size_t at_once = 500;
    std::string item = "BODY.PEEK[HEADER.FIELDS (";
    item.append(type_header).append(")]");
    std::vector<std::uint32_t> made;
    for (std::size_t first = 0; first < uids.size(); first += at_once) {
        std::string some;
        for (std::size_t i = first; i < std::min(uids.size(), first + at_once); ++i)
            some.append(some.empty() ? "" : ",") += std::to_string(uids[i]);
        for (const auto& [uid, head] : fetch(some, item.c_str())) {
            message found;
            if (read_message(*head.bytes, part::envelope, files, found) == status::success &&
                same_name(found.type, type))
                made.push_back(uid);
        }
    }
    return made;
}

// When the server doesn't tell the number of the new message, it is asked for the last one.
status session::inside::append(const std::string& bytes, const std::string& marks, std::u16string& id) {
    const auto reply = connection->ask("APPEND INBOX " + marks, &bytes);
    if (!reply.is_ok) return status::failure;
    if (const auto values = code_values(reply.last, "APPENDUID"); values && values->size() == 2) {
        id = id_of(values->front(), values->back());
        return status::success;
    }
    connection->ask("NOOP");  // else the server may not know the message yet
    std::vector<std::uint32_t> last;
    for (const std::string& answer : connection->ask("UID SEARCH UID *").answers) add_search(answer, last);
    if (!last.empty()) id = id_of(connection->validity(), last.back());
    return status::success;
}

// The reply to STORE tells whether there is such a message.
status session::inside::remove(std::uint32_t uid) {
    const std::string number = std::to_string(uid);
    ahead.erase(uid);
    const auto marked = connection->ask("UID STORE " + number + " +FLAGS (\\Deleted)");
    const bool is_there =
        std::any_of(marked.answers.begin(), marked.answers.end(), [&](const std::string& each) {
            const auto found = read_fetch(each);
            return found && found->uid == uid;
        });
    if (!marked.is_ok || !is_there) return status::failure;
    const bool is_done = !connection->can_expunge_one() || connection->ask("UID EXPUNGE " + number).is_ok;
    return is_done ? status::success : status::failure;
}

session::session(std::unique_ptr<inside> made) : inside_(std::move(made)) {}
session::~session() = default;

status session::log_on(const mail::profile& wanted, std::u16string_view password,
                       std::unique_ptr<session>& made, std::uint32_t seconds) {
    auto all = std::make_unique<inside>(wanted, password, seconds);
    if (!wanted.imap.empty()) {
        const std::scoped_lock guard(all->use);
        if (const status failed = all->connect(); failed != status::success) return failed;
    }
    if (wanted.imap.empty() && wanted.smtp.empty()) return status::failure;
    made.reset(new session(std::move(all)));
    return status::success;
}

const profile& session::profile() const { return inside_->profile; }

void session::rest(std::uint32_t seconds) {
    const std::scoped_lock guard(inside::open().lock);
    for (inside* const each : inside::open().all)
        if (const std::unique_lock use(each->use, std::try_to_lock);
            use && steady::now() - each->last_use >= std::chrono::seconds(seconds))
            each->connection.reset();
}

status session::list(std::u16string_view type, bool only_unread, std::vector<std::u16string>& ids) {
    ids.clear();
    const std::scoped_lock guard(inside_->use);
    if (const status failed = inside_->connect(); failed != status::success) return failed;
    std::string wanted = only_unread ? "UID SEARCH UNDELETED UNSEEN" : "UID SEARCH UNDELETED";
    if (!type.empty()) wanted.append(" HEADER ").append(type_header).append(" ") += quoted(type);
    inside_->connection->ask("NOOP");  // else servers search only messages that they have told of
    const auto reply = inside_->connection->ask(wanted);
    if (!reply.is_ok) return status::failure;
    std::vector<std::uint32_t> numbers;
    for (const std::string& answer : reply.answers) add_search(answer, numbers);
    std::sort(numbers.begin(), numbers.end());
    if (!type.empty()) numbers = inside_->of_type(numbers, type);
    if (inside_->connection->is_lost()) return status::failure;
    for (const std::uint32_t each : numbers) ids.push_back(id_of(inside_->connection->validity(), each));
    inside_->listed = std::move(numbers);
    inside_->ahead.clear();
    return ids.empty() ? status::no_messages : status::success;
}

status session::read(std::u16string_view id, part wanted, bool marks_as_read, message& found) {
    const std::scoped_lock guard(inside_->use);
    if (const status failed = inside_->connect(); failed != status::success) return failed;
    const auto uid = inside_->find(id);
    if (!uid) return status::failure;
    const auto got = wanted == part::envelope ? inside_->fetch_envelope(*uid) : inside_->fetch_whole(*uid);
    if (!got) return status::failure;
    message made;
    if (const status failed = read_message(*got->bytes, wanted, inside_->files, made);
        failed != status::success)
        return failed;
    made.date = local_date(got->date);
    made.is_unread = !got->has("\\Seen");
    const recipient self{recipient_class::originator, {}, inside_->profile.address};
    made.is_sent = !got->has("\\Draft") && same_name(made.originator.address, self.address);
    if (marks_as_read) inside_->ahead.erase(*uid);
    if (marks_as_read && made.is_unread &&
        !inside_->connection->ask("UID STORE " + std::to_string(*uid) + " +FLAGS.SILENT (\\Seen)").is_ok)
        return status::failure;
    inside_->known[id_of(inside_->connection->validity(), *uid)].insert(wanted);
    found = std::move(made);
    return status::success;
}

status session::save(std::u16string_view id, const message& changed) {
    const std::scoped_lock guard(inside_->use);
    if (const status failed = inside_->connect(); failed != status::success) return failed;
    fetched former;
    if (!id.empty()) {
        const auto uid = inside_->find(id);
        auto got = uid ? inside_->fetch_whole(*uid) : std::nullopt;
        if (!got) return status::failure;
        former = std::move(*got);
    }
    const std::u16string former_id = id_of(inside_->connection->validity(), former.uid);
    const std::set<part> readings = inside_->known[former_id];
    const former_message before{former.bytes ? std::string_view(*former.bytes) : "", readings};
    std::string bytes;
    const status written = write_message(changed, purpose::saving, inside_->profile, before, bytes);
    if (written != status::success) return written;
    std::string marks = "(";
    word_reader words(former.flags);
    while (const auto each = words.next()) {
        if (*each == "\\Recent") continue;  // only the server sets it
        if (marks.size() > 1) marks += ' ';
        marks += *each;
    }
    marks += ')';
    if (!former.date.empty()) marks.append(" \"").append(former.date).append("\"");
    std::u16string successor;
    if (const status failed = inside_->append(bytes, marks, successor); failed != status::success)
        return failed;
    if (id.empty()) return status::success;
    if (!successor.empty()) {
        inside_->successors[former_id] = successor;
        inside_->known[successor] = readings;
    }
    return inside_->remove(former.uid);
}

status session::remove(std::u16string_view id) {
    const std::scoped_lock guard(inside_->use);
    if (const status failed = inside_->connect(); failed != status::success) return failed;
    const auto uid = inside_->find(id);
    return uid ? inside_->remove(*uid) : status::failure;
}

status session::send(const message& wanted) {
    message sent = wanted;
    std::vector<std::string> addresses;
    for (recipient& each : sent.recipients) {
        if (each.kind == recipient_class::originator) continue;
        if (address_of(each).empty() && each.address.empty()) {
            const auto known = named_by(each.name, address_book(inside_->profile).all());
            if (known.size() == 1) each.address = known.front().address;
        }
        addresses.push_back(address_of(each));
        if (addresses.back().empty()) return status::unknown_recipient;
    }
    if (addresses.empty()) return status::unknown_recipient;
    std::string bytes;
    const status written = write_message(sent, purpose::sending, inside_->profile, {}, bytes);
    if (written != status::success) return written;
    return send_message(inside_->profile, inside_->password, inside_->seconds, addresses, bytes);
}

}  // namespace shr::mail

// Mail for scripts. While a mail session is logged on, its native part holds a session of shr/mail.h.
//
// Dialogs, and the waits for a server and for the desktop's mail program, run scripts, which may log the
// session off or destroy any object. So all of these are looked up again afterwards.
#include "services/mail.h"

#include "askserver.h"
#include "gui/maildialogs.h"
#include "mailrecords.h"
#include "objmgr/backing.h"
#include "objmgr/callscopes.h"
#include "sysfunc/nativepart.h"
#include "sysfunc/objectfields.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/services.h"

using namespace services;
using sysfunc::arguments;
using sysfunc::variable;

namespace {

namespace mail = shr::mail;
using outcome = mail::status;
using mail_session = system_type::mailsession;
using code = system_type::mailreturncode::item;

// Shared with a call that waits for the server, so that the session outlives the script's object there.
struct mail_part {
    std::shared_ptr<mail::session> session;
};

// Each function has codes of its own for some outcomes, and gives mailfailure for all others.
using outcomes = std::initializer_list<outcome>;

std::int16_t code_of(outcome found, outcomes told) {
    if (found == outcome::success) return code::mailsuccess;
    if (std::ranges::find(told, found) == told.end()) return code::mailfailure;
    switch (found) {
        case outcome::given_up: return code::mailcancelled;
        case outcome::logon_refused: return code::maillogonrefused;
        case outcome::too_many_sessions: return code::mailtoomanysessions;
        case outcome::too_many_files: return code::mailtoomanyfiles;
        case outcome::too_many_recipients: return code::mailtoomanyrecipients;
        case outcome::attachment_not_found: return code::mailattachmentnotfound;
        case outcome::unknown_recipient: return code::mailunknownrecipient;
        case outcome::no_messages: return code::mailnomoremessages;
        default: return code::mailfailure;
    }
}

// One call of a script function.
class mail_call {
  public:
    mail_call(COB_THIS* its_session, std::uint32_t count)
        : session(its_session),
          given(its_session, count),
          object_(its_session, its_session->current_object) {}

    // Returns null while the object is logged off.
    std::shared_ptr<mail::session> mail() const {
        if (!object_.exists() || !ob_get_longptr_field(session, object_, mail_session::field::session))
            return nullptr;
        return sysfunc::part_of<mail_part>(session, object_, mail_session::field::session)->session;
    }
    OB_OBJECT* object() const { return object_; }

    // Runs the work if the object is logged on, and gives the code of its outcome.
    template <class Work>
    std::uint32_t answer(const char16_t* name, outcomes told, const Work& work) const {
        return answer_any(name, told, [&] {
            const std::shared_ptr<mail::session> found = mail();
            return found ? work(*found) : outcome::failure;
        });
    }
    // Runs work that needs no mail session, and gives the code of its outcome.
    template <class Work>
    std::uint32_t answer_any(const char16_t* name, outcomes told, const Work& work) const {
        if (sysfunc::is_refused(session, name)) return 0;
        const bool is_null = given.has_null() || !object_;
        const std::int16_t result = is_null ? std::int16_t{code::mailfailure} : code_of(work(), told);
        const std::uint16_t null = is_null ? value_flag::null : 0;
        return sysfunc::give_plain(
            session, {static_cast<std::uint16_t>(result),
                      static_cast<std::uint16_t>(value_word::inline16 | value_flag::enumerated | null),
                      system_type::mailreturncode::id});
    }

    COB_THIS* const session;
    arguments given;

  private:
    objmgr::object_in_use object_;
};

// An earlier session is logged off only after the new one has been made.
outcome log_on(const mail_call& call, const mail::profile& profile, const std::u16string& password) {
    std::unique_ptr<mail::session> made;
    const outcome result =
        ask_server(call.session, [&] { return mail::session::log_on(profile, password, made); });
    if (result == outcome::success && call.object())
        sysfunc::parts_of<mail_part>(call.session)
            .make(call.session, call.object(), mail_session::field::session)
            .session = std::move(made);
    return result;
}

outcome log_on_by_dialog(const mail_call& call) {
    if (!gui::has_user()) return outcome::logon_refused;
    const std::vector<mail::profile> profiles = mail::profiles();
    if (profiles.empty()) return outcome::failure;
    std::optional<gui::mail_logon> given;
    for (;;) {
        given = gui::ask_for_mail_logon(GetActiveWindow(), profiles, given);
        if (!given) return outcome::given_up;
        const auto chosen = std::ranges::find(profiles, given->profile, &mail::profile::title);
        const outcome result = log_on(call, *chosen, given->password);
        if (result != outcome::logon_refused) return result;
    }
}

// Whether the user must complete the message. An empty originator, as in read drafts, is no recipient.
bool is_for_the_mail_program(const mail::message& message) {
    const auto first = std::ranges::find_if(message.recipients, [](const mail::recipient& each) {
        return each.kind != mail::recipient_class::originator || !each.name.empty() || !each.address.empty();
    });
    return first == message.recipients.end() || first->name.empty();
}

outcome compose(const mail::message& draft) {
    return mail::compose(draft, [](bool (*is_over)(void*), void* argument) {
        static_cast<void>(gui::run_messages_until(is_over, argument));  // a quit is handled by the outer loop
    });
}

// Lets the user choose when several people are known.
outcome choose(const std::vector<mail::recipient>& known, const gui::shown_address_book& shown,
               std::u16string_view text, mail::recipient& found) {
    const auto chosen =
        known.size() == 1 ? std::optional(known.front()) : gui::choose_person(GetActiveWindow(), shown, text);
    if (chosen) found = *chosen;
    return chosen ? outcome::success : outcome::given_up;
}

outcome resolve(const mail::profile& profile, std::u16string_view name, bool may_change,
                mail::recipient& found) {
    const mail::address_book book(profile);
    const std::vector<mail::recipient> known = mail::named_by(name, book.all());
    return known.empty() ? outcome::unknown_recipient : choose(known, {book, may_change}, name, found);
}

// A person known by name or address alone is looked up in the address book, or may get a new card.
outcome show_details(const mail::profile& profile, bool may_change, mail::recipient who) {
    const mail::address_book book(profile);
    if (who.contact.empty()) {
        const std::u16string text = who.address.empty() ? who.name : who.address;
        const std::vector<mail::recipient> known = mail::known_as(text, book.all());
        if (known.empty() && who.address.empty() && !may_change) return outcome::unknown_recipient;
        const outcome result =
            known.empty() ? outcome::success : choose(known, {book, may_change}, text, who);
        if (result != outcome::success) return result;
    }
    return gui::show_person(GetActiveWindow(), {book, may_change}, who) ? outcome::success
                                                                        : outcome::given_up;
}

}  // namespace

namespace backing {

// A session that nobody has logged off ends with its object.
const object_backing& mail_sessions() {
    static constexpr struct : object_backing {
        void ends(COB_THIS* session, OB_OBJECT* object) const override {
            if (ob_get_longptr_field(session, object, mail_session::field::session))
                sysfunc::parts_of<mail_part>(session).end(session, object, mail_session::field::session);
        }
    } of_mail_sessions;
    return of_mail_sessions;
}

}  // namespace backing

// The last argument is ignored: sessions are never shared.
OV_EXPORT std::uint32_t fnmailLogon(COB_THIS* session, std::uint32_t count) {
    mail_call call(session, count);
    const bool has_profile = call.given.next_type() == type_string;
    const std::u16string title(has_profile ? call.given.text() : u""),
        password(has_profile ? call.given.text() : u"");
    if (call.given.has_more()) call.given.enumerated();
    return call.answer_any(u"mailLogon",
                           {outcome::given_up, outcome::logon_refused, outcome::too_many_sessions}, [&] {
                               if (!has_profile) return log_on_by_dialog(call);
                               const auto profile = mail::find_profile(title);
                               return profile ? log_on(call, *profile, password) : outcome::failure;
                           });
}

OV_EXPORT std::uint32_t fnmailLogoff(COB_THIS* session, std::uint32_t count) {
    const mail_call call(session, count);
    return call.answer(u"mailLogoff", {}, [&](mail::session&) {
        sysfunc::parts_of<mail_part>(session).end(session, call.object(), mail_session::field::session);
        return outcome::success;
    });
}

OV_EXPORT std::uint32_t fnmailHandle(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"mailHandle")) return 0;
    const mail_call call(session, count);
    if (!call.mail()) return sysfunc::give_null(session, type_longptr);
    return sysfunc::give_number<type_longptr>(
        session, ob_get_longptr_field(session, call.object(), mail_session::field::session));
}

OV_EXPORT std::uint32_t fnmailGetMessages(COB_THIS* session, std::uint32_t count) {
    mail_call call(session, count);
    const std::u16string type(call.given.next_type() == type_string ? call.given.text() : u"");
    const bool only_unread = call.given.has_more() && call.given.enumerated();
    return call.answer(
        u"mailGetMessage", {outcome::given_up, outcome::no_messages}, [&](mail::session& mail) {
            std::vector<std::u16string> ids;
            const outcome result = ask_server(session, [&] { return mail.list(type, only_unread, ids); });
            if (call.object()) set_texts(session, call.object(), mail_session::field::messageids, ids);
            return result;
        });
}

OV_EXPORT std::uint32_t fnmailReadMessage(COB_THIS* session, std::uint32_t count) {
    mail_call call(session, count);
    const std::u16string id(call.given.text());
    const variable message = call.given.reference();
    const std::int16_t option = call.given.enumerated();
    const bool marks_as_read = call.given.enumerated();
    return call.answer(
        u"mailReadMessage", {outcome::too_many_files, outcome::too_many_recipients},
        [&](mail::session& mail) {
            const bool is_known = option > 0 && option <= system_type::mailreadoption::item::mailbodyasfile;
            const mail::part part = is_known ? static_cast<mail::part>(option) : mail::part::everything;
            const objmgr::object_in_use target(session, sysfunc::object_in(message));
            mail::message found;
            const outcome result =
                ask_server(session, [&] { return mail.read(id, part, marks_as_read, found); });
            if (result != outcome::success) return result;
            if (target.exists()) put_message(session, target, found);
            return target.exists() ? outcome::success : outcome::failure;
        });
}

OV_EXPORT std::uint32_t fnmailSaveMessage(COB_THIS* session, std::uint32_t count) {
    mail_call call(session, count);
    const std::u16string id(call.given.text());
    OB_OBJECT* const message = call.given.object();
    return call.answer(u"mailSaveMessage", {outcome::given_up}, [&](mail::session& mail) {
        const mail::message changed = message_in(session, message);
        return ask_server(session, [&] { return mail.save(id, changed); });
    });
}

OV_EXPORT std::uint32_t fnmailDeleteMessage(COB_THIS* session, std::uint32_t count) {
    mail_call call(session, count);
    const std::u16string id(call.given.text());
    return call.answer(u"mailDeleteMessage", {outcome::given_up}, [&](mail::session& mail) {
        return ask_server(session, [&] { return mail.remove(id); });
    });
}

OV_EXPORT std::uint32_t fnmailSend(COB_THIS* session, std::uint32_t count) {
    mail_call call(session, count);
    const bool has_message = call.given.has_more();
    OB_OBJECT* const message = has_message ? call.given.object() : nullptr;
    return call.answer(
        u"mailSend",
        {outcome::given_up, outcome::logon_refused, outcome::too_many_sessions, outcome::too_many_files,
         outcome::too_many_recipients, outcome::attachment_not_found, outcome::unknown_recipient},
        [&](mail::session& mail) {
            const mail::message sent = has_message ? message_in(session, message) : mail::message();
            if (is_for_the_mail_program(sent)) return compose(sent);
            return ask_server(session, [&] { return mail.send(sent); });
        });
}

OV_EXPORT std::uint32_t fnmailAddress(COB_THIS* session, std::uint32_t count) {
    mail_call call(session, count);
    const bool has_message = call.given.has_more();
    const variable message = has_message ? call.given.reference() : variable();
    return call.answer(u"mailAddress", {outcome::given_up}, [&](mail::session& mail) {
        if (!gui::has_user()) return outcome::failure;
        const mail::address_book book(mail.profile());
        if (!has_message) return gui::show_address_book(GetActiveWindow(), {book}), outcome::success;
        OB_OBJECT* const target = sysfunc::object_in(message);
        if (!target) return outcome::failure;
        const objmgr::object_in_use changed(session, target);
        std::vector<mail::recipient> recipients = message_in(session, changed).recipients;
        if (!gui::choose_recipients(GetActiveWindow(), {book}, recipients)) return outcome::given_up;
        if (changed.exists()) put_recipients(session, changed, recipients);
        return outcome::success;
    });
}

OV_EXPORT std::uint32_t fnmailRecipientDetails(COB_THIS* session, std::uint32_t count) {
    mail_call call(session, count);
    OB_OBJECT* const recipient = call.given.object();
    const bool may_change = call.given.has_more() && call.given.enumerated();
    return call.answer(u"mailRecipientDetails", {outcome::given_up, outcome::unknown_recipient},
                       [&](mail::session& mail) {
                           if (!gui::has_user()) return outcome::failure;
                           return show_details(mail.profile(), may_change, recipient_in(session, recipient));
                       });
}

OV_EXPORT std::uint32_t fnmailResolveRecipient(COB_THIS* session, std::uint32_t count) {
    mail_call call(session, count);
    const variable given = call.given.reference();
    const bool may_change = call.given.has_more() && call.given.enumerated();
    return call.answer(u"mailResolveRecipient", {outcome::given_up}, [&](mail::session& mail) {
        const objmgr::object_in_use structure(session, sysfunc::object_in(given));
        const bool is_structure = structure.exists();
        const std::u16string name = is_structure ? recipient_in(session, structure).name : given.text();
        mail::recipient found;
        const outcome result = resolve(mail.profile(), name, may_change, found);
        if (result != outcome::success) return result;
        if (structure.exists())
            put_recipient(session, structure, found);
        else if (!is_structure)
            given.set_text(found.name);
        return result;
    });
}

void FN_MailWithAttachment(const mail_caller* caller, HWND, const char16_t* path) {
    if (!caller || !caller->session || !caller->session->rtdata || !path) return;
    mail::message draft;
    draft.files = {{path, {}}};
    static_cast<void>(compose(draft));  // the caller gets no result
}

void FN_MailSetState(std::uint32_t state) {
    constexpr std::uint32_t idle_seconds = 60;
    if (!state) mail::session::rest(idle_seconds);
}

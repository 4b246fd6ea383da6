// The functions of the classes `sslserviceprovider` and `sslcallback`: certificates of connections.
//
// The settings hold for the whole process. The callback class that a script has set last decides on
// certificates, as long as its session lives, and only for connections of that session's thread.
#include <map>
#include <mutex>

#include "../host/plainservant.h"
#include "distrib/servedobjects.h"
#include "engine/routineexec.h"
#include "objmgr/attachments.h"
#include "objmgr/linker.h"
#include "objmgr/localsession.h"
#include "orboptions.h"
#include "session.h"
#include "shr/format.h"
#include "sysfunc/objectfields.h"
#include "systemtypes/remote.h"
#include "win/utf8.h"

using namespace sysfunc;

namespace appserver {

namespace {

enum outcome : std::int32_t {
    done = 0,
    unknown_property = -1,
    bad_value = -3,
    no_orb = -10,
    null_argument = -11
};
constexpr std::int32_t trusted_answer = 1, not_handled = 2;
constexpr long file_attribute = 1;  // an attribute for `getcredentialattribute`

constexpr char16_t callback_property[] = u"callbackimpl", user_data[] = u"userdata", pin[] = u"pin",
                   trusted[] = u"trustedcertificates", own[] = u"certificate",
                   callback_component[] = u"vade190.dll/ovsslcbpkg/ovsslcbpseudocomp";

// The CORBA object by which the callback class reads the certificate that it is asked about.
class shown_certificate {
  public:
    shown_certificate()
        : own_(orb::open_adapter()->add(std::make_shared<plain_servant>(
              "IDL:RbxSecurity/SSLSessionInfo:1.0",
              std::vector<plain_operation>{
                  {"_get_subject", 0, teller(&orb::peer_certificate::subject)},
                  {"_get_issuer", 0, teller(&orb::peer_certificate::issuer)},
                  {"_get_reason", 0, teller(&orb::peer_certificate::reason_text)}}))) {}
    ~shown_certificate() { orb::open_adapter()->remove(own_.get()); }

    orb::peer_certificate now;
    held_reference reference() const { return held_reference::copy_of(own_.get()); }

  private:
    std::function<orb::outcome(const plain_arguments&, plain_answer&)> teller(
        std::string orb::peer_certificate::*text) {
        return [this, text](const plain_arguments&, plain_answer& answer) {
            answer.give_text(now.*text);
            return orb::outcome();
        };
    }

    const held_reference own_;
};

std::mutex lock;
std::map<std::u16string, std::u16string> properties;  // the names are in lower case
std::uint32_t last_number;

// The callback class, kept with the session that has set it.
struct trust_callback {
    std::u16string class_name;
    std::u16string number;  // as the property `userdata` tells it
    std::unique_ptr<shown_certificate> shown;

    bool is_current() const {
        const std::scoped_lock scope(lock);
        return !number.empty() && properties[user_data] == number;
    }
    ~trust_callback() {
        const std::scoped_lock scope(lock);
        if (!number.empty() && properties[user_data] == number) properties[user_data] = u"ovsslcbimpl::dtor";
    }
};

// Keeps an object alive while this exists.
class held_object {
  public:
    held_object(COB_THIS* session, OB_OBJECT* object) : session_(session), object_(object) {
        if (object_) ob_insert_instance_ref(session_, object_, &object_);
    }
    ~held_object() {
        if (object_) ob_clear_instance_ref(session_, &object_);
    }
    held_object(const held_object&) = delete;
    held_object& operator=(const held_object&) = delete;
    OB_OBJECT* get() const { return object_; }

  private:
    COB_THIS* const session_;
    OB_OBJECT* object_;
};

using script_arguments = std::vector<value_record>;

// Calls a function of a new object of the callback class. `read` converts the result, or null when the class
// lacks the function. Without a callback class, and after an error of the script, returns an empty answer.
template <typename Read>
auto ask_script(const orb::peer_certificate& peer, const char16_t* function,
                const std::function<void(COB_THIS*, script_arguments&)>& add_arguments, const Read& read) {
    decltype(read(nullptr, nullptr)) answer{};
    COB_THIS* const session = rt_get_current_this();
    trust_callback* const callback = session ? session->attached->find<trust_callback>() : nullptr;
    if (!callback || !callback->is_current() || session->pending_exception) return answer;
    callback->shown->now = peer;
    OB_RUNTIME_CLASS* const proxy_class = ob_get_local_session(session)->getRuntimeClass(u"corbaobject");
    const slots::counted<component_session> calls(slots::make<component_session>(session));
    OB_OBJECT* made = nullptr;
    if (!proxy_class || !calls || !rt_create_obinst(session, callback->class_name.c_str(), &made))
        return answer;
    const held_object object(session, made),
        shown(session, calls->make_proxy(callback->shown->reference(), proxy_class));
    script_arguments given = {
        {reinterpret_cast<std::uint64_t>(shown.get()), value_word::heap, system_type::corbaobject::id}};
    add_arguments(session, given);
    const rt_call_target target{0, object.get(), target_object, 1};
    const bool has_run = rtRoutineExecByName(session, function, &target, given.data(),
                                             static_cast<std::uint32_t>(given.size()), 0, 1) == routine_ran;
    const expr_stack_slot* const told = has_run ? rtReturnValGet(session) : nullptr;
    auto read_answer = read(session, told ? &told->value : nullptr);
    rtReturnValFree(session);
    // After an error the answer stays empty, so the connection fails and its caller gets that failure.
    if (!distrib::take_script_error(session)) answer = std::move(read_answer);
    return answer;
}

class script_answers final : public orb::ssl_questions {
  public:
    bool trusts(const orb::peer_certificate& peer) override {
        const auto add = [&](COB_THIS*, script_arguments& given) { add_long(given, peer.reason); };
        return ask_script(peer, u"trustverify", add, [](COB_THIS* session, const value_record* told) {
            return told && ot_get_long_value(session, told) == trusted_answer;
        });
    }
    answer own_file(const orb::peer_certificate& peer, const std::vector<std::string>& signers) override {
        return ask_for_text(peer, u"getcredentialattribute", [&](COB_THIS* session, script_arguments& given) {
            add_long(given, file_attribute);
            add_texts(session, given, signers);
        });
    }
    answer own_name(const orb::peer_certificate& peer, const std::vector<std::string>& names) override {
        return ask_for_text(peer, u"getcertificatelabel", [&](COB_THIS* session, script_arguments& given) {
            add_texts(session, given, names);
        });
    }
    answer pin(const orb::peer_certificate& peer, bool again) override {
        return ask_for_text(peer, u"getpin", [&](COB_THIS*, script_arguments& given) {
            given.push_back({again, value_word::inline16, type_boolean});
        });
    }

  private:
    static void add_long(script_arguments& given, long number) {
        given.push_back({static_cast<std::uint32_t>(number), value_word::inline32, type_long});
    }
    static void add_texts(COB_THIS* session, script_arguments& given, const std::vector<std::string>& texts) {
        std::vector<std::u16string> wide;
        for (const std::string& each : texts) wide.push_back(win::from_utf8(each));
        given.push_back(
            {reinterpret_cast<std::uint64_t>(array_of_texts(session, wide)), value_word::array, type_string});
    }
    static answer ask_for_text(const orb::peer_certificate& peer, const char16_t* function,
                               const std::function<void(COB_THIS*, script_arguments&)>& add_arguments) {
        return ask_script(peer, function, add_arguments, [](COB_THIS* session, const value_record* told) {
            const void* const text = told && !told->is_null() ? ot_get_valptr(session, told) : nullptr;
            return answer(text ? win::to_utf8(static_cast<const char16_t*>(text)) : "");
        });
    }
};

outcome name_callback(COB_THIS* session, const std::u16string& class_name) {
    const OB_RUNTIME_CLASS* const its_class =
        ob_get_local_session(session)->getRuntimeClass(class_name.c_str());
    if (!its_class || !its_class->descends_from(system_type::sslcallback::id)) return bad_value;
    trust_callback& callback = session->attached->get<trust_callback>();
    if (!callback.shown) callback.shown = std::make_unique<shown_certificate>();
    callback.class_name = class_name;
    if (!orb::open_adapter()->set_ssl({.questions = std::make_shared<script_answers>()})) return no_orb;
    const std::scoped_lock scope(lock);
    callback.number = shr::format("OV80SSLCB:%08X", ++last_number);
    properties[user_data] = callback.number;
    properties[callback_property] = callback_component;
    return done;
}

outcome use_text(const std::u16string& name, const std::u16string& text) {
    orb::ssl_settings wanted;
    (name == own ? wanted.own_file : name == pin ? wanted.pin : wanted.trusted_file) = win::to_utf8(text);
    if (!orb::open_adapter()->set_ssl(wanted)) return bad_value;
    const std::scoped_lock scope(lock);
    if (name != pin) properties[name] = text;
    return done;
}

outcome set_property(COB_THIS* session, const std::u16string& name, const std::u16string& value) {
    if (!orb_options().start()) return no_orb;
    if (name == callback_property) return name_callback(session, value);
    if (name == own || name == trusted || name == pin) return use_text(name, value);
    if (name != user_data) return unknown_property;
    const std::scoped_lock scope(lock);
    properties[name] = value;
    return done;
}

// The PIN can't be read.
outcome find_property(const std::u16string& name, std::vector<std::u16string>& values) {
    constexpr std::u16string_view readable[] = {callback_property, user_data, own, trusted};
    if (std::ranges::find(readable, name) == std::end(readable)) return unknown_property;
    const std::scoped_lock scope(lock);
    if (const auto found = properties.find(name); found != properties.end()) values.push_back(found->second);
    return values.empty() ? bad_value : done;
}

std::uint32_t give_null_argument(COB_THIS* session) {
    return give_plain(session, {static_cast<std::uint32_t>(null_argument),
                                value_word::inline32 | value_flag::null, type_long});
}

// Answers for callback classes that lack the function.
std::uint32_t leave_text_unanswered(COB_THIS* session) {
    give_null(session, type_string);
    return 0;
}

}  // namespace

}  // namespace appserver

using namespace appserver;

OV_EXPORT std::uint32_t OVSSLSP_Create(COB_THIS* session, std::uint32_t) { return give_int(session, 0); }
OV_EXPORT std::uint32_t OVSSLSP_Destroy(COB_THIS* session, std::uint32_t) { return give_int(session, 0); }
OV_EXPORT std::uint32_t OVSSLCB_Create(COB_THIS* session, std::uint32_t) { return give_int(session, 0); }
OV_EXPORT std::uint32_t OVSSLCB_Destroy(COB_THIS* session, std::uint32_t) { return give_int(session, 0); }

OV_EXPORT std::uint32_t OVSSLSP_SetGlobalProperty(COB_THIS* session, std::uint32_t count) {
    if (count != 2) return 0;
    arguments given(session, count);
    const std::u16string name = shr::folded(given.text()), value(given.text());
    if (given.has_null()) return give_null_argument(session);
    return give_long(session, set_property(session, name, value));
}

OV_EXPORT std::uint32_t OVSSLSP_GetGlobalProperty(COB_THIS* session, std::uint32_t count) {
    if (count != 2) return 0;
    arguments given(session, count);
    const std::u16string name = shr::folded(given.text());
    const variable target = given.reference();
    if (given.has_null()) return give_null_argument(session);
    std::vector<std::u16string> values;
    const outcome found = find_property(name, values);
    target.set_texts(values);
    return give_long(session, found);
}

OV_EXPORT std::uint32_t OVSSLCB_GetCertLabels(COB_THIS* session, std::uint32_t) {
    return leave_text_unanswered(session);
}
OV_EXPORT std::uint32_t OVSSLCB_GetPin(COB_THIS* session, std::uint32_t) {
    return leave_text_unanswered(session);
}
OV_EXPORT std::uint32_t OVSSLCB_GetCredentialAttribute(COB_THIS* session, std::uint32_t) {
    return leave_text_unanswered(session);
}
OV_EXPORT std::uint32_t OVSSLCB_TrustVerify(COB_THIS* session, std::uint32_t) {
    give_long(session, not_handled);
    return 0;
}

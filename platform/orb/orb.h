// Calls objects of other programs by CORBA, and lets those programs call objects of this one.
//
// `open_adapter` gives the adapter for the network, a shared object that is loaded at its first use. Tests
// have one in memory, where calls reach servants of the same process (tests/memoryorb.h).
//
// Values are written and read one after the other, as IDL describes them: a struct as its members, a sequence
// as its count and its items, an array as its items alone, an `enum` as a `ulong`. Both sides must agree on
// them; nothing on the wire tells types. No exception crosses this interface: what a servant throws is told
// as `unknown`. All of it may be used from any thread.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace orb {

// Why a call failed. From 2 on these are the system exceptions, in the order of their numbers.
enum class failure : std::uint32_t {
    none,
    user_exception,
    bad_context,
    bad_inv_order,
    bad_param,
    bad_operation,  // the object has no such operation
    bad_typecode,
    comm_failure,  // the connection broke
    data_conversion,
    free_mem,
    imp_limit,
    internal,
    intf_repos,
    inv_flag,
    inv_ident,
    inv_objref,
    invalid_transaction,
    initialize,
    marshal,  // request or reply are not as expected
    no_implement,
    no_memory,
    no_resources,
    no_response,  // the time limit has passed
    no_permission,
    obj_adapter,
    object_not_exist,
    persist_store,
    transaction_required,
    transaction_rolledback,
    transient,  // no program answers at the address
    unknown,
};

struct outcome {
    failure status = failure::none;
    std::string exception_id = {};  // of a user exception, such as "IDL:Rbx/OVUserException:1.0"
    // The object may have done what the caller asked for, in whole or in part.
    bool may_have_run = true;

    explicit operator bool() const { return status == failure::none; }
};
// A call that was refused before it did anything.
inline outcome refused(failure why) { return {why, {}, false}; }

// A counted reference to an object, or 0. The receiver releases one that a function or a stream gives.
using handle = std::uint32_t;

// Texts are UTF-8. After the first failure, writing does nothing, and reading gives 0 and empty texts: it is
// enough to ask for `status` at the end, and before the values are used.
class stream {
  public:
    virtual ~stream() = default;

    virtual handle read_object() = 0;
    virtual void write_object(handle value) = 0;  // which stays the caller's
    virtual std::int16_t read_short() = 0;
    virtual void write_short(std::int16_t value) = 0;
    virtual std::uint16_t read_ushort() = 0;
    virtual void write_ushort(std::uint16_t value) = 0;
    virtual std::int32_t read_long() = 0;
    virtual void write_long(std::int32_t value) = 0;
    virtual std::uint32_t read_ulong() = 0;
    virtual void write_ulong(std::uint32_t value) = 0;
    virtual std::int64_t read_longlong() = 0;
    virtual void write_longlong(std::int64_t value) = 0;
    virtual float read_float() = 0;
    virtual void write_float(float value) = 0;
    virtual double read_double() = 0;
    virtual void write_double(double value) = 0;
    virtual bool read_boolean() = 0;
    virtual void write_boolean(bool value) = 0;
    virtual std::uint8_t read_octet() = 0;
    virtual void write_octet(std::uint8_t value) = 0;
    virtual std::string read_octets() = 0;  // a sequence of octets, with its count
    virtual void write_octets(std::string_view value) = 0;
    virtual char read_char() = 0;
    virtual void write_char(char value) = 0;  // fails with `data_conversion` beyond ASCII
    virtual std::string read_string() = 0;
    // Fails with `bad_param` for a text that has a zero.
    virtual void write_string(std::string_view value) = 0;

    // Reads the count of a sequence whose items take at least `item_size` bytes each. Fails with `marshal`
    // when fewer bytes are left. Parts of a long message may be missing yet, so let memory grow with the
    // items, and stop when `status` tells a failure.
    virtual std::uint32_t read_count(std::uint32_t item_size) = 0;
    void write_count(std::uint32_t count) { write_ulong(count); }

    failure status() const { return status_; }
    // Ends reading or writing. The caller gets the first reason in place of a reply.
    void fail(failure reason) {
        if (status_ == failure::none) status_ = reason;
    }
    // For a call that is refused with an answer: the rest of its arguments is skipped.
    void leave_rest() { leaves_rest_ = true; }
    bool leaves_rest() const { return leaves_rest_; }

  private:
    failure status_ = failure::none;
    bool leaves_rest_ = false;
};

// Writes the same values each time: it may be called more than once.
using writer = std::function<void(stream&)>;
// Reads all of the reply, while the call is open; or the members of the user exception that `outcome` names,
// which need not all be read. Must not run scripts or call other programs.
using reader = std::function<void(const outcome&, stream&)>;

// What travels beside the arguments, such as the transaction of a call. Numbers below 0x4F560000 belong to
// the standard, which has 0 for transactions; their data are written by `adapter::pack`.
struct service_context {
    std::uint32_t id = 0;
    std::string data = {};  // bytes
};

// The time limit for what servers answer quickly: logging in, finding and making objects. So no client waits
// for ever for a server that hangs.
inline constexpr std::chrono::minutes client_timeout(2);

struct request {
    std::string operation;  // of an attribute: "_get_NAME", "_set_NAME"
    writer arguments = {};  // `in` and `inout`, in their order
    reader reply = {};      // the result, then `out` and `inout`
    // Waits for no answer, and learns of no failure after sending. `arguments` may run on another thread.
    bool one_way = false;
    std::chrono::milliseconds time_limit{0};  // 0: that of the settings
    std::vector<service_context> contexts = {};
};

// Who calls. Valid during the call.
struct caller {
    std::string address;   // such as "giop:tcp:127.0.0.1:40112"; empty within the process
    std::string identity;  // from the certificate, over SSL
    std::vector<service_context> contexts;
    bool waits = true;  // for the answer
};

// One running call to a servant, on one thread from its beginning to its end. Several run at once, also to
// the same servant. The functions are called in this order; after a failure the next ones are left out.
class incoming_call {
  public:
    virtual ~incoming_call() = default;

    // The most bytes of arguments. More are refused before they take memory.
    virtual std::size_t most_arguments() const { return SIZE_MAX; }
    // Called when all arguments have arrived, so it never waits for the caller. It has to read all of them.
    virtual void read_arguments(stream& from) = 0;
    virtual outcome run() = 0;
    // Commits or undoes what the call has done. `known` is the result of `run`, or why its answer can't be
    // sent. Returns what the caller is told.
    virtual outcome settle(outcome known) { return known; }
    // Writes the result, then `inout` and `out`, or the members of a user exception. May be called again.
    virtual void write_reply(stream& to) const = 0;
};

// An object of this process that other programs may call.
class servant {
  public:
    virtual ~servant() = default;

    // Such as "IDL:orders/menu_card:1.0". It never changes.
    virtual std::string repository_id() const = 0;
    // Asked for interfaces besides `repository_id` and that of all objects.
    virtual bool is_a(std::string_view) const { return false; }
    // Null when there is no such operation.
    virtual std::unique_ptr<incoming_call> begin(std::string_view operation, const caller& from) = 0;
};

// The certificate at the other end.
struct peer_certificate {
    std::string subject, issuer;
    long reason = 0;  // why the certificate is not good: an X509_V_ERR_ number of OpenSSL
    std::string reason_text = {};
};

// Answers questions that come up while a connection is opened, on the thread that connects or is called.
class ssl_questions {
  public:
    virtual ~ssl_questions() = default;
    // Whether to go on although the certificate is not good.
    virtual bool trusts(const peer_certificate& peer) = 0;

    // The functions below are called when a server wants to know its client. Until the settings change, each
    // server gets the certificate that was chosen for it without further questions. No value gives the
    // connection up; an empty text goes on with what there is.
    using answer = std::optional<std::string>;
    // The file with our certificate, when the settings have none. `signers` are those that the server trusts.
    virtual answer own_file(const peer_certificate& peer, const std::vector<std::string>& signers) = 0;
    // Chooses a certificate in the folder; an empty text means the first one.
    virtual answer own_name(const peer_certificate& peer, const std::vector<std::string>& names) = 0;
    // The PIN of the key, when the settings have none that fits; `again` after a wrong one.
    virtual answer pin(const peer_certificate& peer, bool again) = 0;
};

// Settings with an empty text, or a null pointer, stay as they are.
struct ssl_settings {
    std::string trusted_file;  // certificates of the signers that are trusted, PEM
    // The own certificate with its key, PEM; or a folder of such files, whose names end with ".pem".
    std::string own_file;
    std::string pin;  // of the key
    // Without these, a peer with a bad certificate is refused, and the settings must have our own complete.
    std::shared_ptr<ssl_questions> questions = {};
};

// A process has one ORB. The first `start` counts for all.
struct settings {
    // HOST:PORT for calls to own objects; port 0 is any free one. Nothing listens before the first `add` or
    // `listens_at`.
    std::string listen = "127.0.0.1:0";
    std::string listen_ssl = {};              // a further address, with SSL; empty: none
    std::chrono::milliseconds time_limit{0};  // of calls; 0: none
    std::vector<std::string> options = {};    // of the ORB, such as "-ORBtraceLevel", "5"
};

// Names that an address may begin with, and the addresses that they stand for: "NameService" and
// "corbaloc::1.2@127.0.0.1:2809/NameService". Each log-in has its own.
using initial_references = std::vector<std::pair<std::string, std::string>>;

class adapter {
  public:
    virtual ~adapter() = default;

    // Starts the ORB. All other functions do so with the usual settings if it has not started. Fails with
    // `initialize` for options that the ORB does not know, and with `bad_inv_order` when it has started
    // before.
    virtual outcome start(const settings& wanted) = 0;
    // Changes the settings for new connections, at any time.
    virtual outcome set_ssl(const ssl_settings& wanted) = 0;

    // Finds the object at an address. Unless it is looked up in a name service, only the first call shows
    // whether it exists:
    //      IOR:...  corbaloc:...  corbaname:...   as CORBA has them
    //      iiop://HOST:PORT  iiops://HOST:PORT    the object "SessionManager" there, or another one: "/NAME"
    //      iiop://0:0                             in this process
    //      NAME                                   one of the initial references
    // `bad_param` for what is no address, `inv_objref` for an address that leads to no object.
    virtual outcome find(std::string_view address, handle& found, const initial_references& names = {}) = 0;
    // As "IOR:..."; empty for 0.
    virtual std::string address_of(handle object) = 0;

    // Returns the same handle, which then needs one more `release`.
    virtual handle duplicate(handle object) = 0;
    virtual void release(handle object) = 0;
    // Whether the object has this interface; asks it unless its reference tells. False without an answer.
    virtual outcome is_a(handle object, const std::string& repository_id, bool& answer) = 0;

    virtual outcome invoke(handle target, const request& call) = 0;

    // Makes an object that others can call. Without a name nobody can guess its reference; one with a name is
    // found at corbaloc::1.2@HOST:PORT/NAME. 0 when the name is taken, or the port.
    virtual handle add(std::shared_ptr<servant> made, const std::string& name = {}) = 0;
    // Later calls get `object_not_exist`; running ones come to their end, and the servant is released after
    // them. The handle still has to be released.
    virtual void remove(handle own) = 0;
    // Where own objects are called, HOST:PORT, after beginning to listen there. Empty when that fails, and
    // with `ssl` when the settings have no such address.
    virtual std::string listens_at(bool ssl = false) = 0;
    // Refuses new calls with `transient`, and returns when the running ones have ended, but does not wait for
    // callers that have sent half of a call, or never read their answer. Calls to other programs go on.
    virtual void stop_serving() = 0;

    // Values as bytes that tell their own order: an "encapsulation", as service contexts hold them.
    virtual std::string pack(const writer& values) = 0;
    virtual failure unpack(std::string_view packed, const std::function<void(stream&)>& values) = 0;
};

// Null on a machine without the ORB.
adapter* open_adapter();
// Replaces the adapter, for tests. Null brings back the machine's own.
void use_adapter(adapter* other);

}  // namespace orb

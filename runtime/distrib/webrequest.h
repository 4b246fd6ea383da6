// Requests of web gateways. Each names a class and one of its public functions, which returns a text or a
// blob. A blob may come in parts: the function is called again until it returns an empty one. The arguments
// are texts, by name or in order; the gateway's own go before those of the user.
//
// A request holds the names of class and function, then the user's arguments and the gateway's, each as a
// count with names and values. A reply holds a byte for its kind, then the text or the blob.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "conversation.h"
#include "shr/database.h"
#include "values/value.h"

struct ob_prototype_argument;
struct ob_prototype_slot;

namespace distrib {

class web_arguments {
  public:
    // Writes a trace line with this message and the count, and one for each argument.
    void read(message_reader& body, connection_trace& trace, std::uint16_t message);
    // Return all values of an argument, null when there is none. When an argument came without a name,
    // next_or_by_name() ignores the names and returns one after the other.
    const std::vector<std::u16string>* by_name(std::u16string_view name) const;
    const std::vector<std::u16string>* next_or_by_name(std::u16string_view name);
    void start_again() { next_ = 0; }

  private:
    std::vector<std::vector<std::u16string>> all_;  // the values of each argument
    std::map<std::u16string, std::size_t> places_;  // a hash table could be slowed by chosen names
    bool has_unnamed_ = false;
    std::size_t next_ = 0;
};

class web_request {
  public:
    web_request(conversation& from, std::uint32_t sequence) : from_(from), sequence_(sequence) {}

    [[nodiscard]] failure read(message_reader& body);
    // Returns false after a failure, which the gateway knows. The last answer waits for finish().
    bool run(COB_THIS* session);
    // Sends the last part of the answer, or an error if the databases have refused the request's work.
    void finish(const shr::db::outcome& kept);
    // Sends an error. In its text, %1 stands for the function and %2 for the class; a script's error text
    // comes last.
    void refuse(std::u16string_view why, std::u16string_view reason = {});

  private:
    struct method {
        ob_group* group;
        const ob_prototype_slot* found;
    };

    // The holder is empty when a script has destroyed the object.
    bool call(COB_THIS* session, const value_record& holder, const method& called);
    bool run_once(COB_THIS* session, const value_record& holder, const method& called);
    // Returns false after a failure, which the gateway has been told.
    bool end(COB_THIS* session, value_record& holder);
    // Returns false when the gateway has gone.
    bool send(message_pointer reply, std::uint16_t traced, std::u16string_view more);
    value_record argument(COB_THIS* session, const ob_group* group, const ob_prototype_argument& parameter);

    conversation& from_;
    const std::uint32_t sequence_;
    std::u16string class_name_, method_name_;
    web_arguments user_, gateway_;
    message_pointer last_reply_;
    std::uint16_t last_trace_ = 0;
};

}  // namespace distrib

// Requests of web gateways. Each names a class and one of its public functions, which gives a text or, in as
// many calls as it likes, a blob. Its arguments come as texts, by name or in their order; those of the
// gateway itself go before those of the user.
//
// The body has class, function, and twice a count with so many names and values. A reply has a byte that says
// what it is, then the text or the blob.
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
    // The trace gets a line with this message, and one for each argument.
    void read(message_reader& body, connection_trace& trace, std::uint16_t message);
    // All values that came with the name; null without one. When some came without a name, all are handed out
    // one after the other.
    const std::vector<std::u16string>* by_name(std::u16string_view name) const;
    const std::vector<std::u16string>* next_or_by_name(std::u16string_view name);
    void start_again() { next_ = 0; }

  private:
    std::vector<std::vector<std::u16string>> all_;  // the values of each argument
    std::map<std::u16string, std::size_t> places_;  // by name; nobody can make it slow, as a hash table
    bool has_unnamed_ = false;
    std::size_t next_ = 0;
};

class web_request {
  public:
    web_request(conversation& from, std::uint32_t sequence) : from_(from), sequence_(sequence) {}

    [[nodiscard]] failure read(message_reader& body);
    // False when something went wrong, which has been told. The last answer waits for finish().
    bool run(COB_THIS* session);
    // Success is told when what the request has led to counts.
    void finish(const shr::db::outcome& kept);
    // %1 in the text is the name of the function, %2 that of the class. What a script has said stands behind
    // it.
    void refuse(std::u16string_view why, std::u16string_view reason = {});

  private:
    struct method {
        ob_group* group;
        const ob_prototype_slot* found;
    };

    // The holder is empty when a script has destroyed the object.
    bool call(COB_THIS* session, const value_record& holder, const method& called);
    bool run_once(COB_THIS* session, const value_record& holder, const method& called);
    // False when that has failed, which has been told.
    bool run_posted(COB_THIS* session);
    // False when the gateway has gone.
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

/*
 * Compiles a set of entries that may use each other, given in any order. The first stage compiles
 * only declarations, repeatedly, which also finds an order that works; the second compiles the
 * entries fully in that order. Mistakes are recognised by the message list of the session's
 * compiler context, so that context must be open before the call.
 */
#include "devtools/compiletogether.h"

#include "compilerlibrary.h"
#include "objmgr/compilermessages.h"
#include "objmgr/editing.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/names.h"

namespace {

using add_message = void(compiler_context* context, const char16_t* entry, std::uint32_t line,
                         std::uint32_t number, const char16_t* text);
constinit devtools::compiler_function<add_message> cm_add_message(u"cm_add_message");

std::size_t count_messages(COB_THIS* session) {
    std::size_t count = 0;
    for (const compiler_message* each = session->compiler->messages; each; each = each->next) ++count;
    return count;
}
std::size_t take_messages(COB_THIS* session) {
    std::size_t count = count_messages(session);
    devtools::forget_compiler_errors(session);
    return count;
}

bool declare(COB_THIS* session, const char16_t* library, const std::u16string& entry) {
    return devtools::compile_one(session, library, entry.c_str(), compile_declarations) == compiled;
}

// Returns the ancestor of the first global type in the source; empty for none.
std::u16string ancestor_in(const std::u16string& source) {
    constexpr std::u16string_view before = u" from ";
    // In "global type w_b from w_a", followed by a line break, " from " is at 15, so the name
    // starts at 21 and ends before 24: "w_a". Without "global type " the inner search gives npos,
    // and so does the outer one.
    const std::size_t from = source.find(before, source.find(u"global type "));
    if (from == source.npos) return {};
    const std::size_t start = from + before.size();
    return std::u16string(objmgr::without_namespace(
        std::u16string_view(source).substr(start, source.find_first_of(u" \t\r\n", start) - start)));
}

// Puts each entry behind its ancestors, as far as a quick look at the sources finds them.
std::vector<std::u16string> in_order(COB_THIS* session, const char16_t* library,
                                     const std::vector<std::u16string>& entries) {
    const libraries::open_library opened = libraries::open(library, SHR_LIB_READ);
    objmgr::name_map<std::size_t> places;
    for (std::size_t i = 0; i < entries.size(); ++i)
        places.emplace(objmgr::without_namespace(objmgr::name_part(entries[i])), i);
    std::vector<std::u16string> ordered;
    std::vector<bool> is_taken(entries.size());
    // Follows the ancestors from entry to entry and appends the row reversed. With C from B, B
    // from A, and A given in this order, the first row is C, B, A, which gives A, B, C; the other
    // two rows are empty. An ancestor that is already taken ends the row, and so does a circle of
    // ancestors.
    for (std::size_t i = 0; i < entries.size(); ++i) {
        std::vector<std::u16string> row;
        for (std::size_t next = i; !is_taken[next];) {
            is_taken[next] = true;
            row.push_back(entries[next]);
            const shr::heap_owner source(session->heap,
                                         ob_get_source_entry_name(session, entries[next].c_str()));
            if (!source) break;
            const auto ancestor = places.find(ancestor_in(libraries::text_of(opened.get(), source.get())));
            if (ancestor != places.end()) next = ancestor->second;
        }
        ordered.insert(ordered.end(), row.rbegin(), row.rend());
    }
    return ordered;
}

// Declares all entries, and sorts `all` accordingly. Returns those with mistakes, without their messages.
std::vector<std::u16string> declare_all(COB_THIS* session, const char16_t* library,
                                        std::vector<std::u16string>& all) {
    std::vector<std::u16string> given = std::exchange(all, {}), waiting = in_order(session, library, given);
    // An entry can fail just because something it uses isn't declared yet, so the passes go on
    // until one declares nothing more. The added 1 makes the first pass run.
    for (std::size_t before = waiting.size() + 1; before != waiting.size();) {
        before = waiting.size();
        std::erase_if(waiting, [&](const std::u16string& each) {
            bool is_declared = declare(session, library, each);
            if (is_declared) all.push_back(each);
            return is_declared;
        });
    }
    std::size_t before = take_messages(session) ? SIZE_MAX : 0;
    // All are declared now, but messages came up on the way, perhaps only because of the order. So
    // all are declared again while the number of messages falls: after 5, 2 and 2 the entries of
    // the last round count as faulty, after 5 and 0 none does.
    while (before && waiting.empty()) {
        std::vector<std::u16string> faulty;
        std::size_t told = 0;
        for (const std::u16string& each : all) {
            declare(session, library, each);
            std::size_t own = take_messages(session);
            if (own) faulty.push_back(each);
            told += own;
        }
        if (told >= before) waiting = std::move(faulty);
        before = told;
    }
    // Filtering `given` returns the faulty entries in the caller's order.
    std::erase_if(
        given, [&](const std::u16string& each) { return std::ranges::find(waiting, each) == waiting.end(); });
    return given;
}

// Goes on after a failure, so that one run tells the mistakes of all these entries.
bool compile_all_of(COB_THIS* session, const char16_t* library, const std::vector<std::u16string>& entries) {
    bool all_compiled = true;
    for (const std::u16string& each : entries) {
        const std::size_t told = count_messages(session);
        if (devtools::compile_one(session, library, each.c_str(), compile_all) == compiled) continue;
        all_compiled = false;
        if (count_messages(session) != told) continue;
        // No message tells why. As the library is a draft in memory, the entry's group must be too large to
        // be stored.
        shr::heap_owner source(session->heap, ob_get_source_entry_name(session, each.c_str()));
        devtools::tell_compiler_error(session, compile_error::not_stored, source.get());
    }
    return all_compiled;
}

}  // namespace

// `declare_all` reorders `entries` before the second `compile_all_of` reads it, and leaves out
// those that it couldn't declare; the first one compiles these. If that fails, the rest isn't
// compiled. There is no early return, so groups and kept names are released after a failure too.
bool devtools::compile_together(COB_THIS* session, const char16_t* library,
                                std::vector<std::u16string> entries, bool are_declared) {
    objmgr::keep_entry_names(session, true);
    // Entries with mistakes in their declarations come first: they would cause messages in others.
    const bool all_compiled =
        (are_declared || compile_all_of(session, library, declare_all(session, library, entries))) &&
        compile_all_of(session, library, entries);
    ob_clear_unlocked_groups(session);
    objmgr::keep_entry_names(session, false);
    return all_compiled;
}

// Hands over the fields but not the link to a next message. Without an open context the message is
// dropped.
void devtools::hand_on(const compiler_message& message, COB_THIS* session) {
    add_message* add = session->compiler ? cm_add_message.find(session) : nullptr;
    if (add) add(session->compiler, message.entry, message.line, message.number, message.text);
}

// The library entry that holds a group's properties, little-endian and without gaps:
//
//   constant pool     every name and value
//   classes           a count, then for each: id (2 bytes), properties, routines, fields
//   routines          a count, then for each: id (2 bytes), properties, arguments
//   fields, arguments a count, then for each: id (4 bytes), properties
//   properties        a count, then for each the offsets of name and value in the pool
//
// Counts and offsets have 4 bytes. A damaged entry is refused as a whole.
#include "dumpoutput.h"
#include "groups.h"
#include "objmgr/companions.h"
#include "objmgr/properties.h"
#include "objmgr/tracecategories.h"
#include "tables/section.h"

using namespace objmgr;

namespace {

// Reads the tree of properties depth first, with one overload of read per kind of entry. The first
// failure goes up through all levels as false and leaves a partly filled tree, which
// read_group_properties frees.
class property_reader {
  public:
    property_reader(COB_THIS* session, ob_conpool* pool) : session_(session), pool_(pool), reader_(session) {}

    bool read(ob_group_properties& properties) {
        return read(properties.classes, [&](std::uint32_t count) {
            trace("Read group properties (%s) : %d entries\n", properties.group->name(), count);
        });
    }

  private:
    template <typename Number>
    bool take(Number& number) {
        // Counts the bytes before it reads them, so a failed read is counted too.
        count_section(session_, io_group, sizeof number);
        return reader_.read(number);
    }
    template <typename... Arguments>
    void trace(const char* format, Arguments... arguments) {
        trace_line(session_, trace::properties, format, arguments...);
    }

    // Reads a count and then that many entries. No room is reserved from the count, so one that is
    // too large costs nothing beyond the entries read before a take fails.
    template <typename Entry, typename Announce>
    bool read(ob_property_entries<Entry>& entries, Announce announce) {
        std::uint32_t count;
        if (!take(count)) return false;
        announce(count);
        const dump_indent level({session_, trace::properties});
        while (count-- > 0) {
            // The type of the entry's id sets how many bytes are taken, so changing it would
            // change the stored format.
            decltype(Entry::id) id;
            // The entry is in the list before its content is read, so a half-read one has an owner
            // and is freed with the rest.
            if (!take(id) || !read(*entries.emplace_back(std::make_unique<Entry>(id, pool_)))) return false;
        }
        return true;
    }

    bool read(ob_class_properties& entry) {
        std::uint32_t id = entry.id;
        trace("Read class properties (class id:%d)\n", id);
        // The operands run from left to right, which is the stored order: own properties,
        // routines, fields. It must match the order in which property_writer writes a class.
        return read(entry.properties) &&
               read(entry.routines,
                    [&](std::uint32_t count) {
                        trace("Read routine properties (class id:%d) : %d routine props\n", id, count);
                    }) &&
               read(entry.fields, [&](std::uint32_t count) {
                   trace("Read field properties   (class id:%d) : %d field props\n", id, count);
               });
    }
    bool read(ob_routine_properties& entry) {
        trace("Read routine properties (vtableID:%d)\n", std::uint32_t{entry.id});
        return read(entry.properties) && read(entry.arguments, [](std::uint32_t) {});
    }
    // Reads the properties of a field, or of an argument.
    bool read(ob_field_properties& entry) {
        trace("Read field properties (field id:%d)\n", entry.id);
        return read(entry.properties);
    }
    bool read(OB_PROPERTY_LIST& list) {
        std::uint32_t count;
        if (!take(count)) return false;
        while (count-- > 0) {
            OB_PROPERTY_LIST::item item;
            // One take reads both offsets. They are checked against the pool before anything looks
            // up the text, as the trace below, find and the iterator use them unchecked.
            if (!take(item) || !pool_->holds_text(item.name) || !pool_->holds_text(item.value)) return false;
            trace("Read property: '%s' = '%s'\n", pool_->text(item.name), pool_->text(item.value));
            list.items.push_back(item);
        }
        return true;
    }

    COB_THIS* session_;
    ob_conpool* pool_;
    entry_reader reader_;
};

// Writes the same tree that property_reader reads, level by level and in the same order; a change
// to one needs the same change to the other. Stops at the first record that can't be written.
class property_writer {
  public:
    explicit property_writer(COB_THIS* session) : session_(session) {}

    // The constant pool must already be written, since the reader expects it before this count.
    template <typename Entry>
    bool write(const ob_property_entries<Entry>& entries) {
        const dump_indent level({session_, trace::properties});
        if (!put(count(entries))) return false;
        for (const auto& entry : entries)
            if (!put(entry->id) || !write(*entry)) return false;
        return true;
    }

  private:
    template <typename Items>
    static std::uint32_t count(const Items& items) {
        // Sizes are stored in 4 bytes, so size_t is cut to that on every platform.
        return static_cast<std::uint32_t>(items.size());
    }
    template <typename Record>
    bool put(const Record& record) {
        return write_record(session_, record) == 0;
    }
    template <typename... Numbers>
    void trace(const char* format, Numbers... numbers) {
        // The format strings use %d, so sizes are cut to 32 bits before they go through the
        // variable arguments.
        trace_line(session_, trace::properties, format, static_cast<std::uint32_t>(numbers)...);
    }

    bool write(const ob_class_properties& entry) {
        trace("Write class properties (class id:%d)\n", entry.id);
        if (!write(entry.properties)) return false;
        trace("Write routine properties (class id:%d) : %d routine props\n", entry.id, entry.routines.size());
        if (!write(entry.routines)) return false;
        trace("Write field properties   (class id:%d) : %d field props\n", entry.id, entry.fields.size());
        return write(entry.fields);
    }
    bool write(const ob_routine_properties& entry) {
        trace("Write routine properties (vtableID:%d)\n", entry.id);
        if (!write(entry.properties)) return false;
        trace("Write routine arg properties (vtableID:%d) : %d arg properties\n", entry.id,
              entry.arguments.size());
        return write(entry.arguments);
    }
    bool write(const ob_field_properties& entry) {
        trace("Write field properties (field id:%d)\n", entry.id);
        return write(entry.properties);
    }
    bool write(const OB_PROPERTY_LIST& list) {
        for (const OB_PROPERTY_LIST::item& item : list.items)
            trace_line(session_, trace::properties, "Write property: '%s' = '%s'\n",
                       list.pool->text(item.name), list.pool->text(item.value));
        // The items go out as one block. The reader takes them one by one, which fits because an
        // item is just its two offsets.
        return put(count(list.items)) && write_records(session_, list.items.data(), count(list.items)) == 0;
    }

    COB_THIS* session_;
};

// Returns null when the properties can't be read now, so that the next call tries again.
ob_group_properties* find_properties(COB_THIS* session, ob_group* group) {
    stored_place place = place_of_entry(session, group);
    // Without a stored place there is nothing to read later either, so this answer is final,
    // unlike null.
    if (place.library.empty()) return no_property_list;
    library_aside aside(session);
    if (std::uint32_t failure = ob_open_lib_for_read(session, place.library.c_str())) {
        trace_line(session, trace::io, "Error %d opening library %s\n", failure, place.library.c_str());
        return nullptr;
    }
    ob_group_properties* found = nullptr;
    // From here on the library is open, so no path returns before ob_close_lib below.
    std::uint32_t failure = ob_open_entry_for_read(session, companions_of(place.entry).properties.c_str());
    if (failure == 0) {
        found = objmgr::read_group_properties(session, group);
        if (!found) trace_line(session, trace::io, "Damaged properties of %s\n", place.entry.c_str());
        // Closed for damaged properties as well, since the entry was opened in both cases.
        ob_close_entry(session);
    } else if (failure == group_absent) {
        // An absent entry is a lasting answer that the group may remember. Any other failure
        // leaves found null, so nothing is remembered.
        found = no_property_list;
    }
    ob_close_lib(session);
    return found;
}

}  // namespace

// The entry must be open for reading and at its start. The pool comes first in it, and must be
// complete before the lists, whose offsets are checked against it.
ob_group_properties* objmgr::read_group_properties(COB_THIS* session, ob_group* group) {
    ob_conpool* pool = ob_const_read(session, 10, group->subpool, true);
    if (!pool) return nullptr;
    auto* properties = new ob_group_properties{group, pool, {}};
    if (property_reader(session, pool).read(*properties)) return properties;
    // The group doesn't point to this list yet, so freeing it leaves the group's own pointer
    // alone.
    ob_free_group_property_list(properties);
    return nullptr;
}

// The group's pointer has three states: null until a search has given an answer, no_property_list
// when there are none, otherwise the list. Callers get null for the first two. When two sessions
// search at once, the first to set the pointer wins; the other frees its own list, and the failed
// exchange puts the winner's into known, so both return the same one.
ob_group_properties* objmgr::load_group_properties(COB_THIS* session, ob_group* group) {
    ob_group_properties* known = group->properties;
    if (!known) {
        ob_group_properties* found = find_properties(session, group);
        if (!found) return nullptr;
        // Another session may have been quicker.
        if (group->properties.compare_exchange_strong(known, found))
            known = found;
        else if (found != no_property_list)
            ob_free_group_property_list(found);
    }
    return known == no_property_list ? nullptr : known;
}

ob_status ob_write_group_properties(ob_group_properties* properties, COB_THIS* session) {
    trace_line(session, trace::properties, "Write group properties (%s) : %d class entries\n",
               properties->group->name(), static_cast<std::uint32_t>(properties->classes.size()));
    // A result other than 0 is a failure, and the lists are then not written, as their offsets
    // mean nothing without the pool.
    if (ob_const_write(session, properties->pool)) return status::fail;
    return property_writer(session).write(properties->classes) ? status::ok : status::fail;
}

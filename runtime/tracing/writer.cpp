/*
 * Streams a recorded session to disk: first a header with empty counts, then one record per
 * activity, then the tables of groups and libraries, and at last the header again, now with the
 * counts and offsets. Activities arrive through take, which also keeps a stack of the open ones so
 * that leave_all can write their exits. The writes share the position place_ and the flag
 * is_sound_; after one failed write nothing more goes to the file, though place_ still advances.
 * leave_all must run before finish, since finish puts the tables behind the records and closes the
 * file.
 */
#include "writer.h"

#include "objmgr/group.h"
#include "objmgr/librarylist.h"

using namespace tracing;

namespace {

// The view points into value itself. A temporary argument lives until the end of the full
// expression, which is long enough for the write calls below.
template <typename T>
std::string_view bytes_of(const T& value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

// Collects the numbers of a record, to write them at once.
class packed_bytes {
  public:
    template <typename T>
    void add(T value) {
        std::memcpy(bytes_ + size_, &value, sizeof value);
        size_ += sizeof value;
    }
    operator std::string_view() const { return {bytes_, size_}; }

  private:
    // All fields of one record must fit into these 24 bytes; they lie next to each other without
    // padding.
    char bytes_[24];
    std::size_t size_ = 0;
};

}  // namespace

trace_writer::trace_writer(COB_THIS* session, win::file file, std::uint32_t timer)
    : activity_recorder(timer), file_(std::move(file), shr::buffered_file::use::alone) {
    trace_magic.copy(header_.magic, std::size(header_.magic));
    trace_version.copy(header_.version, std::size(header_.version));
    // A longer name is cut off without a terminator; a shorter one is followed by the zeros of
    // header_{}.
    objmgr::application_name(session).copy(header_.application, std::size(header_.application));
    header_.timer = timer;
    write(bytes_of(header_));
}

bool trace_writer::take(const told_activity& what) {
    // Set before the room check, so the exits from leave_all carry the time of a refused activity
    // too.
    last_time_ = what.time;
    // With the default room, 16 MiB of the 32-bit offsets stay free. Refusing comes before any
    // writing, so the file ends with a whole record.
    if (place_ + what.text.size() * sizeof(char16_t) >= room) return false;
    write(what);
    // Exits of activities that were entered before the section have no entry in it.
    if (what.when == moment::entry)
        open_.push_back(what);
    else if (what.when == moment::exit && what.kind == activity::section)
        open_.clear();
    else if (what.when == moment::exit && !open_.empty() && open_.back().kind != activity::section)
        open_.pop_back();
    return is_sound_;
}

void trace_writer::write(const told_activity& what) {
    packed_bytes record;
    record.add(static_cast<std::uint8_t>(what.kind));
    record.add(static_cast<std::uint8_t>(what.when));
    // Without a timer the time is left out altogether, so the layout of a record depends on
    // header_.timer.
    if (timer_ != system_type::timerkind::item::timernone) record.add(what.time);
    for (std::uint32_t i = 0; i < value_count(what.kind); ++i) record.add(what.values[i]);
    write(record);
    if (has_text(what.kind, what.when)) write_text(what.text);
    ++header_.activity_count;
}

void trace_writer::write_text(std::u16string_view text) {
    write(bytes_of(static_cast<std::uint32_t>(text.size())));
    write({reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)});
}

void trace_writer::write_tables(COB_THIS* session) {
    header_.groups_at = static_cast<std::uint32_t>(place_);
    header_.group_limit = session->group_table_size;
    for (std::uint32_t id = 0; id < session->group_table_size; ++id) {
        const ob_group_slot& slot = session->group_table[id];
        // Empty slots are skipped, so every entry carries its id, and group_count can be smaller
        // than group_limit.
        if (!slot.entry_name) continue;
        packed_bytes group;
        group.add(static_cast<std::uint16_t>(id));
        group.add(slot.modified);
        write(group);
        write_text(slot.entry_name);
        ++header_.group_count;
    }
    header_.libraries_at = static_cast<std::uint32_t>(place_);
    const std::vector<std::u16string> libraries = objmgr::libraries_of(session);
    header_.library_count = static_cast<std::uint32_t>(libraries.size());
    for (const std::u16string& each : libraries) write_text(each);
}

bool trace_writer::finish(COB_THIS* session) {
    if (is_sound_) {
        write_tables(session);
        header_.recording_time = recording_time();
        header_.ticks_per_second = ticks_per_second();
        // The header is replaced in place at offset 0. If a table could not be written, this is
        // skipped and the first header is not replaced.
        is_sound_ = is_sound_ && file_.seek(0, FILE_BEGIN, 0, 0) == 0 && file_.write(bytes_of(header_));
    }
    // close stands first, so the file is closed even after a failed write.
    return file_.close() && is_sound_;
}

void trace_writer::leave_all() {
    // Goes from the innermost activity outwards, so the exits nest properly. The stored entry
    // itself is turned into its exit and keeps its kind and values.
    for (; !open_.empty(); open_.pop_back()) {
        told_activity& left = open_.back();
        left.when = moment::exit;
        left.time = last_time_;
        left.text = {};
        write(left);
    }
}

trace_writer* tracing::trace_of(COB_THIS* session) { return dynamic_cast<trace_writer*>(session->recorder); }

// A file that has reached its largest size is completed; one that can't be written stays as it is.
void tracing::break_trace(COB_THIS* session) {
    // Taken out of the session first, so nothing below finds this recorder there; it is deleted on
    // return, whatever its class.
    std::unique_ptr<activity_recorder> broken(std::exchange(session->recorder, nullptr));
    engine::choose_activities(session, 0);
    if (auto* writer = dynamic_cast<trace_writer*>(broken.get())) {
        writer->leave_all();
        (void)writer->finish(session);
    }
}

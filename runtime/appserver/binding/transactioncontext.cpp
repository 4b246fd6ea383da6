/*
 * Turns a transaction's identity into a PropagationContext and back, accepting only a single,
 * unnested transaction whose format number is own_format. values() builds one recording, which
 * packed() replays into a stream; unpack() gives such bytes to read(), so values() and read() must
 * keep the same order of fields.
 */
#include "transactioncontext.h"

namespace appserver {

namespace {

constexpr std::int32_t own_format = 0x4F56;
constexpr std::uint32_t smallest_identity = 20, no_value = 0;  // no_value: the type of an empty `any`

}  // namespace

recording transaction_identity::values() const {
    recording all;
    all.add<&orb::stream::write_ulong>(time_limit);
    all.add_object(coordinator.get());
    all.add_object(terminator.get());
    all.add<&orb::stream::write_long>(own_format);
    // Sent as 0, and skipped unseen by read().
    all.add<&orb::stream::write_long>(std::int32_t{0});
    all.add_bytes<&orb::stream::write_octets>(id);
    all.add_count(0);
    all.add<&orb::stream::write_ulong>(no_value);
    return all;
}

std::optional<transaction_identity> transaction_identity::read(orb::stream& from) {
    transaction_identity told;
    told.time_limit = from.read_ulong();
    told.coordinator = held_reference(from.read_object());
    told.terminator = held_reference(from.read_object());
    const std::int32_t format = from.read_long();
    from.read_long();
    told.id = from.read_octets();
    // The order of the operands is the order of the data: the count of parents, then the type of
    // the `any`. The status comes last, to cover the reads before it.
    const bool is_whole = from.read_count(smallest_identity) == 0 && from.read_ulong() == no_value &&
                          from.status() == orb::failure::none;
    if (!is_whole || format != own_format) return {};
    return told;
}

std::string transaction_identity::packed() const {
    const recording all = values();
    return orb::open_adapter()->pack([&](orb::stream& to) { all(to); });
}

std::optional<transaction_identity> transaction_identity::unpack(std::string_view packed) {
    std::optional<transaction_identity> told;
    const orb::failure failed =
        orb::open_adapter()->unpack(packed, [&](orb::stream& from) { told = read(from); });
    // A failure outweighs an identity that read() has already stored.
    if (failed != orb::failure::none) told.reset();
    return told;
}

}  // namespace appserver

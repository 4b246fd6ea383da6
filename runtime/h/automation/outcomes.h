// Results of work with other components, as numbers that hosts know and users may read.
//
// The text of a number stands in the message table: that of -4076 under 10076, that of -6247 under 11247,
// that of 6003 under 12003.
#pragma once

#include <cstdint>
#include <string_view>

namespace automation {

enum class [[nodiscard]] outcome : std::int32_t{
    ok = 0, cancelled = 1,  // cancelled by the user

    // The thread's use of components.
    thread_unused = -4004, no_memory = -4006,

    // Calls by name. Reading and writing properties have numbers of their own.
    no_dispatcher = -4072, no_record = -4074, no_list_box = -4075, not_connected = -4076,
    method_name_missing = -4077, method_unknown = -4078, method_failed = -4079,
    argument_unfit = -4080,  // nothing was called
    written_name_missing = -4081, written_name_unknown = -4082, writing_failed = -4083,
    read_name_missing = -4085, read_name_unknown = -4086, reading_failed = -4087,
    wrong_written_subscripts = -4129, wrong_written_type = -4130, wrong_read_subscripts = -4131,
    wrong_argument_count = -4132, wrong_argument_type = -4133,

    // Connecting.
    belongs_to_control = -4102, new_class_unknown = -4116, object_not_made = -4117,
    new_object_without_members = -4118, class_unknown = -4119, file_object_not_made = -4120,
    object_without_members = -4121, not_running = -4122, bad_file_name = -4123, file_not_opened = -4124,
    no_files = -4125,  // the object can't load files
    no_class_names = -4127, no_remote_calls = -4164, no_server_name = -4169, half_an_object = -4170,
    access_denied = -4171, server_unavailable = -4180, other_not_connected = -4181, no_object_given = -4182,
    no_automation_object = -4183, no_transaction = -4184, not_in_transaction = -4185,
    members_unavailable = -6101, object_without_identity = -6111, file_not_loaded = -6122, no_pointer = -6195,

    // What controls hold.
    no_control = -4008, nothing_to_embed = -4033, no_compound_file = -4057, storage_not_open = -4059,
    storage_closed = -4071, no_such_file = -4094, no_link_source = -4095, other_storage_closed = -4099,
    bad_member_name = -4100, unknown_class = -4101, no_object = -4105, verb_failed = -4110,
    no_place_for_verb = -4109, no_verbs = -4108, no_part = -4107, verb_not_run = -4106, still_at_work = -4149,
    file_not_read = -4126, file_not_written = -4187, no_document = -6027, not_saved = -6028,
    member_not_opened = -6031, storage_not_opened = -6073, clipboard_not_set = -6059, member_not_made = -6065,
    copy_not_made = -6069, unknown_activation = -6055, object_not_held = -6077, no_object_in_data = -6130,
    data_not_taken = -6188, data_not_given = -6194, object_not_loaded = -6165, not_dragged = -6085,
    dialog_failed = -6004, class_id_unknown = -6142, interface_missing = -6141, not_declared = -6161,
    no_type_library = -4150, type_library_not_loaded = -4151, help_not_shown = -6119,
    type_name_unknown = -6123, object_not_created = -6197,

    // Values.
    type_unsupported = -6110,  // the type of a component's value
    value_unsupported = -6113,
    array_not_made = -6232,  // an array of the language
    component_array_not_made = -6236, wrong_dimensions = -6219, array_not_read = -6229,
    not_for_variable = -6247,

    // No failures.
    drag_cancelled = 4001, dragged_out = 4002,  // the object is in another control now

    // The object has no script for the event.
    no_external_exception_script = 6003, no_error_script = 6004};

constexpr bool is_failure(outcome number) { return static_cast<std::int32_t>(number) < 0; }

// Empty for a number without a text.
std::u16string_view text_of(outcome number);

// Hosts get two numbers in one: the outcome in the upper half, and what a script sees in the lower one.
constexpr std::uint32_t packed(outcome number, std::int16_t script_result) {
    if (number == outcome::ok) return 0;
    return static_cast<std::uint32_t>(number) << 16 | static_cast<std::uint16_t>(script_result);
}
struct unpacked {
    outcome number;
    std::int16_t script_result = 0;
};
// An outcome that is not packed comes back as it is.
constexpr unpacked take_apart(std::uint32_t told) {
    const auto upper = static_cast<std::int16_t>(told >> 16), lower = static_cast<std::int16_t>(told);
    if (upper == 0 || upper == -1) return {static_cast<outcome>(lower)};
    return {static_cast<outcome>(upper), lower};
}

}  // namespace automation

/*
 * Turns the outcome of a connection attempt into the small number that a script receives, 0 for
 * success and a negative number otherwise. Some outcomes share a number, so the script can't tell
 * them apart: an unknown class gives -2 on both paths.
 */
#pragma once

#include "automation/outcomes.h"

namespace automation {

// What scripts get for the outcome of connecting.
constexpr std::int16_t connect_result(outcome done) {
    switch (done) {
        case outcome::ok: return 0;
        case outcome::belongs_to_control: return -1;
        case outcome::new_class_unknown:
        case outcome::class_unknown: return -2;
        case outcome::object_not_made:
        case outcome::file_object_not_made: return -3;
        case outcome::new_object_without_members:
        case outcome::object_without_members: return -4;
        case outcome::not_running: return -5;
        case outcome::bad_file_name: return -6;
        case outcome::file_not_opened: return -7;
        case outcome::no_files: return -8;
        case outcome::no_remote_calls: return -10;
        case outcome::no_server_name: return -11;
        case outcome::half_an_object: return -12;
        case outcome::access_denied: return -13;
        case outcome::server_unavailable: return -14;
        case outcome::no_transaction: return -15;
        case outcome::not_in_transaction: return -16;
        // Takes in each outcome without a case of its own, so a newly added one reads as -9.
        default: return -9;
    }
}

}  // namespace automation

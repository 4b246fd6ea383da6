// Writes the slots that compiled programs know. Fails if one that is in the list already would move.
//
//     make_slot_list FOLDER-OF-DECLARATIONS LIST
//     make_slot_list FOLDER-OF-DECLARATIONS LIST check      fails when that would change the list
#include "files.h"
#include "slots.h"

using namespace classes;

int main(int count, char** arguments) {
    declarations all = read_system_types(arguments[1]);
    const auto numbered = number_classes(all);
    const std::string text = slot_list(numbered), stored = read_file(arguments[2]);
    check_slots(all, numbered, stored);
    if (int failure = report_mistakes(all, arguments[1])) return failure;
    if (count > 3) {
        const bool is_complete = text == stored;
        if (!is_complete) std::fprintf(stderr, "%s is out of date: build release slot_list\n", arguments[2]);
        return !is_complete;
    }
    std::ofstream(arguments[2], std::ios::binary) << text;
    return 0;
}

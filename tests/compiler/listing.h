// The p-code of a routine as text: an instruction a line, with its operand words.
#pragma once

#include "engine/pcode.h"
#include "objmgr/classes.h"
#include "sourceprogram.h"

inline std::string list_code(COB_THIS* session, ob_group* group, const char16_t* class_name,
                             const char16_t* function) {
    ob_class_id class_id = ob_type_reference(session, group, class_name);
    ob_group* holder = group;
    ob_class_entry* record = ob_get_class_entry(session, &holder, class_id);
    ob_index module = ob_looksym_reference(session, &record->prototype_names, function);
    if (module == no_index) return "none";
    std::uint16_t prototype = record->prototype_names.entry(module)->value.as_uint();
    std::uint32_t inherited;
    const ob_routine* routine =
        ob_fetch_routine(record, record->prototypes[prototype].routine_id, &inherited);
    std::string text;
    const ob_pcode_blk& code = *routine->pcode;
    for (std::uint32_t at = 0; at < code.code_bytes / 2;) {
        std::string name = value_texts::narrow(rt_pcode_name_index(code.code[at])).substr(3);
        for (char& each : name) each = static_cast<char>(std::tolower(static_cast<unsigned char>(each)));
        text += name;
        std::uint32_t words = rt_semfun_args_index(code.code[at++]);
        while (words--) text += " " + std::to_string(code.code[at++]);
        text += "\n";
    }
    return text;
}

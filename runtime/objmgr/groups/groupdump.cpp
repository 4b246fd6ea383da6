// Readable listings of groups, for those who look for faults in the compiler or the loader. They go to the
// session's text trace: the tables of a group in one category, its classes and their code in two others.
#include "dumpoutput.h"
#include "engine/pcode.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "shr/format.h"
#include "sysfunc/arguments.h"

using namespace objmgr;

namespace {

// The kind is the index into the names, so their order must follow the numbering of kind().
// Numbers past the end are caught: 1 gives "class", 3 gives "<unknown>".
const char* kind_of_symbol(const ob_glbsym_entry& symbol) {
    constexpr const char* names[] = {"variable", "class", "function"};
    return symbol.kind() < std::size(names) ? names[symbol.kind()] : "<unknown>";
}
const char* kind_of_type(const ob_class_entry& record) {
    constexpr const char* names[] = {"Class", "Enum", "Init_Source", "Indirect", "Var_Block", "Inherited"};
    const unsigned kind = record.header->kind();
    return kind < std::size(names) ? names[kind] : "<UNKNOWN!!!!>";
}
// Types 1 to 21 have names here. Type 0 and those from 22 on are shown as classes: 6 gives
// "STRING", 21 gives "BYTE", 22 gives "CLASS".
const char* kind_of_value(std::uint16_t type) {
    constexpr const char* names[] = {"",       "INT",    "LONG",     "FLOAT",  "DOUBLE", "DEC",
                                     "STRING", "BOOL",   "ANY",      "UINT",   "ULONG",  "BINARY",
                                     "DATE",   "TIME",   "DATETIME", "CURSOR", "PROC",   "BASIC",
                                     "CHAR",   "HANDLE", "LONGLONG", "BYTE"};
    return type && type < std::size(names) ? names[type] : "CLASS";
}

// Relies on entry() returning null for the first index past the end; that null ends the loop, so
// an empty table makes no call at all.
template <typename Call>
void for_each_entry(const ob_looksym& table, Call call) {
    for (std::uint32_t i = 0; const ob_lookup_entry* entry = table.entry(i); ++i) call(i, *entry);
}

// Writes the entries of a table, then its pool. With a label in `number`, adds the index of each entry.
void dump_names(const dump_output& output, const char* title, const ob_looksym& table, const char* pool_title,
                const char* number = nullptr) {
    output.title(title);
    // Holds until the function returns, so the pool is listed at the same depth as the entries.
    const dump_indent indent(output);
    for_each_entry(table, [&](std::uint32_t index, const ob_lookup_entry& entry) {
        // With the label "field id", the entry at index 3 ends in ", field id: 3"; without a label
        // nothing is added.
        const std::u16string numbered = number ? shr::format(", %S: %d", number, index) : u"";
        output.write("%S to %s%s\n", name_of_reference(entry), table.name(entry), numbered.c_str());
    });
    dump_pool(output, pool_title, table.pool);
}

void dump_types(const dump_output& output, const ob_group& group) {
    const ob_typedef& types = *group.types;
    output.title("Type symbol table");
    for_each_entry(types.type_names, [&](std::uint32_t index, const ob_lookup_entry& entry) {
        const char16_t* name = types.type_names.name(entry);
        // The index of a type name is also the index of its class record. Without a list of
        // records, or with an index beyond those used, the record is null and the entry is
        // reported as unused below.
        const ob_class_entry* record = types.descriptors && index < types.descriptors->used
                                           ? types.descriptors->records[index]
                                           : nullptr;
        if (!entry.is_declared()) return;
        // Tested before the record, since such an entry is shown by its value and not by a class.
        // Its index is printed with the top bit set: index 5 appears as (8005)*.
        if (entry.reference_kind() == 1)
            output.write("(%04x)* Indirect through %d for %s\n", index | 0x8000, entry.value.as_ulong(),
                         name);
        else if (!record || !record->header->is_in_use())
            output.write("(%04x) Unused class entry.\n", index);
        else
            output.write("(%x)  %s %S\n", std::uint32_t{record->header->class_id}, name,
                         kind_of_type(*record));
    });
    dump_pool(output, "typedef constant pool", types.name_pool);
    dump_pool(output, "typedef argument constant pool", types.prototype_pool, types.name_pool);
}

void dump_tables(const dump_output& output, const ob_group& group) {
    output.title("Global Symbols");
    // A group may have no symbol table; the test in the loop condition then leaves just the title.
    for (std::uint32_t i = 0; group.symbols && i < group.symbols->count; ++i) {
        const ob_glbsym_entry& symbol = group.symbols->entries[i];
        output.write("%S %S %s\n", symbol.is_declaration() ? "Global Declaration of" : "Global Reference to",
                     kind_of_symbol(symbol), group.pool->text(symbol.name_offset));
    }
    dump_names(output, "Shared Symbol Table", group.shared_variables, "Shared symbol table constant pool");
    dump_pool(output, "group constant pool", group.pool);
    dump_types(output, group);
}

// The prototype's kind picks the format, so the order of the forms must follow the numbering of
// the kinds. The two kinds whose form takes a number are dealt with first, because the last return
// passes a text. Kind 2 with the external name "abc.dll" gives "Dll(abc.dll) "; a form without a
// placeholder leaves the name out.
std::u16string external_part(const ob_group& group, const ob_prototype& prototype) {
    constexpr const char* forms[] = {"RoutId(%d) ", "",          "Dll(%s) ", "System(%d) ", "Rpc ",
                                     "SysDll(%s) ", "Hvpp(%s) ", ""};
    const char* form = forms[prototype.kind()];
    if (prototype.kind() == routine_script) return shr::format(form, std::uint32_t{prototype.routine_id});
    if (prototype.kind() == routine_definition)
        return shr::format(form, std::uint32_t{prototype.kind3_value});
    const ob_conpool& names = *group.types->name_pool;
    // An offset at which the pool holds no text gives an empty name, such as "Dll() ", instead of
    // a read at a wrong place.
    return shr::format(form,
                       names.holds_text(prototype.external_name) ? names.text(prototype.external_name) : u"");
}

void dump_prototype(const dump_output& output, const ob_group& group, const ob_class_entry& record,
                    std::uint32_t index) {
    const ob_prototype& prototype = record.prototypes[index];
    // The line is collected first and written by one call, as an argument of "%s\n"; percent signs
    // in names or signatures are therefore not taken for formats.
    std::u16string line = std::u16string(objmgr::name_of(&group, prototype)) + u" ";
    line += external_part(group, prototype);
    line += shr::format("vtab(%d) mod(%d) proto(%d) args(%d) ", std::uint32_t{prototype.slot},
                        std::uint32_t{prototype.module_index}, index, prototype.argument_count());
    if (prototype.is_event()) line += shr::format("eventID(%d) ", std::uint32_t{prototype.token});
    if (prototype.is_declared()) line += u"Local ";
    if (prototype.flags & ob_prototype::external_event) line += u"External ";
    const ob_conpool& signatures = *group.types->prototype_pool;
    // Without a signature in the pool the line ends after the flags.
    if (signatures.holds_text(prototype.signature)) line += signatures.text(prototype.signature);
    output.write("%s\n", line.c_str());
}

void dump_source(const dump_output& output, const ob_routine& routine) {
    output.write("Source code:\n");
    // The length decides, not the pointer: a routine of length 0 is listed as "Empty" and its
    // source is not touched.
    output.write("%s\n", routine.source_length ? routine.source : u"Empty");
}

void dump_routines(const dump_output& output, const ob_group& group, const ob_class_entry& record) {
    output.title("Routines");
    const dump_indent indent(output);
    for (std::uint32_t i = 0; record.routines && i < record.routines->count; ++i) {
        const ob_routine& routine = record.routines->routines[i];
        // Must come before the next line, where the key becomes an index into the prototypes. With
        // a prototype_count of 4, keys 0 to 3 are listed and a routine with key 4 is passed over.
        if (routine.header->state != 1 || routine.header->key >= record.ext->prototype_count) continue;
        const ob_prototype& prototype = record.prototypes[routine.header->key];
        output.write("%s routId(%d) protoId(%d) modId(%d)\n", objmgr::name_of(&group, prototype), i,
                     std::uint32_t{routine.header->key}, std::uint32_t{prototype.module_index});
        // Code has a category of its own. Testing it here saves putting together a long listing
        // that nobody has asked for; the line naming the routine has been written by then.
        if (!shr_trace_category_on(output.session()->trace, trace::dumped_code)) continue;
        const dump_output code(output.session(), trace::dumped_code);
        const dump_indent deeper(output);
        dump_source(code, routine);
        dump_code(code, routine, routine.pcode);
    }
}

// The record must have its ext, which is used without a test; dump_type_details makes sure of
// that.
void dump_class(const dump_output& output, const ob_group& group, const ob_class_entry& record,
                const char16_t* name) {
    const ob_class_ext& ext = *record.ext;
    output.write("Class %s  Super(%x) Nested(%x) %S\n", name, std::uint32_t{ext.ancestor},
                 std::uint32_t{ext.outer_class},
                 record.header->is_autoinstantiated() ? "Autoinstantiate" : "");
    const dump_indent indent(output);
    output.write("Num instance Image\t: %d\n", std::uint32_t{ext.image_length});
    output.write("Num vtab routs\t\t: %d\n", std::uint32_t{ext.vtable_count});
    output.write("Num prototypes\t\t: %d\n", std::uint32_t{ext.prototype_count});
    output.write("Num functions\t\t: %d\n", std::uint32_t{ext.function_count});
    output.write("Num events\t\t\t: %d\n", std::uint32_t{ext.event_count});
    output.title("Instance Image");
    {
        const dump_indent deeper(output);
        // A class without an instance image lists nothing here, even if image_length is not 0.
        for (std::uint32_t i = 0; record.instance_image && i < ext.image_length; ++i)
            output.write("%i: %S\n", i, kind_of_value(record.instance_image[i].type));
    }
    dump_names(output, "Fields", record.fields, "Field symbol table constant pool", "field id");
    dump_names(output, "Modules", record.prototype_names, "Module symbol table constant pool", "module id");
    output.title("Prototypes");
    {
        const dump_indent deeper(output);
        for (std::uint32_t i = 0; record.prototypes && i < ext.prototype_count; ++i)
            dump_prototype(output, group, record, i);
    }
    dump_routines(output, group, record);
}

void dump_type_details(const dump_output& output, const ob_group& group) {
    output.title("Type details");
    for (const ob_class_entry* record : *group.types->descriptors) {
        const ob_lookup_entry* entry = group.type_entry(record->header->class_id);
        // Records that are not in use, and those whose class id leads to no type entry, have no
        // name to show and are left out.
        if (!record->header->is_in_use() || !entry) continue;
        const char16_t* name = group.types->type_names.name(*entry);
        // Only classes with an ext have the details that dump_class needs. Other kinds, and
        // classes without one, get a single line with kind and name.
        if (record->header->kind() == kind_class && record->ext)
            dump_class(output, group, *record, name);
        else
            output.write("%S %s\n", kind_of_type(*record), name);
    }
}

}  // namespace

// The reference kind is itself the index, so the order of the names carries the meaning: 0 is
// direct, 1 global, 2 and 3 are arguments.
const char* objmgr::name_of_reference(const ob_lookup_entry& entry) {
    constexpr const char* names[] = {"Direct reference", "Global reference", "Argument reference",
                                     "Argument reference (read-only)"};
    return names[entry.reference_kind()];
}

// The block is passed separately from the routine, so that ob_dump_routine can list code other
// than routine.pcode. With a null block the symbols and constants are still listed, and the
// listing ends there.
void objmgr::dump_code(const dump_output& output, const ob_routine& routine, const ob_pcode_blk* block) {
    dump_names(output, "Routine Symbol Table", routine.locals, "Routine symbol table constant pool");
    dump_pool(output, "Routine Local Constant Pool", routine.pool);
    if (!block) return;
    const ob_pcode_blk& code = *block;
    output.write("Line Table: (%d)\n", code.table_count);
    for (std::uint32_t i = 0; i < code.table_count; ++i) {
        const dump_indent indent(output);
        output.write("Line %d @%03u\n", std::uint32_t{code.table[i].line},
                     std::uint32_t{code.table[i].offset});
    }
    output.write("Max Stack %u.\n", std::uint32_t{code.stack_depth});
    // Positions count 16-bit words, while the offsets printed count bytes. An instruction at word
    // 3 with two operands is shown as @006; the next one starts at word 6 and is shown as @012.
    for (std::uint32_t at = 0, count = code.code_bytes / 2; at < count;) {
        const std::uint16_t number = code.code[at];
        // The number is the index for both the operand count and the name below. For an unknown
        // one the length is not known either, so the start of the next instruction cannot be found
        // and the listing stops.
        if (number >= opcode_count)
            return output.write("(dumpRoutine) bad opcode: %u at offset: %u.\n", std::uint32_t{number},
                                at * 2);
        // Operands are cut to the words that are left. With 10 words in all, an instruction at
        // word 8 that claims 3 operands is shown with min(3, 1) = 1, and the loop then ends at 10.
        // The subtraction cannot wrap, because at is below count here.
        const std::uint32_t words = std::min(rt_semfun_args_index(number), count - at - 1);
        std::u16string line = shr::format("@%03u (%s", at * 2, rt_pcode_name_index(number));
        for (std::uint32_t i = 1; i <= words; ++i)
            line += shr::format(" %d", std::uint32_t{code.code[at + i]});
        output.write("%s), opcode: %u\n", line.c_str(), std::uint32_t{number});
        at += 1 + words;
    }
}

// The category is the caller's choice, and no routine is skipped by its state, unlike in
// dump_routines. The routine's key must be a valid index into the prototypes of the class.
void ob_dump_routine(COB_THIS* session, ob_group* group, ob_class_entry* record, ob_routine* routine,
                     ob_pcode_blk* code, std::uint32_t category) {
    const dump_output output(session, category);
    const ob_lookup_entry* entry = group->type_entry(record->header->class_id);
    const ob_prototype& prototype = record->prototypes[routine->header->key];
    // Kept in a string because the closing line repeats it. A class without a type entry is shown
    // with an empty name before the "::".
    const std::u16string title = shr::format("%S %s::%s()", prototype.is_event() ? "Event" : "Function",
                                             entry ? group->types->type_names.name(*entry) : u"",
                                             objmgr::plain_name(group, prototype));
    output.write("%s\n", title.c_str());
    {
        const dump_indent indent(output);
        dump_source(output, *routine);
        dump_code(output, *routine, code);
    }
    output.write("End of %s\n", title.c_str());
}

void ob_dump_group(COB_THIS* session, ob_group* group) {
    const dump_output output(session, trace::dumped_tables);
    // The library may be null, as may the group's entry name; both are then printed as empty text.
    const char16_t* library = ob_get_group_lib(session, group->id);
    output.write("Group %s(%s): %d\n", group->entry_name ? group->entry_name : u"", library ? library : u"",
                 std::uint32_t{group->id});
    if (!shr_trace_category_on(session->trace, trace::dumped_classes)) return;
    const dump_indent indent(output);
    dump_tables(output, *group);
    // The details go to an output of their own category; this temporary lasts until the call has
    // finished.
    dump_type_details(dump_output(session, trace::dumped_classes), *group);
}

// Dumps a group for a script: at level 0 its tables, at 1 also its classes, at 2 their code too.
OV_EXPORT std::uint32_t ob_extern_dump_group(COB_THIS* session, std::uint32_t count) {
    // The order is that of the levels, since the loop below enables the entries from 0 up to the
    // level.
    constexpr std::uint32_t categories[] = {trace::dumped_tables, trace::dumped_classes, trace::dumped_code};
    sysfunc::arguments given(session, count);
    const std::u16string entry(given.text());
    const std::int32_t level = given.has_more() ? given.long_number() : 0;
    // Levels outside the range are brought into it: -5 acts as 0 and enables one category, 7 acts
    // as 2 and enables all three. A missing second argument also means 0.
    for (std::int32_t i = 0; i <= std::clamp(level, 0, 2); ++i)
        shr_trace_category_enable(session->trace, categories[i]);
    // An entry that is not found dumps nothing, but the categories are still switched off and the
    // script gets 0 all the same.
    if (ob_group* group = ob_loader_find_group(session, entry.c_str())) ob_dump_group(session, group);
    for (const std::uint32_t category : categories) shr_trace_category_disable(session->trace, category);
    return sysfunc::give_long(session, 0);
}

#include "signatures.h"

#include "objmgr/loader.h"

namespace quillon {

value_type result_of(unit& unit, ob_group* group, const ob_prototype& prototype) {
    return {promote(unit, group, prototype.return_type),
            (prototype.flags & ob_prototype::returns_array) != 0};
}

std::vector<declared_parameter> parameters_of(unit& unit, ob_group* group, const ob_prototype& prototype) {
    std::vector<declared_parameter> parameters;
    for (unsigned i = 0; i < prototype.argument_count(); ++i) {
        // Looked up anew for each argument, since promote() may move the pools.
        ob_prototype_argument argument = objmgr::arguments_of(group, prototype)[i];
        std::span<const ob_array_bound> kept;
        if (argument.is_array() && argument.bounds)
            kept = keep_bounds(
                unit, *reinterpret_cast<const ob_arraydef*>(group->types->name_pool->item(argument.bounds)));
        parameters.push_back(
            {nullptr, {promote(unit, group, argument.type), argument.is_array(), 0, kept}, argument.mode()});
    }
    return parameters;
}

std::vector<declared_parameter> named_parameters(unit& unit, ob_group* group, const ob_prototype& prototype) {
    std::vector<declared_parameter> parameters = parameters_of(unit, group, prototype);
    const ob_prototype_argument* argument = objmgr::arguments_of(group, prototype);
    for (declared_parameter& each : parameters) {
        unsigned places = argument->flags >> 3 & no_places;
        if (each.type.code == type_decimal && places != no_places &&
            group != unit.session->system_typedef_group)
            each.type.detail = static_cast<std::uint8_t>(places + 1);
        std::u16string_view word =
            argument->name == no_offset ? u"" : group->types->name_pool->text(argument->name);
        if (!word.empty()) each.word = unit.names.find(word.substr(0, word.find(u'[')));
        ++argument;
    }
    return parameters;
}

std::u16string text_of(unit& unit, std::span<const declared_parameter> parameters) {
    std::u16string text = u"(";
    for (const declared_parameter& each : parameters) {
        if (text.size() > 1) text += u", ";
        if (each.mode == pass_variable) return text + u"...)";
        if (each.mode == pass_reference) text += u"ref ";
        if (each.mode == pass_readonly) text += u"readonly ";
        std::u16string type = text_of(unit, each.type);
        if (each.word)
            type.insert(std::min(type.find(u'['), type.size()), u" " + std::u16string(each.word->text));
        text += type;
    }
    return text + u")";
}

std::vector<found_routine> routines_named(unit& unit, ob_class_hndl of_class, const name* word,
                                          bool is_event) {
    std::vector<found_routine> found;
    ob_group* own = find_group(unit.session, group_of(of_class));
    ob_group* holder = own;
    const ob_class_entry* record = ob_get_class_entry(unit.session, &holder, class_of(of_class));
    for (std::uint16_t slot = 0; record && slot < record->ext->vtable_count; ++slot) {
        ob_group* group = own;
        ob_class_id class_id = class_of(of_class);
        const ob_prototype_slot* each = ob_get_prototype(unit.session, &group, &class_id, slot);
        if (each && each->prototype->is_event() == is_event &&
            objmgr::plain_name(group, *each->prototype) == word->text)
            found.push_back({group, each->prototype});
    }
    return found;
}

}  // namespace quillon

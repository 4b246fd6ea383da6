/*
 * Builds the names under which operations are called from the prototypes of routines, and
 * recognizes arguments that only return a value. Names are put together from the plain name, a
 * prefix for events and the mangled signature.
 */
#include "operations.h"

#include "objmgr/prototypes.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace appserver {

std::string mangled(std::u16string_view signature) {
    std::u16string text;
    for (const char16_t unit : signature) switch (unit) {
            case u'.': text += u"__C"; break;
            case u'[':
            case u']': text += u"__"; break;
            case u',': text += u'_'; break;
            default: text += unit;
        }
    return win::to_utf8(text);
}

// An event "clicked" becomes "OVEVT_clicked", which keeps it apart from a function of that name.
std::string plain_operation_name(const ob_called_routine& routine) {
    const std::string name = win::to_utf8(objmgr::plain_name(routine.group, routine.prototype()));
    return routine.prototype().is_event() ? "OVEVT_" + name : name;
}

// "get" with the signature "IS" becomes "get__IS".
std::string operation_name(const ob_called_routine& routine, std::u16string_view signature) {
    return plain_operation_name(routine) + "__" + mangled(signature);
}

std::string operation_name(const ob_called_routine& routine) {
    return operation_name(routine, routine.group->types->prototype_pool->text(routine.prototype().signature));
}

std::string alias_of(const ob_called_routine& routine) {
    const std::uint32_t alias = routine.prototype().alias;
    return alias == no_offset ? std::string() : win::to_utf8(routine.group->types->name_pool->text(alias));
}

bool is_out(const ob_called_routine& routine, const ob_prototype_argument& argument) {
    constexpr std::u16string_view mark = u"__out";
    if (argument.mode() != pass_reference || argument.name == no_offset) return false;
    std::u16string_view name = routine.group->types->name_pool->text(argument.name);
    // Array bounds belong to the name in the pool: "rows__out[5]" has to be cut to "rows__out"
    // before its ending is compared.
    name = name.substr(0, name.find(u'['));
    // A name that consists of the mark alone doesn't count.
    return name.size() > mark.size() && shr::same_name(name.substr(name.size() - mark.size()), mark);
}

}  // namespace appserver

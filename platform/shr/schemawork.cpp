#include "shr/schemawork.h"

#include "shr/xmlreader.h"

namespace shr::xml {

std::int64_t work_of_schema(std::string_view bytes) {
    std::int64_t work = 0, parts = 0, optional = 0;
    int depth = 0, type = 0;  // the depth of the type or group that is being read
    reader from(bytes, type_name::passed_over);
    for (piece each; (each = from.next()) != piece::end && each != piece::mistake;) {
        if (each == piece::element) {
            ++depth;
            const std::string& name = from.name();
            if (depth == 1 && name != "schema") return 0;
            if (!type && (name == "complexType" || name == "group")) type = depth;
            parts += name == "element" || name == "any" || name == "group";
            optional += from.attribute("minOccurs") == "0";
        } else if (each == piece::element_end && depth-- == type) {
            work += optional * optional * optional + 2 * parts * parts;
            type = 0;
            parts = optional = 0;
        }
    }
    return work;
}

}  // namespace shr::xml

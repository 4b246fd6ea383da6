// Tabular results that extensions give to scripts, and read.
#include "extension/resultsets.h"

#include "accessors.h"
#include "extensionsession.h"
#include "objmgr/backing.h"
#include "objmgr/linker.h"
#include "sysfunc/nativepart.h"
#include "systemtypes/gridlet.h"

namespace {

constexpr std::uint32_t field = system_type::resultset::field::nativeresultset,
                        adapter_field = system_type::adoresultset::field::adapter;

using adapter = slots::counted<IOV_ResultSet>;  // the native part of an adoresultset

// The class is compared before the field is asked for, because the field number means something
// only in that class.
value_record* place_in(COB_THIS* session, OB_OBJECT* object) {
    value_record* place = nullptr;
    const bool is_result =
        object && ob_get_obinst_system_class(session, object) == system_type::resultset::id;
    return is_result && object->getFieldAddress(field, &place) >= 0 ? place : nullptr;
}

}  // namespace

// The pointer comes without a reference of its own. Whoever keeps it longer than the object holds
// the result must add one.
IOV_ResultSet* extension::result_set_of(COB_THIS* session, OB_OBJECT* object) {
    if (!object || object->isRemote()) return nullptr;
    if (ob_get_obinst_system_class(session, object) == system_type::adoresultset::id) {
        const auto* const held = sysfunc::part_of<adapter>(session, object, adapter_field);
        return held ? held->get() : nullptr;
    }
    const value_record* place = place_in(session, object);
    return place && !place->is_null() ? place->pointer<IOV_ResultSet>() : nullptr;
}

// Sets `underlying`, so that the object never ends without a call of ends(), which releases the result.
OB_OBJECT* extension::make_result_set(COB_THIS* session, IOV_ResultSet* result) {
    OB_OBJECT* made = nullptr;
    // A missing result is refused before anything is made, so no empty object is left behind.
    if (!result || !ob_instantiate_system_object(session, system_type::resultset::id, &made)) return nullptr;
    value_record* place = place_in(session, made);
    place->set_pointer(result);
    // While this flag is set, result_set_of takes the field as empty, whatever pointer it has.
    place->flags &= ~value_flag::null;
    made->underlying = result;
    // This reference belongs to the object and is the one that ends() releases. The caller keeps
    // its own.
    result->AddRef();
    return made;
}

// The part takes over the reference that the caller moves in, so none is added here.
void extension::hold_result(COB_THIS* session, OB_OBJECT* object, slots::counted<IOV_ResultSet> result) {
    sysfunc::parts_of<adapter>(session).make(session, object, adapter_field) = std::move(result);
}

// Ends the part that hold_result filled, and with it the reference to the result.
OV_EXPORT std::uint32_t OVADO_Destroy_Object(COB_THIS* session, std::uint32_t) {
    return sysfunc::end_part<adapter>(session, adapter_field);
}

namespace backing {

// The backing has no state, so a single constant serves all result objects.
const object_backing& result_sets() {
    static constexpr struct : object_backing {
        void ends(COB_THIS* session, OB_OBJECT* object) const override {
            IOV_ResultSet* held = extension::result_set_of(session, object);
            if (!held) return;
            // The pointer is cleared before the release, so that nothing can reach the result
            // through the object while it ends, and a second call finds nothing to release.
            place_in(session, object)->set_pointer(static_cast<void*>(nullptr));
            // The field is cleared only if it still names this result. Another value there is left
            // alone.
            if (object->underlying == held) object->underlying = nullptr;
            held->Release();
        }
    } of_result_sets;
    return of_result_sets;
}

}  // namespace backing

OVObject COV_Session::CreateResultSet(IOV_ResultSetAccessor* accessor) {
    // This reference ends with the function, while the object made from the result has added its
    // own. Without a result, null passes through both calls below.
    const slots::counted<IOV_ResultSet> result = extension::result_of(accessor);
    return own(extension::make_result_set(session, result.get()));
}

// The extension has to give the accessor back through ReleaseResultSetAccessor. An object without
// a result gives null.
IOV_ResultSetAccessor* COV_Session::GetResultSetAccessor(OVObject result_set) {
    return extension::accessor_of(extension::result_set_of(session, result_set));
}
void COV_Session::ReleaseResultSetAccessor(IOV_ResultSetAccessor* accessor) {
    if (accessor) accessor->Release();
}

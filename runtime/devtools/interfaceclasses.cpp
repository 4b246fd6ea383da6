// Classes that stand for others: proxies, through which another program reaches an object, and interfaces.
#include <cstring>

#include "devtools/sources.h"
#include "interopdefinitions.h"
#include "interopstring.h"
#include "membertext.h"
#include "objmgr/classes.h"
#include "objmgr/editing.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/slots.h"
#include "systemtypes/base.h"

namespace {

constexpr char16_t line_end[] = u"\r\n";

class class_writer {
  public:
    class_writer(COB_THIS* session, ob_class_hndl handle)
        : session_(session), group_(find_group(session, group_of(handle))), class_id_(class_of(handle)) {
        record_ = group_ && ob_class_indirect(session, &group_, &class_id_) == 1
                      ? ob_get_class_entry(session, &group_, class_id_)
                      : nullptr;
        if (record_ && !record_->ext) record_ = nullptr;
    }
    explicit operator bool() const { return record_ != nullptr; }

    std::u16string name() const { return ob_class_name(session_, class_handle(group_->id, class_id_)); }

    std::u16string proxy(const std::u16string& its_name, const std::u16string& proxied) const {
        ob_group* group = group_;
        const ob_class_id system_class = ob_get_ancestor_system_class(session_, &group, class_id_);
        const member_counts first = members_of(group, system_class);
        const std::u16string own = name();
        const devtools::renamed_class renamed{own, its_name};
        const std::u16string connect = u"function long SetConnect (connection theConnection)";
        return line_end + (u"global type " + its_name) + u" from NonVisualObject\r\n" +
               u"   private string ProxyName = \"" + proxied + u"\"\r\npublic:\r\n" +
               members(first, renamed) + u"end type\r\n\r\nforward prototypes\r\npublic:\r\n   " + connect +
               u"\r\n\r\n   // public scripts from " + proxied + line_end +
               routines(first.slots, false, renamed) + u"end prototypes\r\n\r\npublic " + connect +
               u"\r\n   return theConnection.CreateInstanceFromProxy(this)\r\nend function\r\n";
    }

    std::u16string interface() const {
        ob_group* group = group_;
        ob_class_id ancestor = record_->ext->ancestor;
        if (ob_class_indirect(session_, &group, &ancestor) != 1) return {};
        const member_counts first = members_of(group, ancestor);
        return line_end + (u"global type " + name()) + u" from " +
               ob_class_name(session_, class_handle(group->id, ancestor)) + u"\r\npublic:\r\n" +
               members(first) + u"end type\r\n\r\nforward prototypes\r\npublic:\r\n" +
               u"   // public scripts from " + name() + line_end + routines(first.slots, false) +
               u"end prototypes\r\n\r\n";
    }

  private:
    // The number of members that the ancestor has. They stand before those of the class itself.
    struct member_counts {
        std::uint32_t fields, slots;
    };
    member_counts members_of(ob_group* group, ob_class_id class_id) const {
        const auto count = objmgr::fields_of(session_, group, class_id, false).size();
        const ob_class_entry* record = ob_get_class_entry(session_, &group, class_id);
        return {static_cast<std::uint32_t>(count), record && record->ext ? record->ext->vtable_count : 0u};
    }

    // Returns the lines of variables, then those of events.
    std::u16string members(const member_counts& first, const devtools::renamed_class& renamed = {}) const {
        std::u16string text = u"// public instance variables\r\n";
        const std::vector<ob_field_info> fields = objmgr::fields_of(session_, group_, class_id_, false);
        for (std::size_t i = first.fields; i < fields.size(); ++i)
            if (fields[i].access == access_public)
                text += devtools::field_line(session_, group_, fields[i], renamed);
        return text + u"// events\r\n" + routines(first.slots, true, renamed);
    }

    std::u16string routines(unsigned first_slot, bool events,
                            const devtools::renamed_class& renamed = {}) const {
        std::u16string text;
        for (unsigned slot = first_slot; slot < record_->ext->vtable_count; ++slot) {
            ob_group* group = group_;
            ob_class_id class_id = class_id_;
            const ob_prototype_slot* found =
                ob_get_prototype(session_, &group, &class_id, static_cast<std::uint16_t>(slot));
            if (!found || !found->prototype || is_system_class(class_id) ||
                found->prototype->is_event() != events ||
                (!events && found->prototype->access() != access_public))
                continue;
            text += devtools::routine_line(session_, group, *found->prototype, renamed);
        }
        return text;
    }

    COB_THIS* session_;
    ob_group* group_;
    ob_class_id class_id_;
    const ob_class_entry* record_;
};

ob_status store_and_compile(COB_THIS* session, const std::u16string& text, const char16_t* name,
                            const char16_t* library, const char16_t* comment) {
    const std::u16string entry = name + std::u16string(u".xxy"), source = name + std::u16string(u".srx");
    if (!libraries::write_entry(libraries::open(library, SHR_LIB_READ_WRITE).get(), source.c_str(), text,
                                comment))
        return status::fail;
    if (!session->compiler && !ob_open_compiler(session)) return status::fail;
    return ob_compile_lib_entry(session, library, entry.c_str(), 1) == compile_failed ? status::fail
                                                                                      : status::ok;
}

std::u16string name_of(OVIClassDef* definition) {
    OVIString* given = nullptr;
    const char16_t* text = nullptr;
    if (definition->GetName(&given) < 0 || !given) return {};
    const auto name = slots::counted<OVIString>::adopt(given);
    return name->GetString(&text) >= 0 && text ? text : u"";
}

// Creates the library if it is missing, or always if `anew` is set. In a library that stays, deletes the
// entries that are about to be made.
bool prepare(const char16_t* library, const std::vector<std::u16string>& names, bool anew) {
    if (anew) shr_lib_delete(nullptr, library);
    const libraries::open_library there = libraries::open(library, SHR_LIB_READ_WRITE);
    if (!there) return shr_lib_create(nullptr, library, nullptr) == SHR_LIB_OK;
    for (const std::u16string& each : names)
        for (const char16_t* extension : {u".xxy", u".srx"})
            shr_lib_entry_delete(there.get(), (each + extension).c_str());
    return true;
}

// Puts a library in front of the others for a scope.
class library_in_front {
  public:
    library_in_front(COB_THIS* session, const char16_t* library)
        : session_(session), former_(session->heap, ob_get_liblist(session, &count_)) {
        std::vector<const char16_t*> names{library};
        if (former_) names.insert(names.end(), former_.get(), former_.get() + count_);
        ob_set_liblist(session, names.data(), static_cast<std::uint32_t>(names.size()), 0);
    }
    ~library_in_front() { ob_set_liblist(session_, former_.get(), count_, 0); }
    library_in_front(const library_in_front&) = delete;
    library_in_front& operator=(const library_in_front&) = delete;

  private:
    COB_THIS* session_;
    std::uint32_t count_ = 0;
    shr::heap_owner<char16_t*> former_;
};

}  // namespace

ob_status ob_create_interface_class(COB_THIS* session, ob_class_hndl handle, const char16_t* name,
                                    const char16_t* library, const char16_t* comment,
                                    const char16_t* proxied) {
    const class_writer writer(session, handle);
    if (!name || !library || !writer) return status::fail;
    const std::u16string text = writer.proxy(name, proxied ? proxied : writer.name());
    return store_and_compile(session, text, name, library, comment);
}

ob_status ob_create_interface_in_library(OVIClassDef* const* classes, std::uint32_t count,
                                         const char16_t* library, const char16_t* comment,
                                         std::uint32_t anew) {
    COB_THIS* session = rt_get_current_this();
    std::vector<std::u16string> names;
    for (std::uint32_t i = 0; i < count; ++i) names.push_back(name_of(classes[i]));
    if (!session || names.empty() || !library || !prepare(library, names, anew)) return status::fail;
    const library_in_front front(session, library);
    ob_status result = status::ok;
    for (const std::u16string& each : names) {
        std::uint16_t group_id;
        const class_writer writer(session, ob_global_reference(session, each.c_str(), &group_id));
        const std::u16string text = writer ? writer.interface() : u"";
        if (text.empty() || store_and_compile(session, text, each.c_str(), library, comment) < 0)
            result = status::fail;
    }
    return result;
}

bool devtools::write_wanted_proxy(COB_THIS* session, const char16_t* library, ob_group* group) {
    const ob_class_id class_id = ob_type_reference(session, group, group->name());
    ob_group* its_group = group;
    if (class_id == no_class ||
        ob_get_ancestor_system_class(session, &its_group, class_id) != system_type::nonvisualobject::id)
        return true;
    const std::vector<ob_field_info> fields = objmgr::fields_of(session, group, class_id, true);
    constexpr std::uint32_t place = system_type::nonvisualobject::field::proxyname;
    const char16_t* name = place < fields.size() ? fields[place].initial.pointer<char16_t>() : nullptr;
    if (!name || !*name) return true;
    const std::u16string wanted = name;
    const bool is_written = ob_create_interface_class(session, class_handle(group->id, class_id),
                                                      wanted.c_str(), library, nullptr, nullptr) >= 0;
    objmgr::clear_users_of(session, (wanted + u".xxy").c_str());
    return is_written;
}

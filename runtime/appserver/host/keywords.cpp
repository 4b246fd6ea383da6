/*
 * Gives a session's scripts values that they can look up by name. offer_keywords hangs one
 * component_context on the session. Its getService answers a request for the keyword service with
 * a new system object that points back to the same context, and getContextKeywords then finds the
 * value and returns it as an array of one text. The user name is fetched at each lookup, while the
 * component's own names are worked out once.
 */
#include "keywords.h"

#include <algorithm>

#include "instance.h"
#include "objmgr/context.h"
#include "objmgr/interopobject.h"
#include "objmgr/objects.h"
#include "objmgr/serverhost.h"
#include "shr/textview.h"
#include "sysfunc/objectfields.h"
#include "systemtypes/remote.h"
#include "win/utf8.h"

namespace appserver {

namespace {

constexpr OVIID IID_context{0x6F1C52A0, 0x93B4, 0x4E07, {0x8D, 0x21, 0x5A, 0xC3, 0x70, 0x1E, 0xB6, 0x07}},
    IID_keywords{0x6F1C52A0, 0x93B4, 0x4E07, {0x8D, 0x21, 0x5A, 0xC3, 0x70, 0x1E, 0xB6, 0x08}};

class component_context : public interop::object<interop::answers<OB_ICONTEXT, IID_context>,
                                                 interop::answers<OB_ICONTEXTKEYWD, IID_keywords>> {
  public:
    // For `orders/menu_card` the last slash is at 6, which gives the application `orders` and the
    // class `menu_card`. Without a slash both are the whole name, since rfind returns npos, and
    // npos + 1 is 0.
    component_context(std::span<const component_property> properties, const std::u16string& name)
        : properties_(properties),
          own_{{name_keyword, name},
               {application_keyword, name.substr(0, name.rfind(u'/'))},
               {class_keyword, name.substr(name.rfind(u'/') + 1)}} {}

    ob_status getService(COB_THIS* session, const char16_t* name, OB_OBJECT*, OB_OBJECT** object) override {
        using system_type::contextkeyword;
        *object = nullptr;
        if (!shr::same_name(name, u"Keyword") ||
            !ob_instantiate_system_object(session, contextkeyword::id, object))
            return status::fail;
        // The cast picks the part of this object that has the keyword interface, as the field
        // takes a plain pointer. The AddRef below counts that pointer, so the context stays while
        // the script's object uses it.
        ob_set_ptr_field(session, *object, contextkeyword::field::interface,
                         static_cast<OB_ICONTEXTKEYWD*>(this));
        AddRef();
        return status::ok;
    }

    ob_status getContextKeywords(COB_THIS* session, const char16_t* name, ob_array** values) override {
        const std::u16string user = user_of(session);
        // The user name is compared first, so a property with the same name can't replace it. An
        // empty user still counts as found and gives an empty text.
        const std::u16string* const found = shr::same_name(name, user_keyword) ? &user : find(name);
        if (!found) return context_not_implemented;  // then the caller looks for an environment variable
        ob_array* const made = sysfunc::array_of_texts(session, {found, 1});
        if (made) *values = made;
        return made ? status::ok : status::fail;
    }

  private:
    // Returns the user in the client's log-in; empty when log-ins are not checked.
    static std::u16string user_of(COB_THIS* session) {
        const hosted_place* const place = server_host::nearest<hosted_place>(session);
        return place ? win::from_utf8(place->user) : std::u16string();
    }
    const std::u16string* find(std::u16string_view name) const {
        const auto found = std::ranges::find_if(
            properties_, [&](const component_property& each) { return shr::same_name(each.name, name); });
        // A property hides the component's own value of the same name.
        if (found != properties_.end()) return &found->value;
        const auto own =
            std::ranges::find_if(own_, [&](const auto& each) { return shr::same_name(each.first, name); });
        return own == std::end(own_) ? nullptr : &own->second;
    }

    const std::span<const component_property> properties_;
    const std::pair<std::u16string_view, std::u16string> own_[3];
};

}  // namespace

void offer_keywords(COB_THIS* session, std::span<const component_property> properties, std::u16string name) {
    // The session takes a reference of its own, so the object stays when `made` ends.
    const slots::counted<component_context> made(slots::make<component_context>(properties, std::move(name)));
    if (made) ob_set_session_icontext(session, made.get());
}

}  // namespace appserver

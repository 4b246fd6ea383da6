#include "instance.h"

#include <deque>
#include <memory>

#include "automation/dispatcher.h"
#include "automation/objectgate.h"
#include "members.h"
#include "objmgr/attachments.h"

namespace automation::net {

namespace {

// Points to the session for the objects of .NET that were made in it. Components may hold them longer than
// the session exists: the pointer is null then.
struct session_mark {
    std::shared_ptr<COB_THIS*> session = std::make_shared<COB_THIS*>();
    ~session_mark() { *session = nullptr; }
};

HRESULT result_of(std::int32_t status) {
    switch (status) {
        case dotnet::done: return S_OK;
        case dotnet::no_method:
        case dotnet::no_property: return DISP_E_MEMBERNOTFOUND;
        case dotnet::wrong_argument:
        case dotnet::wrong_value: return DISP_E_TYPEMISMATCH;
        case dotnet::wrong_count: return DISP_E_BADPARAMCOUNT;
        default: return DISP_E_EXCEPTION;
    }
}

// A property with indexes means an item of what it holds.
dotnet::member member_for(std::uint16_t flags, std::size_t count) {
    using enum dotnet::member;
    if (flags & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF)) return count > 1 ? set_item : set_property;
    if (flags & DISPATCH_PROPERTYGET) return count ? get_item : get_property;
    return method;
}

class held_object final : public com::object<instance> {
  public:
    held_object(std::shared_ptr<COB_THIS*> session, dotnet::runtime& home, dotnet::reference object)
        : session_(std::move(session)), home_(home), object_(object) {}
    ~held_object() override { home_.release(object_); }

    dotnet::runtime& home() const override { return home_; }
    dotnet::reference object() const override { return object_; }

    HRESULT GetTypeInfoCount(std::uint32_t* count) override {
        *count = 0;
        return S_OK;
    }
    HRESULT GetTypeInfo(std::uint32_t, LCID, ITypeInfo** info) override {
        *info = nullptr;
        return E_NOTIMPL;
    }
    // Parameters have no ids.
    HRESULT GetIDsOfNames(const IID&, const char16_t* const* names, std::uint32_t count, LCID,
                          DISPID* ids) override {
        std::fill_n(ids, count, DISPID_UNKNOWN);
        if (count != 1 || !has(names[0])) return DISP_E_UNKNOWNNAME;
        const auto known = std::ranges::find(names_, std::u16string_view(names[0]));
        ids[0] = static_cast<DISPID>(known - names_.begin()) + 1;
        if (known == names_.end()) names_.emplace_back(names[0]);
        return S_OK;
    }

    HRESULT Invoke(DISPID member, const IID&, LCID, std::uint16_t flags, DISPPARAMS* given, VARIANT* result,
                   EXCEPINFO* told, std::uint32_t*) override {
        if (member < 1 || static_cast<std::size_t>(member) > names_.size()) return DISP_E_MEMBERNOTFOUND;
        COB_THIS* const session = *session_;
        if (!session) return E_UNEXPECTED;
        component_objects objects;
        const conversion convert(session, objects, decimals::kept, letters::as_texts);
        std::deque<received_argument> arguments;
        std::vector<value_record> passed;
        for (std::uint32_t i = given->cArgs; i-- > 0;) {
            arguments.emplace_back(session);
            if (is_failure(arguments.back().take(convert, given->rgvarg[i]))) return DISP_E_TYPEMISMATCH;
            passed.push_back(arguments.back().look());
        }
        std::vector<const value_record*> values;
        for (const value_record& each : passed) values.push_back(&each);

        own_value answer(session);
        const finding found = use(
            session, *this,
            {member_for(flags, values.size()), names_[static_cast<std::size_t>(member) - 1], values}, answer);
        if (!found.is_done()) {
            if (told) *told = com::exception(E_FAIL, u".NET", found.text).release();
            return result_of(found.status);
        }
        for (received_argument& each : arguments)
            if (is_failure(each.write_back(convert))) return DISP_E_TYPEMISMATCH;
        return result ? give(convert, answer, *result) : S_OK;
    }

  private:
    bool has(std::u16string_view name) const {
        dotnet::place place{dotnet::member::any, std::u16string(name)};
        return home_.call(object_, place, {}).status == dotnet::done;
    }

    static HRESULT give(const conversion& convert, const own_value& answer, VARIANT& result) {
        com::variant value;
        if (is_failure(convert.to_variant(answer.record(), value))) return DISP_E_BADVARTYPE;
        result = value.release();
        return S_OK;
    }

    const std::shared_ptr<COB_THIS*> session_;
    dotnet::runtime& home_;
    const dotnet::reference object_;
    std::vector<std::u16string> names_;
};

}  // namespace

com::reference<instance> hold(COB_THIS* session, dotnet::runtime& home, dotnet::reference object) {
    session_mark& mark = session->attached->get<session_mark>();
    *mark.session = session;
    return com::make<held_object>(mark.session, home, object);
}

}  // namespace automation::net

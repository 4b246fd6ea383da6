// An object server as others write them: objects that count, keep any value, and fail in every way.
#include <cstdlib>
#include <map>
#include <stdexcept>

#include "com/com.h"

namespace {

constexpr CLSID server_id{0x0C0DE001, 0x1234, 0x4321, {0x80, 1, 2, 3, 4, 5, 6, 7}};

enum : DISPID { count = 1, add, kept, swap, refuse, crash, abandon, itself, following, pace, cells };

std::shared_ptr<const com::type_description> described() {
    auto type = std::make_shared<com::type_description>();
    type->name = u"Counter";
    const std::uint32_t both = INVOKE_PROPERTYGET | INVOKE_PROPERTYPUT | INVOKE_PROPERTYPUTREF;
    const com::parameter place{u"place", VT_VARIANT, PARAMFLAG_FIN | PARAMFLAG_FOUT, ""};
    type->members = {{.id = count, .name = u"Count", .kinds = both, .type = VT_I4},
                     {.id = add, .name = u"Add", .type = VT_I4, .parameters = {{u"number", VT_I4}}},
                     {.id = kept, .name = u"Kept", .kinds = both, .type = VT_VARIANT},
                     {.id = swap, .name = u"Swap", .parameters = {place, place}},
                     {.id = refuse, .name = u"Refuse"},
                     {.id = crash, .name = u"Crash"},
                     {.id = abandon, .name = u"Throw"},
                     {.id = itself, .name = u"Itself", .type = VT_DISPATCH},
                     {.id = following, .name = u"Following", .type = VT_DISPATCH},
                     {.id = pace, .name = u"Pace", .kinds = both, .type = VT_I4},
                     {.id = cells, .name = u"Cells", .kinds = both, .type = VT_VARIANT}};
    return type;
}

class counter : public com::object<IDispatch> {
  public:
    HRESULT GetTypeInfoCount(std::uint32_t* number) override {
        *number = 1;
        return S_OK;
    }
    HRESULT GetTypeInfo(std::uint32_t, LCID, ITypeInfo** info) override {
        *info = com::type_info(described()).release();
        return S_OK;
    }
    HRESULT GetIDsOfNames(const IID&, const char16_t* const* names, std::uint32_t number, LCID,
                          DISPID* ids) override {
        return com::type_info(described())->GetIDsOfNames(names, number, ids);
    }
    HRESULT Invoke(DISPID member, const IID&, LCID, std::uint16_t flags, DISPPARAMS* arguments,
                   VARIANT* result, EXCEPINFO* exception, std::uint32_t*) override {
        const bool is_assignment = flags & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF);
        if (member == cells) return use_cell(is_assignment, *arguments, result);
        const std::uint32_t wanted = member == swap ? 2 : member == add || is_assignment ? 1 : 0;
        if (arguments->cArgs != wanted) return DISP_E_BADPARAMCOUNT;
        com::variant given, answer;
        if (wanted > 0 && FAILED(VariantCopyInd(&given, &arguments->rgvarg[0]))) return E_OUTOFMEMORY;
        if (const HRESULT done = run(member, is_assignment, given, answer, *arguments); FAILED(done)) {
            if (done == DISP_E_EXCEPTION && exception)
                *exception = com::exception(E_ACCESSDENIED, u"Counter", u"It refuses").release();
            return done;
        }
        if (result) *result = answer.release();
        return S_OK;
    }

  private:
    HRESULT use_cell(bool is_assignment, const DISPPARAMS& arguments, VARIANT* result) {
        std::vector<std::int32_t> place;
        for (std::uint32_t i = arguments.cArgs; i-- > is_assignment;)
            place.push_back(arguments.rgvarg[i].lVal);
        com::variant& cell = cells_[place];
        return is_assignment ? VariantCopy(&cell, &arguments.rgvarg[0]) : VariantCopy(result, &cell);
    }

    HRESULT run(DISPID member, bool is_assignment, com::variant& given, com::variant& answer,
                const DISPPARAMS& arguments) {
        switch (member) {
            case count:
            case add:
                if (member == add || is_assignment) {
                    if (const HRESULT read = given.change_type(VT_I4); FAILED(read)) return read;
                    count_ = member == add ? count_ + given.lVal : given.lVal;
                }
                answer = com::variant(count_);
                return S_OK;
            case pace:
            case kept:
                if (is_assignment) kept_ = given;
                answer = kept_;
                return S_OK;
            case swap:
                if (arguments.rgvarg[0].vt != (VT_BYREF | VT_VARIANT) ||
                    arguments.rgvarg[1].vt != arguments.rgvarg[0].vt)
                    return DISP_E_TYPEMISMATCH;
                std::swap(*arguments.rgvarg[0].pvarVal, *arguments.rgvarg[1].pvarVal);
                return S_OK;
            case refuse: return DISP_E_EXCEPTION;
            case crash: std::abort();
            case abandon: throw std::runtime_error("thrown");
            case following: ++count_; [[fallthrough]];
            case itself: answer = com::variant(static_cast<IDispatch*>(this)); return S_OK;
            default: return DISP_E_MEMBERNOTFOUND;
        }
    }

    std::int32_t count_ = 0;
    com::variant kept_{std::int32_t{0}};
    std::map<std::vector<std::int32_t>, com::variant> cells_;
};

class factory : public com::object<IClassFactory> {
  public:
    HRESULT CreateInstance(IUnknown* outer, const IID& interface, void** object) override {
        *object = nullptr;
        return outer ? CLASS_E_NOAGGREGATION : com::make<counter>()->QueryInterface(interface, object);
    }
    HRESULT LockServer(std::int32_t) override { return S_OK; }
};

}  // namespace

extern "C" __attribute__((visibility("default"))) HRESULT DllGetClassObject(const CLSID& id,
                                                                            const IID& interface,
                                                                            void** object) {
    *object = nullptr;
    return id == server_id ? com::make<factory>()->QueryInterface(interface, object)
                           : CLASS_E_CLASSNOTAVAILABLE;
}

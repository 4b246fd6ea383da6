/*
 * Offers the classes that the program brings itself, from one table. own_class_named turns a
 * ProgID into an id, and own_class turns an id into a factory, which calls the `create` function
 * of the row it was made with.
 */
#include "com/recordset.h"
#include "com/registry.h"
#include "shr/textview.h"

namespace com {

namespace {

constexpr struct known_class {
    CLSID id;
    std::u16string_view prog_id;
    reference<IDispatch> (*create)();
} known_classes[] = {{CLSID_Recordset, u"ADODB.Recordset", make_record_set}};

class own_factory : public object<IClassFactory> {
  public:
    explicit own_factory(const known_class& made) : made_(made) {}

    HRESULT CreateInstance(IUnknown* outer, const IID& interface, void** object) override {
        *object = nullptr;
        return outer ? CLASS_E_NOAGGREGATION : made_.create()->QueryInterface(interface, object);
    }
    HRESULT LockServer(std::int32_t) override { return S_OK; }

  private:
    // A reference is enough, since the rows are static and outlive the factories.
    const known_class& made_;
};

}  // namespace

std::optional<CLSID> own_class_named(std::u16string_view name) {
    // This class has no row in the table, so own_class returns null for its id.
    if (shr::same_name(name, u"Orvant.Application")) return CLSID_Application;
    for (const known_class& each : known_classes)
        if (shr::same_name(each.prog_id, name)) return each.id;
    return std::nullopt;
}

reference<IClassFactory> own_class(const CLSID& id) {
    for (const known_class& each : known_classes)
        if (each.id == id) return make<own_factory>(each);
    return nullptr;
}

}  // namespace com

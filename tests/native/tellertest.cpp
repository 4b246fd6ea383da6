// A control with events of all types, with data for others, and with an object that always fails.
#include "com/dataobject.h"
#include "embed/controlbase.h"

namespace {

class failing_part : public com::object<IDispatch> {
  public:
    HRESULT GetTypeInfoCount(std::uint32_t* count) override { return *count = 0, S_OK; }
    HRESULT GetTypeInfo(std::uint32_t, LCID, ITypeInfo** info) override { return *info = nullptr, E_NOTIMPL; }
    HRESULT GetIDsOfNames(const IID&, const char16_t* const*, std::uint32_t, LCID, DISPID* ids) override {
        return *ids = 1, S_OK;
    }
    HRESULT Invoke(DISPID, const IID&, LCID, std::uint16_t, DISPPARAMS*, VARIANT*, EXCEPINFO* told,
                   std::uint32_t*) override {
        told->bstrDescription = com::new_bstr(u"No such part");
        return DISP_E_EXCEPTION;
    }
};

struct teller : embed::control_base {
    double size = 0;
    std::u16string text = u"told";

    static constexpr embed::property properties[] = {embed::field<&teller::size>(1, u"Size"),
                                                     embed::field<&teller::text>(2, u"Text")};
    enum : DISPID { part_id = 100 };
    std::u16string raise();
    bool report() {
        bool cancel = false;
        fire(-608, std::int16_t{7}, std::u16string(u"Broken"), 5, std::u16string(u"Test"), std::u16string(),
             0, &cancel);
        return cancel;
    }
    std::u16string manners_of_form() {
        std::u16string all;
        for (const DISPID which : {-706, -710, -711, -712, -714, -715}) {
            com::variant told;
            const bool is_told = SUCCEEDED(host()->ambient(which, told)) && told.vt == VT_BOOL;
            all += !is_told ? u'-' : told.boolVal ? u'1' : u'0';
        }
        return all;
    }
    std::u16string around(std::u16string name) {
        com::variant told;
        const HRESULT done = host()->form_property(name, told);
        return SUCCEEDED(done) && SUCCEEDED(told.change_type(VT_BSTR))
                   ? std::u16string(com::view(told.bstrVal))
                   : u"-";
    }
    com::reference<IDispatch> listener();
    void fail();
    static constexpr embed::function functions[] = {
        embed::method<&teller::fail>(7, u"Fail"), embed::method<&teller::raise>(3, u"Raise"),
        embed::method<&teller::report>(4, u"Report"), embed::method<&teller::around>(5, u"Around"),
        embed::method<&teller::manners_of_form>(6, u"Manners")};
    static constexpr embed::event events[] = {
        {1, u"Letter", {VT_I1}},
        {2, u"Bytes", {VT_ARRAY | VT_UI1}},
        {3, u"Money", {VT_BYREF | VT_CY}},
        {4, u"Large", {VT_BYREF | VT_UI8}},
        {5, u"Numbers", {VT_BYREF | VT_ARRAY | VT_I4}},
        {6, u"Nobody", {VT_BYREF | VT_DISPATCH}},
        {7, u"Status", {VT_BYREF | VT_ERROR}},
        {8, u"Open", {VT_UI8}},
        {9, u"Fail", {}},
        {-608, u"Error", {VT_I2, VT_BSTR, VT_I4, VT_BSTR, VT_BSTR, VT_I4, VT_BYREF | VT_BOOL}}};

    void describe(com::type_description& type) override {
        control_base::describe(type);
        type.members.push_back({part_id, u"Part", INVOKE_FUNC, VT_DISPATCH});
        type.members.push_back({.id = part_id + 1,
                                .name = u"Shape",
                                .kinds = INVOKE_PROPERTYGET,
                                .type = VT_I4,
                                .choices = {{0, u"round"}, {2, u"square"}}});
    }
    HRESULT Invoke(DISPID member, const IID& reserved, LCID locale, std::uint16_t flags, DISPPARAMS* given,
                   VARIANT* result, EXCEPINFO* told, std::uint32_t* wrong) override {
        if (member != part_id)
            return control_base::Invoke(member, reserved, locale, flags, given, result, told, wrong);
        const com::reference<IDispatch> part = com::make<failing_part>();
        if (result) *result = com::variant(part.get()).release();
        return S_OK;
    }
    HRESULT QueryInterface(const IID& interface, void** object) override;
    void paint(draw::painter& on, const draw::rectangle& area, const gui::look&) override {
        on.shape(draw::shape_kind::rectangle, area, draw::colour{255, 0, 0}, draw::colour{255, 0, 0});
    }
};

class told_data : public com::object<IDataObject> {
  public:
    explicit told_data(teller& whose) : whose_(&whose) {}
    HRESULT GetData(const FORMATETC* format, STGMEDIUM* data) override {
        if (format->cfFormat != CF_UNICODETEXT) return E_FAIL;
        const std::u16string& text = whose_->text;
        *data = {TYMED_ISTREAM,
                 com::stream_of({reinterpret_cast<const char*>(text.data()), text.size() * 2}).release(),
                 nullptr};
        return S_OK;
    }
    HRESULT SetData(const FORMATETC* format, STGMEDIUM* data, std::int32_t) override {
        if (format->cfFormat != CF_UNICODETEXT) return E_FAIL;
        const std::string bytes = com::read_all(*data->pstm);
        whose_->text.assign(reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / 2);
        return S_OK;
    }
    HRESULT GetDataHere(const FORMATETC*, STGMEDIUM*) override { return E_NOTIMPL; }
    HRESULT QueryGetData(const FORMATETC*) override { return S_OK; }
    HRESULT GetCanonicalFormatEtc(const FORMATETC*, FORMATETC*) override { return E_NOTIMPL; }
    HRESULT EnumFormatEtc(std::uint32_t, IUnknown**) override { return E_NOTIMPL; }
    HRESULT DAdvise(const FORMATETC*, std::uint32_t, IUnknown*, std::uint32_t*) override { return E_NOTIMPL; }
    HRESULT DUnadvise(std::uint32_t) override { return E_NOTIMPL; }
    HRESULT EnumDAdvise(IUnknown**) override { return E_NOTIMPL; }

  private:
    const com::reference<teller> whose_;
};

HRESULT teller::QueryInterface(const IID& interface, void** object) {
    return interface == IDataObject::id ? com::make<told_data>(*this)->QueryInterface(interface, object)
                                        : control_base::QueryInterface(interface, object);
}

// Returns the first object that listens to the events.
com::reference<IDispatch> teller::listener() {
    com::reference<IEnumConnectionPoints> points;
    com::reference<IConnectionPoint> point;
    com::reference<IEnumConnections> connections;
    CONNECTDATA first{};
    std::uint32_t found = 0;
    const bool is_there = SUCCEEDED(EnumConnectionPoints(points.receive())) &&
                          points->Next(1, point.receive(), &found) == S_OK &&
                          SUCCEEDED(point->EnumConnections(connections.receive())) &&
                          connections->Next(1, &first, &found) == S_OK;
    return is_there ? com::reference<IUnknown>::taken(first.pUnk).as<IDispatch>() : nullptr;
}

// Notes what the listener returns when a script has failed.
void teller::fail() {
    DISPPARAMS none{};
    com::exception told;
    const auto receiver = listener();
    const HRESULT done =
        receiver ? receiver->Invoke(9, GUID_NULL, 0, DISPATCH_METHOD, &none, nullptr, &told, nullptr)
                 : E_FAIL;
    com::variant code(std::int32_t{told.wCode});
    text = done == DISP_E_EXCEPTION && SUCCEEDED(code.change_type(VT_BSTR)) ? com::view(code.bstrVal) : u"-";
    text.append(u" ").append(com::view(told.bstrDescription));
}

// Fires the events 1 to 8, and returns what their variables hold afterwards, behind a "!" for each event that
// failed.
std::u16string teller::raise() {
    const auto receiver = listener();
    if (!receiver) return u"nobody";
    std::u16string told;
    const auto send = [&](DISPID event, VARIANT value) {
        DISPPARAMS given{&value, nullptr, 1, 0};
        if (receiver->Invoke(event, GUID_NULL, 0, DISPATCH_METHOD, &given, nullptr, nullptr, nullptr) != S_OK)
            told += u"!";
    };
    VARIANT letter{};
    letter.vt = VT_I1;
    letter.cVal = 'a';
    send(1, letter);
    const std::byte bytes[] = {std::byte{1}, std::byte{2}};
    send(2, com::variant::taken(com::array_of_bytes(bytes).release()));
    std::int64_t money = 25'000;
    send(3, com::variant_to(VT_CY, &money));
    std::uint64_t large = 1;
    send(4, com::variant_to(VT_UI8, &large));
    SAFEARRAY* numbers = SafeArrayCreateVector(VT_I4, 0, 2);
    send(5, com::variant_to(VT_ARRAY | VT_I4, &numbers));
    IDispatch* nobody = nullptr;
    send(6, com::variant_to(VT_DISPATCH, &nobody));
    std::int32_t status = 3;
    send(7, com::variant_to(VT_ERROR, &status));
    send(8, com::variant(std::uint64_t{5}));
    for (const std::int64_t each :
         {money, static_cast<std::int64_t>(large), static_cast<std::int64_t>(numbers->rgsabound[0].cElements),
          static_cast<std::int64_t>(status)}) {
        com::variant text(each);
        told += SUCCEEDED(text.change_type(VT_BSTR)) ? u" " + std::u16string(com::view(text.bstrVal)) : u" ?";
    }
    SafeArrayDestroy(numbers);
    return told;
}

}  // namespace

EMBED_CONTROL(teller, "Test.Teller", "{4C1E07B9-52DA-4F38-8E6B-90A7D3F5C126}")

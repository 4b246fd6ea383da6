// The object of a control for native code: a component itself, or an interface to the data of a document.
#include <algorithm>

#include "automation/outsidecall.h"
#include "com/dataobject.h"
#include "com/objects.h"
#include "ole/control.h"
#include "ole/dataformat.h"

namespace ole {

namespace {

// Gives the data of one object. All functions fail when the control has another one.
class document_data final : public com::object<IDataObject> {
  public:
    // Both pointers are weak because the control itself keeps this object in `document_`; a
    // counted pointer back would keep the two alive for ever.
    explicit document_data(control& own) : own_(own.weak_from_this()), object_(own.object()) {}

    // `data` is emptied first, so a failure leaves no stale stream in it. On success the caller
    // owns the stream and frees it, since the third member of the medium is null.
    HRESULT GetData(const FORMATETC* format, STGMEDIUM* data) override {
        *data = {};
        // The format is judged before the control, so an unknown format gives DV_E_FORMATETC even
        // when the control has gone.
        const HRESULT can = QueryGetData(format);
        const auto own = holder();
        if (FAILED(can) || !own) return FAILED(can) ? can : E_FAIL;
        const data_format wanted(static_cast<std::int16_t>(format->cfFormat));
        auto bytes = own->data(wanted.type);
        if (!bytes) return DV_E_FORMATETC;
        *data = {TYMED_ISTREAM, com::stream_of(wanted.from_object(std::move(*bytes))).release(), nullptr};
        return S_OK;
    }
    HRESULT QueryGetData(const FORMATETC* format) override {
        const bool is_known = data_format(static_cast<std::int16_t>(format->cfFormat)).is_known();
        // Here `tymed` is a set of bits: a caller who also accepts other media is served as long
        // as the stream bit is among them.
        return is_known && format->tymed & TYMED_ISTREAM && format->dwAspect == DVASPECT_CONTENT
                   ? S_OK
                   : DV_E_FORMATETC;
    }
    HRESULT SetData(const FORMATETC* format, STGMEDIUM* data, std::int32_t release) override {
        const HRESULT can = QueryGetData(format);
        const auto own = holder();
        // A medium that is handed over has exactly one kind, so this compares for equality where
        // the query tests a bit.
        if (FAILED(can) || !own || data->tymed != TYMED_ISTREAM || !data->pstm)
            return FAILED(can) ? can : E_FAIL;
        const data_format given(static_cast<std::int16_t>(format->cfFormat));
        const outcome set = own->set_data(given.type, given.to_object(com::read_all(*data->pstm)));
        if (set != outcome::ok) return E_FAIL;
        // With `release` set, a successful call takes over the stream, so it is released here and
        // its pointer cleared. After a failure the caller still owns it.
        if (release) std::exchange(data->pstm, nullptr)->Release();
        return S_OK;
    }
    HRESULT GetDataHere(const FORMATETC*, STGMEDIUM*) override { return DV_E_FORMATETC; }
    // COM wants `ptd` to be null even when the function isn't implemented.
    HRESULT GetCanonicalFormatEtc(const FORMATETC*, FORMATETC* same) override {
        same->ptd = nullptr;
        return E_NOTIMPL;
    }
    HRESULT EnumFormatEtc(std::uint32_t, IUnknown** formats) override {
        *formats = nullptr;
        return E_NOTIMPL;
    }
    HRESULT DAdvise(const FORMATETC*, std::uint32_t, IUnknown*, std::uint32_t*) override {
        return OLE_E_ADVISENOTSUPPORTED;
    }
    HRESULT DUnadvise(std::uint32_t) override { return OLE_E_ADVISENOTSUPPORTED; }
    HRESULT EnumDAdvise(IUnknown**) override { return OLE_E_ADVISENOTSUPPORTED; }

  private:
    // Locks the control for the length of a call, and gives null when it has gone or holds a
    // different object than at construction.
    std::shared_ptr<control> holder() const {
        auto own = own_.lock();
        return own && own->object() == object_.lock() ? own : nullptr;
    }

    const std::weak_ptr<control> own_;
    const std::weak_ptr<embed::held_object> object_;
};

}  // namespace

// Returns null without an object, the component's own pointer when it has one, and otherwise the
// `document_data`, which is made on the first request and kept for later ones.
com::reference<IUnknown> control::identity() {
    if (!object_) return nullptr;
    if (IUnknown* const its = object_->identity()) {
        com::reference<IUnknown> counted;
        // Counting the reference already runs code of the component, so even this goes through
        // `call_outside`.
        const bool has_answered =
            automation::call_outside(site_->session(), [&] { counted = com::reference(its); });
        if (!has_answered) (void)counted.release();  // a pointer to crashed code is not released
        return counted;
    }
    if (!document_) document_ = com::make<document_data>(*this);
    return document_;
}

namespace {

// Calls `step` with the clipboard formats for such data, the best first, until one succeeds.
template <class Step>
bool try_formats(const std::string& media_type, Step step) {
    constexpr std::uint16_t numbers[] = {CF_UNICODETEXT, CF_TEXT, CF_DIB, CF_BITMAP};
    // Stops at the first step that returns true. The result is false when no format has this media
    // type or each step has declined.
    return std::ranges::any_of(numbers, [&](std::uint16_t number) {
        const data_format format(static_cast<std::int16_t>(number));
        return format.type == media_type &&
               step(format, FORMATETC{number, nullptr, DVASPECT_CONTENT, -1, TYMED_ISTREAM});
    });
}

}  // namespace

// Returns nothing when the component has no such data. After a crash, pointers to it are not released.
std::optional<std::string> control::data_of_component(const std::string& media_type) {
    com::reference<IDataObject> its = data_object();
    std::optional<std::string> told;
    // Returns true to end the search, either because data has come or because the component has
    // crashed.
    const auto ask = [&](const data_format& format, const FORMATETC& wanted) {
        const bool has_answered = automation::call_outside(site_->session(), [&] {
            STGMEDIUM got{};
            if (FAILED(its->GetData(&wanted, &got)) || !got.pstm) return;
            // The stream is the component's code too, so it is read and given up within the
            // guarded call.
            const com::reference<ISequentialStream> stream =
                com::reference<ISequentialStream>::taken(got.pstm);
            if (got.tymed == TYMED_ISTREAM) told = format.to_object(com::read_all(*stream));
        });
        // This empties `its` without calling the component. The search must end then, as another
        // round would use a null pointer.
        if (!has_answered) (void)its.release();
        return told || !has_answered;
    };
    if (its) try_formats(media_type, ask);
    return told;
}

// Offers the bytes in one format after the other until the component accepts one, converting them
// anew for each.
bool control::give_to_component(const std::string& media_type, const std::string& bytes) {
    com::reference<IDataObject> its = data_object();
    const auto give = [&](const data_format& format, const FORMATETC& given) {
        HRESULT taken = E_FAIL;
        const com::reference<ISequentialStream> stream = com::stream_of(format.from_object(bytes));
        STGMEDIUM medium{TYMED_ISTREAM, stream.get(), nullptr};
        // The last argument is 0, so the component doesn't take over the medium and `stream` still
        // frees it.
        const bool has_answered =
            automation::call_outside(site_->session(), [&] { taken = its->SetData(&given, &medium, 0); });
        if (!has_answered) (void)its.release();
        return SUCCEEDED(taken) || !has_answered;
    };
    // The last test turns a crash into a failure: `give` returns true to end the search, but has
    // emptied `its`, so the result is false.
    return its && try_formats(media_type, give) && its;
}

// Returns null after a crash as well as without the interface, so both callers test the pointer
// before they use it.
com::reference<IDataObject> control::data_object() {
    const auto its = identity();
    com::reference<IDataObject> data;
    const bool has_answered =
        automation::call_outside(site_->session(), [&] { data = its.as<IDataObject>(); });
    return has_answered ? data : nullptr;
}

}  // namespace ole

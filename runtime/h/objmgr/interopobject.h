// The base of all interop objects but the definitions (reflect/definition.h): it finds interfaces and counts
// references. A class names its interfaces, the public one first:
//
//     class blob : public interop::object<interop::answers<OVIBlob, OVIID_OVIBlob>, ...> {
//
// Operations return a failure when a pointer argument is null.
#pragma once

#include <atomic>

#include "interopids.h"
#include "interopstring.h"
#include "objmgr/slots.h"

namespace interop {

// An interface with its id. Further ids stand for the same interface.
template <typename Interface, const OVIID& first_id, const OVIID&... further_ids>
struct answers {
    using interface = Interface;
    static constexpr const OVIID& id = first_id;
    static bool to(const OVIID& asked) { return asked == first_id || ((asked == further_ids) || ...); }
};

template <typename Public, typename... Others>
class object : public Public::interface, public Others::interface... {
  public:
    OVRESULT QueryInterface(const OVIID& id, void** result) final {
        void* found = nullptr;
        if (id == OVIID_OVIUnknown || Public::to(id)) found = static_cast<typename Public::interface*>(this);
        (void)((Others::to(id) && (found = static_cast<typename Others::interface*>(this))) || ...);
        if (!found || !result) return OVRESULT_FAIL;
        *result = found;
        AddRef();
        return 0;
    }
    std::uint32_t AddRef() final { return ++count_; }
    std::uint32_t Release() final {
        std::uint32_t count = --count_;
        if (count == 0) destroy(slots::free_memory);
        return count;
    }
    // Comes after the operations of the public interface in the virtual table.
    virtual void* destroy(std::uint32_t flags) = 0;

  protected:
    ~object() = default;

  private:
    std::atomic<std::uint32_t> count_{0};
};

// Makes an object and gives the caller a reference to it.
template <typename Object, typename Interface, typename... Arguments>
OVRESULT create(Interface** result, Arguments&&... arguments) {
    if (!result) return OVRESULT_FAIL;
    Object* made = slots::make<Object>(std::forward<Arguments>(arguments)...);
    *result = made;
    if (!made) return OVRESULT_FAIL;
    made->AddRef();
    return 0;
}

// Returns another interface of an object, or null when the object does not have it.
template <typename Interface>
slots::counted<Interface> query(OVIUnknown* object, const OVIID& id) {
    void* found = nullptr;
    if (!object || object->QueryInterface(id, &found) != 0) return {};
    return slots::counted<Interface>::adopt(static_cast<Interface*>(found));
}

// Returns null for a null string object, and for one without a text.
inline const char16_t* text_of(OVIString* string) {
    const char16_t* text = nullptr;
    return string && string->GetString(&text) >= 0 ? text : nullptr;
}

// Makes the object that stands for a cell of the runtime, and returns one of its interfaces.
template <typename Runtime, typename Cell, typename Interface>
OVRESULT hand_out(OVRESULT (*create)(const Cell*, Runtime**), const Cell& cell, const OVIID& id,
                  Interface** result) {
    Runtime* made = nullptr;
    if (create(&cell, &made) < 0) return OVRESULT_FAIL;
    const auto owner = slots::counted<Runtime>::adopt(made);
    *result = query<Interface>(made, id).release();
    return *result ? 0 : OVRESULT_FAIL;
}

template <typename T>
OVRESULT give(T* result, const T& value) {
    if (!result) return OVRESULT_FAIL;
    *result = value;
    return 0;
}

}  // namespace interop

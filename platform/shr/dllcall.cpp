#include "shr/dllcall.h"

#include <ffi.h>

#include <vector>

#include "win/latelibrary.h"

struct shr_dllcall {
    mutable ffi_cif interface;  // libffi only reads it
    std::vector<ffi_type*> parameters;
    decltype(&ffi_call) call;
};

namespace {

const win::late_library& ffi() {
    static const win::late_library it("libffi.so.8");
    return it;
}

// With size and alignment filled in, so that libffi writes nothing into these constants.
constexpr ffi_type types[] = {
    {8, 8, FFI_TYPE_SINT64, nullptr}, {4, 4, FFI_TYPE_FLOAT, nullptr}, {8, 8, FFI_TYPE_DOUBLE, nullptr}};

ffi_type* type_of(shr_dllcall_type type) { return const_cast<ffi_type*>(&types[static_cast<int>(type)]); }

}  // namespace

void shr_dllcall_deleter::operator()(shr_dllcall* call) const { delete call; }

const char16_t* shr_dllcall_missing_library() { return ffi() ? nullptr : u"libffi.so.8"; }

shr_dllcall_owner shr_dllcall_describe(shr_dllcall_type result,
                                       std::span<const shr_dllcall_type> parameters) {
    const auto prepare = LATE_FUNCTION(ffi(), ffi_prep_cif);
    shr_dllcall_owner made(new shr_dllcall{{}, {}, LATE_FUNCTION(ffi(), ffi_call)});
    if (!prepare || !made->call || parameters.size() > shr_dllcall_most_arguments) return nullptr;
    for (shr_dllcall_type each : parameters) made->parameters.push_back(type_of(each));
    const auto count = static_cast<unsigned>(parameters.size());
    if (prepare(&made->interface, FFI_DEFAULT_ABI, count, type_of(result), made->parameters.data()) != FFI_OK)
        return nullptr;
    return made;
}

std::uint64_t shr_dllcall_invoke(const shr_dllcall& call, void* function, std::uint64_t* arguments) {
    void* places[shr_dllcall_most_arguments];
    for (unsigned i = 0; i < call.interface.nargs; ++i) places[i] = &arguments[i];
    std::uint64_t result = 0;
    call.call(&call.interface, FFI_FN(function), &result, places);
    return result;
}

/*
 * Gives components blobs that each own one block of memory, laid out as the length, the bytes and
 * a closing 0. Both factories copy their input into such a block, so a blob never shares memory
 * with its source. Parts and clones are made by the same factory and are independent too. A blob
 * without a block is null, which differs from a blob of length 0.
 */
#include "interopblob.h"

#include <cstring>
#include <memory>

#include "objmgr/interopobject.h"

namespace {

using namespace interop;

// A length of 32 bits, the bytes, and a 0 behind them.
using buffer = std::unique_ptr<std::uint8_t, decltype(&shr_delete)>;
constexpr std::uint64_t length_size = sizeof(std::uint32_t);

// Copies the bytes, or makes a buffer of zeros without them. Returns null when memory runs out.
buffer make_buffer(std::uint32_t length, const void* bytes) {
    // Five bytes need 4 + 5 + 1 = 10. The sum has 64 bits, so a length near the 32-bit limit can't
    // wrap to a small size.
    std::uint64_t size = length_size + length + 1;
    buffer made(static_cast<std::uint8_t*>(shr_new(size)), shr_delete);
    if (!made) return made;
    std::memset(made.get(), 0, size);
    std::memcpy(made.get(), &length, length_size);
    if (bytes) std::memcpy(made.get() + length_size, bytes, length);
    return made;
}

class OVIBlobImpl
    : public object<answers<OVIBlob, OVIID_OVIBlob>, answers<OVIBlobRuntime, OVIID_OVIBlobRuntime>> {
  public:
    explicit OVIBlobImpl(buffer&& held) : buffer_(std::move(held)) {}

    OVRESULT GetLength(std::uint32_t* count) override {
        return buffer_ ? give(count, length()) : OVRESULT_FAIL;
    }
    OVRESULT GetData(std::uint8_t** data) override { return buffer_ ? give(data, bytes()) : OVRESULT_FAIL; }
    OVRESULT CopyFrom(std::uint32_t offset, OVIBlob* other) override {
        std::uint32_t count;
        std::uint8_t* data;
        // The other blob must fit completely behind the offset, as the buffer never grows.
        if (!other || other->GetLength(&count) || other->GetData(&data) || !holds(offset, count))
            return OVRESULT_FAIL;
        // `other` may be this same blob, so source and target may overlap.
        std::memmove(bytes() + offset, data, count);
        return 0;
    }
    OVRESULT GetSubBlob(std::uint32_t offset, std::uint32_t count, OVIBlob** part) override {
        return holds(offset, count) ? CreateOVIBlob(count, bytes() + offset, part) : OVRESULT_FAIL;
    }
    OVRESULT Clone(OVIBlob** copy) override {
        return buffer_ ? CreateOVIBlob(length(), bytes(), copy)
                       : create<OVIBlobImpl>(copy, buffer(nullptr, shr_delete));
    }
    OVRESULT IsNull(std::uint32_t* null) override { return give(null, std::uint32_t{!buffer_}); }
    OVRESULT GetBuffer(void** held) override { return give(held, static_cast<void*>(buffer_.get())); }

  private:
    std::uint32_t length() const {
        std::uint32_t length;
        std::memcpy(&length, buffer_.get(), length_size);
        return length;
    }
    std::uint8_t* bytes() const { return buffer_.get() + length_size; }
    bool holds(std::uint32_t offset, std::uint32_t count) const {
        // Added in 32 bits, offset 4294967295 and count 2 would wrap to 1 and pass. An empty range
        // right at the end is allowed.
        return buffer_ && std::uint64_t{offset} + count <= length();
    }

    buffer buffer_;
};

template <typename Interface>
OVRESULT create_over(buffer made, Interface** blob) {
    // Cleared first, so the caller finds null when memory for the buffer ran out.
    if (blob) *blob = nullptr;
    return made ? create<OVIBlobImpl>(blob, std::move(made)) : OVRESULT_FAIL;
}

}  // namespace

OVRESULT CreateOVIBlob(std::uint32_t length, const void* bytes, OVIBlob** blob) {
    return create_over(make_buffer(length, bytes), blob);
}

OVRESULT CreateOVIBlobRuntime(const void* held, OVIBlobRuntime** blob) {
    // No data makes a null blob and is not a failure.
    if (!held) return create<OVIBlobImpl>(blob, buffer(nullptr, shr_delete));
    std::uint32_t length;
    std::memcpy(&length, held, length_size);
    return create_over(make_buffer(length, static_cast<const std::uint8_t*>(held) + length_size), blob);
}

#include "interopstring.h"

#include "objmgr/interopobject.h"

namespace {

// The longest text that Append() and Insert() make, since the interface tells lengths in 32 bits.
constexpr std::uint64_t longest_text = 0x7FFFFFFF;

class OVIStringImpl : public interop::object<interop::answers<OVIString, OVIID_OVIString>> {
  public:
    OVIStringImpl() = default;
    ~OVIStringImpl() { shr_delete(text_); }

    bool assign(const char16_t* text) {
        if (text) text_ = shr_strdup(text);
        return !text || text_;
    }

    OVRESULT GetString(const char16_t** text) override { return interop::give<const char16_t*>(text, text_); }
    OVRESULT GetLength(std::uint32_t* length) override { return interop::give(length, this->length()); }
    OVRESULT GetCharAt(std::uint32_t index, std::uint16_t* unit) override {
        return index < length() ? interop::give<std::uint16_t>(unit, text_[index]) : OVRESULT_FAIL;
    }
    OVRESULT Append(OVIString* other) override { return other ? splice(length(), other) : 0; }
    OVRESULT Insert(std::uint32_t position, OVIString* other) override {
        if (!text_) return OVRESULT_FAIL;
        if (!other) return 0;
        std::uint32_t added;
        if (other->GetLength(&added)) return OVRESULT_FAIL;
        if (added == 0) return 0;
        return position < length() ? splice(position, other) : OVRESULT_FAIL;
    }
    OVRESULT Substring(std::uint32_t start, std::uint32_t end, OVIString** part) override;
    OVRESULT Clone(OVIString** copy) override { return CreateOVIString(text_, copy); }
    OVRESULT IsNull(std::uint32_t* null) override { return interop::give(null, std::uint32_t{!text_}); }
    OVRESULT Compare(OVIString* other, std::int32_t* order) override;

  private:
    std::uint32_t length() const {
        return text_ ? static_cast<std::uint32_t>(std::char_traits<char16_t>::length(text_)) : 0;
    }
    OVRESULT splice(std::uint32_t position, OVIString* other);

    char16_t* text_ = nullptr;
};

OVRESULT OVIStringImpl::splice(std::uint32_t position, OVIString* other) {
    const char16_t* added;
    if (other->GetString(&added)) return OVRESULT_FAIL;
    std::uint64_t own_length = length();
    std::uint64_t added_length = added ? std::char_traits<char16_t>::length(added) : 0;
    if (own_length + added_length == 0) return 0;
    if (own_length + added_length > longest_text) return OVRESULT_FAIL;
    auto* joined = static_cast<char16_t*>(shr_new((own_length + added_length + 1) * sizeof(char16_t)));
    if (!joined) return OVRESULT_FAIL;
    char16_t* end = std::copy_n(text_, position, joined);
    end = std::copy_n(added, added_length, end);
    end = std::copy_n(text_ + position, own_length - position, end);
    *end = 0;
    shr_delete(text_);
    text_ = joined;
    return 0;
}

OVRESULT OVIStringImpl::Substring(std::uint32_t start, std::uint32_t end, OVIString** part) {
    if (!part || end >= length() || start >= end) return OVRESULT_FAIL;
    return CreateOVIString(std::u16string(text_ + start, end - start).c_str(), part);
}

OVRESULT OVIStringImpl::Compare(OVIString* other, std::int32_t* order) {
    if (!text_ || !other || !order) return OVRESULT_FAIL;
    const char16_t* text;
    if (OVRESULT result = other->GetString(&text)) return result;
    if (!text) return OVRESULT_FAIL;
    int compared = std::u16string_view(text_).compare(text);
    *order = (compared > 0) - (compared < 0);
    return 0;
}

}  // namespace

OVRESULT CreateOVIString(const char16_t* text, OVIString** string) {
    if (!string) return OVRESULT_FAIL;
    *string = nullptr;
    auto* made = slots::make<OVIStringImpl>();
    if (!made) return OVRESULT_FAIL;
    if (!made->assign(text)) {
        made->destroy(slots::free_memory);
        return OVRESULT_FAIL;
    }
    made->AddRef();
    *string = made;
    return 0;
}

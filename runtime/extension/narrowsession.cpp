// The session for libraries with 8-bit texts: the same operations, with texts turned into UTF-16 and back.
//
// A text that the session lends is a copy here, until the extension releases it or the session ends. Texts
// that extensions release by other operations belong to the extensions.
#include <algorithm>
#include <type_traits>

#include "extensionsession.h"
#include "shr/ansi.h"

namespace {

// Converts arguments for the session with UTF-16 texts.
template <typename Given>
Given widened(Given given) {
    return given;
}
struct wide_text {
    bool is_null;
    std::u16string text;
    operator const char16_t*() const { return is_null ? nullptr : text.c_str(); }
};
wide_text widened(const char* given) { return {!given, given ? shr::from_ansi_replacing(given) : u""}; }
IOV_Session::marshaler* widened(IOV_SessionA::marshaler* given) {
    return reinterpret_cast<IOV_Session::marshaler*>(given);
}

class narrow_session final : public IOV_SessionA {
  public:
    explicit narrow_session(COV_Session& session) : session_(session) {}

#define OV_SLOT(number, result, name, parameters, arguments) \
    result name parameters override { return operation<number, result, &COV_Session::name>{*this} arguments; }
#include "ovxslots.def"
#undef OV_SLOT

  private:
    // Slots that make a text for the extension; the slot behind each one releases the text.
    static constexpr bool is_made(int slot) {
        return slot == 237 || slot == 239 || slot == 241 || slot == 245;
    }
    static constexpr bool is_released(int slot) { return is_made(slot - 1); }
    static constexpr int release_string = 280;

    template <int slot, typename Result, auto wide>
    struct operation {
        narrow_session& own;

        template <typename... Given>
        Result operator()(Given... given) const {
            COV_Session& session = own.session_;
            if constexpr (slot == release_string) {
                own.release(given...);
            } else if constexpr (is_released(slot)) {
                (session.FreeSessionMemory(const_cast<char*>(given)), ...);
            } else if constexpr (std::is_same_v<Result, text>) {
                const char16_t* found = (session.*wide)(widened(given)...);
                if (!found) return nullptr;
                const std::string converted = shr::to_ansi_replacing(found);
                if (!is_made(slot)) return own.lend(converted);
                session.FreeSessionMemory(const_cast<char16_t*>(found));
                return own.block(converted);
            } else if constexpr (std::is_pointer_v<Result>) {
                return reinterpret_cast<Result>((session.*wide)(widened(given)...));
            } else {
                return (session.*wide)(widened(given)...);
            }
        }
    };

    const char* lend(const std::string& text) { return lent_.emplace_back(text).c_str(); }
    void release(const char* text) {
        const auto found = std::find_if(lent_.begin(), lent_.end(),
                                        [text](const std::string& each) { return each.c_str() == text; });
        if (found != lent_.end()) lent_.erase(found);
    }
    const char* block(const std::string& text) const {
        auto* made = static_cast<char*>(shr_heap_alloc(session_.session->heap, text.size() + 1, 0));
        if (made) std::copy_n(text.c_str(), text.size() + 1, made);
        return made;
    }

    COV_Session& session_;
    std::list<std::string> lent_;
};

}  // namespace

IOV_SessionA* COV_Session::narrow() {
    if (!narrow_) narrow_ = std::make_shared<narrow_session>(*this);
    return narrow_.get();
}

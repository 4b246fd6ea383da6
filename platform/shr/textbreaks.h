// ICU's iterator over the places where a line may break, or a word or character ends.
#pragma once

#include <unicode/ubrk.h>

#include <string_view>

#include "win/icu.h"

namespace shr {

// Opening an iterator takes long, so each thread keeps its own.
class text_breaks {
  public:
    constexpr explicit text_breaks(UBreakIteratorType kind) : kind_(kind) {}
    ~text_breaks() {
        if (opened_) ICU(ubrk_close)(opened_);
    }
    text_breaks(const text_breaks&) = delete;
    text_breaks& operator=(const text_breaks&) = delete;

    // Returns the iterator for this text, which must stay where it is. Null when it can't be opened.
    UBreakIterator* in(std::u16string_view text) {
        UErrorCode status = U_ZERO_ERROR;
        if (!opened_) opened_ = ICU(ubrk_open)(kind_, "", nullptr, 0, &status);
        if (opened_) ICU(ubrk_setText)(opened_, text.data(), static_cast<std::int32_t>(text.size()), &status);
        return U_FAILURE(status) ? nullptr : opened_;
    }

  private:
    UBreakIteratorType kind_;
    UBreakIterator* opened_ = nullptr;
};

}  // namespace shr

#include "distrib/failures.h"

#include <algorithm>
#include <iterator>

#include "shr/format.h"
#include "win/module.h"

namespace distrib {

namespace {

constexpr std::size_t longest_text = 511;

struct failure_row {
    ob_status code;
    std::uint16_t message, detail;
};

constexpr failure_row rows[] = {
#define FAILURE(name, bits, message, detail) {status::code(bits), message, detail},
#include "distrib/failures.def"
#undef FAILURE
};

std::u16string from_table(std::uint16_t message, std::span<const detail> details, std::uint32_t place) {
    const std::u16string_view format = win::find_string(message);
    if (format.empty()) return u"<no message found>";
    std::u16string text = fill(format, details, place);
    if (text.size() > longest_text) text.resize(longest_text);
    return text;
}

// Returns the next detail of that kind; `taken` counts those returned before.
template <typename Kind>
Kind next(std::span<const detail> details, std::size_t& taken, Kind otherwise) {
    std::size_t index = 0;
    for (const detail& one : details)
        if (std::holds_alternative<Kind>(one) && index++ == taken) {
            taken++;
            return std::get<Kind>(one);
        }
    return otherwise;
}

}  // namespace

std::u16string fill(std::u16string_view format, std::span<const detail> details, std::uint32_t otherwise) {
    std::u16string result;
    std::size_t texts = 0, numbers = 0;
    while (!format.empty()) {
        const std::size_t start = std::min(format.find(u'%'), format.size());
        result += format.substr(0, start);
        format.remove_prefix(start);
        if (format.empty()) break;
        const std::size_t end = format.find_first_not_of(u"%0123456789.l");
        if (end == format.npos) break;
        const std::u16string conversion(format.substr(0, end + 1));
        format.remove_prefix(end + 1);
        if (conversion.back() == u's')
            result += next(details, texts, std::u16string_view());
        else
            result += shr::format(conversion.c_str(), next(details, numbers, otherwise));
    }
    return result;
}

failure fail(ob_status code, std::initializer_list<detail> details, std::uint32_t place) {
    if (code >= 0) return {};
    const auto row = std::ranges::find(rows, code, &failure_row::code);
    failure result;
    if (row == std::end(rows)) {
        result = fail(failures::general, {static_cast<std::uint32_t>(code)}, place);
        result.code = code;
        return result;
    }
    const std::span<const detail> given(details.begin(), details.size());
    result.code = code;
    result.number = static_cast<std::uint16_t>(row->message - 20500);
    if (row->detail) {
        const std::u16string why = from_table(row->detail, given, place);
        const detail only = why;
        result.text = from_table(row->message, {&only, 1}, place);
    } else {
        result.text = from_table(row->message, given, place);
    }
    return result;
}

failure fail_to_communicate(ob_status reason, std::uint32_t place) {
    const std::u16string numbers = shr::format(u"(%08X) (%08X)", static_cast<std::uint32_t>(reason), place);
    return fail(failures::communication, {numbers}, place);
}

}  // namespace distrib

#include <algorithm>
#include <mutex>
#include <vector>

#include "win/desk.h"
#include "win/error.h"
#include "win/module.h"

namespace win {

namespace {

struct string_tables {
    std::mutex lock;
    std::vector<std::span<const string_entry>> all;
};

string_tables& tables() {
    static string_tables& only = *new string_tables;
    return only;
}

}  // namespace

void register_strings(std::span<const string_entry> table) {
    std::scoped_lock guard(tables().lock);
    tables().all.insert(tables().all.begin(), table);
}

std::u16string_view find_string(std::uint32_t number) {
    std::scoped_lock guard(tables().lock);
    for (const auto& table : tables().all) {
        const auto found =
            std::lower_bound(table.begin(), table.end(), number,
                             [](const string_entry& entry, auto wanted) { return entry.number < wanted; });
        if (found != table.end() && found->number == number) return found->text;
    }
    return {};
}

}  // namespace win

int LoadStringW(std::uint32_t number, char16_t* buffer, int capacity) {
    const std::u16string_view text = win::find_string(number);
    if (text.empty()) SetLastError(ERROR_RESOURCE_NAME_NOT_FOUND);
    return win::copy_text(text, buffer, capacity);
}

#include <mutex>
#include <unordered_map>

#include "win/desk.h"
#include "win/error.h"
#include "win/message.h"
#include "win/names.h"

namespace win {

namespace {

constexpr std::uintptr_t first_atom = 0xC000, numbers = 0x10000;

struct atom_table {
    std::mutex lock;
    std::unordered_map<std::u16string, ATOM> atoms;
};

atom_table& table() {
    static atom_table& only = *new atom_table;
    return only;
}

bool is_number(const char16_t* name) { return reinterpret_cast<std::uintptr_t>(name) < numbers; }
ATOM as_number(const char16_t* name) { return static_cast<ATOM>(reinterpret_cast<std::uintptr_t>(name)); }

}  // namespace

ATOM add_atom(const char16_t* name) {
    if (is_number(name)) return as_number(name);
    std::scoped_lock guard(table().lock);
    auto& atoms = table().atoms;
    std::u16string key = win::folded(name);
    if (const auto found = atoms.find(key); found != atoms.end()) return found->second;
    if (atoms.size() >= numbers - first_atom) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return 0;
    }
    return atoms.emplace(std::move(key), static_cast<ATOM>(first_atom + atoms.size())).first->second;
}

ATOM find_atom(const char16_t* name) {
    if (is_number(name)) return as_number(name);
    std::scoped_lock guard(table().lock);
    const auto found = table().atoms.find(win::folded(name));
    return found == table().atoms.end() ? 0 : found->second;
}

}  // namespace win

std::uint32_t RegisterWindowMessageW(const char16_t* name) { return win::add_atom(name); }

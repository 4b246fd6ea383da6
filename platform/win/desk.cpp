#include "win/desk.h"

#include <deque>

#include "win/error.h"
#include "win/thread.h"

namespace win {

namespace {

struct place {
    std::atomic<std::uint32_t> handle;  // 0 while free
    std::atomic<std::uint32_t> thread_id;
    std::atomic<WNDPROC> procedure;
    std::atomic<window_part*> part;
    window* record;
    std::uint32_t uses;
};

constexpr std::uint32_t place_count = 0x10000, fewest_free = 1024, last_use = 0x7FFF;
constinit place places[place_count]{};
std::uint32_t used_places = 1;  // index 0 is never used
std::deque<std::uint32_t> free_places;

place* find_place(HWND handle) {
    const auto number = reinterpret_cast<std::uintptr_t>(handle);
    place& found = places[number % place_count];
    return number && found.handle.load(std::memory_order_acquire) == number ? &found : nullptr;
}

// Returns the index of a free place, 0 when there is none. The one that has been free longest comes first, so
// that a window's number does not come back soon.
std::uint32_t take_place() {
    if (free_places.size() < fewest_free && used_places < place_count) return used_places++;
    if (free_places.empty()) return 0;
    const std::uint32_t index = free_places.front();
    free_places.pop_front();
    return index;
}

}  // namespace

constinit window_layer* upper_layer = nullptr;

desk& the_desk() {
    static desk& only = *new desk;
    return only;
}

window* desk::find(HWND handle) {
    const place* found = find_place(handle);
    if (found) return found->record;
    SetLastError(ERROR_INVALID_WINDOW_HANDLE);
    return nullptr;
}

bool desk::add(std::unique_ptr<window>& record) {
    const std::uint32_t index = take_place();
    if (!index) return false;
    place& taken = places[index];
    taken.uses = taken.uses % last_use + 1;
    const std::uint32_t number = taken.uses * place_count + index;
    record->handle = reinterpret_cast<HWND>(std::uintptr_t{number});
    ++record->its_class->windows;
    this_thread().had_windows = true;
    taken.thread_id.store(record->thread_id, std::memory_order_relaxed);
    taken.procedure.store(record->its_class->info.lpfnWndProc, std::memory_order_relaxed);
    taken.part.store(record->part.get(), std::memory_order_relaxed);
    taken.record = record.release();
    taken.handle.store(number, std::memory_order_release);
    return true;
}

void desk::remove(window* record, std::vector<std::unique_ptr<window>>& removed) {
    while (record->first_child) remove(record->first_child, removed);
    unlink(record);
    place& left = *find_place(record->handle);
    left.handle.store(0, std::memory_order_release);
    left.record = nullptr;
    free_places.push_back(static_cast<std::uint32_t>(&left - places));
    --record->its_class->windows;
    removed.emplace_back(record);
}

void desk::link(window* child, window* parent, bool last) {
    link_behind(child, parent, last ? parent->last_child : nullptr);
}

void desk::link_behind(window* child, window* parent, window* other) {
    window*& place = other ? other->next : parent->first_child;
    child->parent = parent;
    child->previous = other;
    child->next = place;
    place = child;
    (child->next ? child->next->previous : parent->last_child) = child;
}

void desk::unlink(window* child) {
    (child->previous ? child->previous->next : child->parent->first_child) = child->next;
    (child->next ? child->next->previous : child->parent->last_child) = child->previous;
}

std::uint32_t thread_of(HWND handle) {
    const place* found = find_place(handle);
    if (!found) return 0;
    const std::uint32_t id = found->thread_id.load(std::memory_order_acquire);
    return find_place(handle) ? id : 0;
}

window_part* part_of(HWND handle) {
    const place* found = find_place(handle);
    return found ? found->part.load(std::memory_order_relaxed) : nullptr;
}

WNDPROC procedure_of(HWND handle) {
    const place* found = find_place(handle);
    return found ? found->procedure.load(std::memory_order_relaxed) : nullptr;
}

void set_procedure(HWND handle, WNDPROC procedure) {
    if (place* found = find_place(handle)) found->procedure.store(procedure, std::memory_order_relaxed);
}

LRESULT call_window(HWND handle, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    const WNDPROC procedure = procedure_of(handle);
    if (message - first_layer_message < layer_message_count && upper_layer && procedure)
        return upper_layer->own_message(handle, message, wparam, lparam);
    return procedure ? procedure(handle, message, wparam, lparam) : 0;
}

void drop_windows(thread& ended) {
    std::vector<std::unique_ptr<window>> removed;
    std::scoped_lock guard(the_desk().lock);
    for (std::uint32_t index = 1; ended.had_windows && index < used_places; ++index)
        if (places[index].handle && places[index].thread_id == ended.id)
            the_desk().remove(places[index].record, removed);
}

}  // namespace win

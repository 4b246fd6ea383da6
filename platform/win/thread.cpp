#include "win/thread.h"

#include <pthread.h>

#include <mutex>
#include <unordered_map>

#include "win/error.h"
#include "win/wait.h"

namespace win {

constinit thread_local thread_locals local{};

namespace {

struct directory {
    std::mutex lock;
    std::unordered_map<std::uint32_t, std::shared_ptr<thread>> threads;
    std::uint32_t last_id = 0;
    pthread_key_t key;  // its destructor runs after those of all C++ thread-local objects

    directory() { pthread_key_create(&key, end); }
    static void end(void* record);

    std::shared_ptr<thread> add(std::uint32_t id) {
        auto record = std::make_shared<thread>();
        std::scoped_lock guard(lock);
        while (!id || id == 0xFFFFFFFF || threads.contains(id)) id = ++last_id;
        record->id = id;
        threads.emplace(id, record);
        return record;
    }
    std::shared_ptr<thread> remove(std::uint32_t id) {
        std::scoped_lock guard(lock);
        auto node = threads.extract(id);
        return node ? node.mapped() : nullptr;
    }
};

// Never destroyed: threads may still run while the process ends.
directory& all() {
    static directory& threads = *new directory;
    return threads;
}

void adopt(thread& record) {
    local.id = record.id;
    local.record = &record;
    pthread_setspecific(all().key, &record);
}

void directory::end(void* ended) {
    auto record = all().remove(static_cast<thread*>(ended)->id);
    record->queue.close();
    drop_windows(*record);
    record->part.reset();
    drop_signal_stack(*record);
    local.record = nullptr;
    if (record->handle) mark_ended(record->handle);
}

struct start_data {
    std::shared_ptr<thread> record;
    THREADPROC start;
    void* argument;
};

void* run(void* context) {
    std::unique_ptr<start_data> data(static_cast<start_data*>(context));
    adopt(*data->record);
    const auto start = data->start;
    const auto argument = data->argument;
    data.reset();
    start(argument);
    return nullptr;
}

}  // namespace

thread& register_this_thread() {
    auto record = all().add(local.id);
    adopt(*record);
    return *record;
}

std::shared_ptr<thread> find_thread(std::uint32_t id) {
    std::scoped_lock guard(all().lock);
    const auto found = all().threads.find(id);
    return found == all().threads.end() ? nullptr : found->second;
}

}  // namespace win

std::uint32_t GetCurrentThreadId() { return win::this_thread_id(); }

HANDLE CreateThread(std::size_t stack_size, THREADPROC start, void* argument, std::uint32_t* thread_id) {
    auto record = win::all().add(0);
    const std::uint32_t id = record->id;
    auto* handle = new win::waitable(win::waitable::kind::thread);
    handle->retain();  // one count for the thread, one for the caller
    record->handle = handle;

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    int failed =
        stack_size ? pthread_attr_setstacksize(&attributes, (stack_size + 0xFFFF) & ~std::size_t{0xFFFF}) : 0;
    std::unique_ptr<win::start_data> data(new win::start_data{std::move(record), start, argument});
    pthread_t started;
    if (!failed) failed = pthread_create(&started, &attributes, win::run, data.get());
    pthread_attr_destroy(&attributes);
    if (failed) {
        win::all().remove(id);
        handle->release();
        handle->release();
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    data.release();
    if (thread_id) *thread_id = id;
    return handle;
}

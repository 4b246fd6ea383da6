// What subsystems keep with a record or a session until that ends: one of each type.
//
//     struct bold_days { std::vector<shr_datetime> all; };
//     record->attached.get<bold_days>().all.clear();
//     session->attached->get<open_files>()
//
// A session's end with it, behind its last object; what needs the session's windows belongs to these
// (sessionwindows.h). They are its thread's own. Others may look for one while they hold the session's lock.
#pragma once

#include <atomic>
#include <memory>

class attachments {
  public:
    struct attachment {
        explicit attachment(const char* its_type) : type(its_type) {}
        attachment(const attachment&) = delete;
        attachment& operator=(const attachment&) = delete;
        virtual ~attachment() = default;

        const char* const type;
        attachment* previous = nullptr;
    };

    attachments() = default;
    attachments(const attachments&) = delete;
    attachments& operator=(const attachments&) = delete;
    ~attachments() {
        while (take_last()) continue;
    }

    // Made when it is first asked for; it stays where it is.
    template <typename Type>
    Type& get() {
        if (Type* found = find<Type>()) return *found;
        auto made = std::make_unique<holder<Type>>();
        made->previous = last_.load(std::memory_order_relaxed);
        last_.store(made.get(), std::memory_order_release);
        return made.release()->object;
    }
    // Null when it has not been asked for yet.
    template <typename Type>
    Type* find() const {
        for (attachment* each = last_.load(std::memory_order_acquire); each; each = each->previous)
            if (each->type == &type_of<Type>) return &static_cast<holder<Type>*>(each)->object;
        return nullptr;
    }

    // The last one made goes first. Null when there is none.
    std::unique_ptr<attachment> take_last() {
        attachment* const last = last_.load(std::memory_order_relaxed);
        if (last) last_.store(last->previous, std::memory_order_relaxed);
        return std::unique_ptr<attachment>(last);
    }

  private:
    template <typename Type>
    static inline char type_of = 0;  // told apart by its address

    template <typename Type>
    struct holder : attachment {
        holder() : attachment(&type_of<Type>) {}
        Type object{};
    };

    std::atomic<attachment*> last_ = nullptr;
};

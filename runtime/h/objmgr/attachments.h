// Data that subsystems attach to a record or a session: at most one object of each type.
//
//     struct bold_days { std::vector<shr_datetime> all; };
//     record->attached.get<bold_days>().all.clear();
//     session->attached->get<open_files>()
//
// Attachments end with their record or session, those of a session after its last object. Data that needs the
// session's windows is attached to these instead (sessionwindows.h). Only the session's thread may use get();
// others may call find() while they hold the session's lock.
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

    // Returns the object of the type, which is made at the first call and never moves.
    template <typename Type>
    Type& get() {
        if (Type* found = find<Type>()) return *found;
        auto made = std::make_unique<holder<Type>>();
        made->previous = last_.load(std::memory_order_relaxed);
        last_.store(made.get(), std::memory_order_release);
        return made.release()->object;
    }
    // Returns null before the first get() for the type.
    template <typename Type>
    Type* find() const {
        for (attachment* each = last_.load(std::memory_order_acquire); each; each = each->previous)
            if (each->type == &type_of<Type>) return &static_cast<holder<Type>*>(each)->object;
        return nullptr;
    }

    // Takes out the newest attachment. Returns null when there is none.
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

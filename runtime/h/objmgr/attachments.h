// What subsystems keep with a record or a session until that ends: one of each type.
//
//     struct bold_days { std::vector<shr_datetime> all; };
//     record->attached.get<bold_days>().all.clear();
#pragma once

#include <memory>
#include <vector>

class attachments {
  public:
    attachments() = default;
    attachments(const attachments&) = delete;
    attachments& operator=(const attachments&) = delete;
    // The last one made goes first.
    ~attachments() {
        while (!all_.empty()) drop_last();
    }

    // Made when it is first asked for; it stays where it is.
    template <typename Type>
    Type& get() {
        if (Type* found = find<Type>()) return *found;
        auto made = std::make_unique<Type>();
        all_.push_back({&type_of<Type>, made.get(), [](void* each) { delete static_cast<Type*>(each); }});
        return *made.release();
    }
    // Null when nobody has asked for it.
    template <typename Type>
    Type* find() const {
        for (const attachment& each : all_)
            if (each.type == &type_of<Type>) return static_cast<Type*>(each.object);
        return nullptr;
    }

  private:
    struct attachment {
        const char* type;
        void* object;
        void (*end)(void*);
    };
    template <typename Type>
    static inline char type_of = 0;  // told apart by its address

    void drop_last() {
        const attachment last = all_.back();
        all_.pop_back();
        last.end(last.object);
    }

    std::vector<attachment> all_;
};

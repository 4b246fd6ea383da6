// A profile: the time that a run has spent in each routine, line and call.
//
// It gets one activity after the other, from a trace or a running program. An entry pushes an activation on a
// stack. Its time is counted at the exit, so activations without an exit don't count. Times are in ticks. A
// routine's total is that of its outermost activations, so that recursion isn't counted twice.
#pragma once

#include <deque>
#include <map>
#include <unordered_map>

#include "objmgr/slots.h"
#include "recorder.h"
#include "reflect/levelobject.h"

namespace tracing {

class activity_names;
class profile;
class profiled_routine;
class profiled_line;
class trace_object;

// The base of all nodes that scripts get as objects.
template <typename Node>
class level_node : public QuillonLevelObject {
  public:
    const char16_t* scriptClassName() final { return Node::script_class; }
    // The profile owns its nodes.
    void* destroy(std::uint32_t) final { return this; }
};

struct cost {
    std::uint64_t all = 0, least = UINT64_MAX, most = 0;

    std::uint64_t lowest() const { return least == UINT64_MAX ? 0 : least; }  // 0 if there were no calls
    void add(std::uint64_t ticks) { add({ticks, ticks, ticks}); }
    void add(const cost& other) {
        all += other.all;
        least = std::min(least, other.least);
        most = std::max(most, other.most);
    }
};
struct costs {
    std::uint32_t hits = 0;
    cost self, total;
    double percent_self = 0, percent_total = 0;

    void add(std::uint64_t own, std::uint64_t whole) {
        ++hits;
        self.add(own);
        total.add(whole);
    }
    void add(const costs& other) {
        hits += other.hits;
        self.add(other.self);
        total.add(other.total);
    }
};

class profiled_call final : public level_node<profiled_call> {
  public:
    static constexpr char16_t script_class[] = u"ProfileCall";
    profiled_call(profiled_routine& from, profiled_line* at, profiled_routine& to)
        : caller(from), line(at), called(to) {}

    profiled_routine& caller;
    profiled_line* line;  // null when the calls of several lines are merged
    profiled_routine& called;
    costs spent;  // the percentages refer to the called routine
    std::uint64_t outermost = 0;
    double percent_of_caller = 0;
};

class profiled_line final : public level_node<profiled_line> {
  public:
    static constexpr char16_t script_class[] = u"ProfileLine";
    profiled_line(profiled_routine& its_routine, std::uint32_t its_number)
        : routine(its_routine), number(its_number) {}

    profiled_routine& routine;
    const std::uint32_t number;  // 0 for the time before the first line
    costs spent;
    std::vector<profiled_call*> calls;
};

class profiled_class final : public level_node<profiled_class> {
  public:
    static constexpr char16_t script_class[] = u"ProfileClass";
    profiled_class(profile& its_profile, std::uint32_t its_handle) : of(its_profile), handle(its_handle) {}

    profile& of;
    const std::uint32_t handle;
    // By slot; creation and destruction come last.
    std::map<std::uint32_t, profiled_routine*> routines;
};

class profiled_routine final : public level_node<profiled_routine> {
  public:
    static constexpr char16_t script_class[] = u"ProfileRoutine";
    using kinds = system_type::profileroutinekind::item;
    profiled_routine(profile& its_profile, std::uint32_t its_kind, profiled_class* its_class,
                     std::uint32_t its_slot)
        : of(its_profile), kind(its_kind), owner(its_class), slot(its_slot) {}

    profiled_line& line(std::uint32_t number);
    // One call for each calling line; with `together` one for each pair of routines.
    std::vector<profiled_call*> calls_in(bool together);
    const std::vector<profiled_call*>& calls_out(bool together);

    profile& of;
    const std::uint32_t kind;
    profiled_class* const owner;  // null for routines without a class
    const std::uint32_t slot;     // for a database statement its code
    costs spent;
    std::uint32_t active = 0;
    std::vector<profiled_call*> incoming, outgoing;
    std::map<std::uint32_t, profiled_line> lines;

  private:
    std::vector<profiled_call*> outgoing_together_;
    std::deque<profiled_call> merged_;
};

class profile {
  public:
    profile();
    profile(const profile&) = delete;
    profile& operator=(const profile&) = delete;

    void take(const told_activity& what);
    // Computes sums and percentages. Must be called once, at the end.
    void finish();

    // In the order of their first entry. The first one stands for the whole run.
    const std::vector<profiled_routine*>& routines() const { return listed_; }
    // The class of database statements comes first.
    std::vector<profiled_class*> classes();

    static std::u16string name_of(const profiled_class& its_class, activity_names& names);
    static std::u16string name_of(const profiled_routine& routine, activity_names& names);

    trace_object* trace = nullptr;  // the trace that the profile is made from; null for a running program

  private:
    struct activation {
        profiled_routine* routine;
        std::uint64_t key;
        profiled_line *called_from, *line;
        std::uint64_t entered, line_entered;
        std::uint64_t called, called_by_line;  // the time spent in called routines
    };

    struct place_of_call {
        const profiled_line* from;
        const profiled_routine* to;

        bool operator==(const place_of_call&) const = default;
        struct hash {
            std::size_t operator()(const place_of_call& place) const {
                return reinterpret_cast<std::uintptr_t>(place.from) * 31 ^
                       reinterpret_cast<std::uintptr_t>(place.to) >> 4;
            }
        };
    };

    profiled_routine& add_routine(std::uint64_t key, const told_activity& what);
    profiled_class& class_of(std::uint32_t handle);
    profiled_call& call_of(const activation& ended);
    void enter(const told_activity& what);
    void end_line(activation& at) const;
    void leave(const told_activity& what);
    void forget_entered();

    std::deque<profiled_routine> routines_;
    std::deque<profiled_call> calls_;
    std::map<std::uint32_t, profiled_class> classes_;  // by group id, then by class id
    profiled_class statements_;
    std::unordered_map<std::uint64_t, profiled_routine*> known_;
    std::unordered_map<place_of_call, profiled_call*, place_of_call::hash> known_calls_;
    std::vector<profiled_routine*> listed_;
    std::vector<activation> entered_;
    profiled_routine& root_;
    std::uint64_t whole_ = 0, now_ = 0;
};

}  // namespace tracing

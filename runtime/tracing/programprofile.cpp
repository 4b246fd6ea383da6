// Prints profiles on standard error: of a running program or of a recorded trace.
#include <cstdio>

#include "activitynames.h"
#include "app/app.h"
#include "models.h"
#include "objmgr/loader.h"
#include "profile.h"
#include "progress.h"
#include "reflect/reflection.h"
#include "tracing/recording.h"
#include "win/utf8.h"

using namespace tracing;

namespace {

// Limits the table of lines alone; the table of routines is printed whole.
constexpr std::size_t most_lines = 20;

// Puts the owner's class before the name, joined by a dot. An SQL statement keeps its bare name
// even if it has an owner, and an owner whose class name is empty adds neither name nor dot.
std::string title_of(const profiled_routine& routine, activity_names& names) {
    std::u16string title = profile::name_of(routine, names);
    if (routine.owner && routine.kind != profiled_routine::kinds::profilesql)
        if (const std::u16string owner = names.class_of_routine(routine.owner->handle); !owner.empty())
            title = owner + u"." + title;
    return win::to_utf8(title);
}

// Sorts by own time, the longest first; equal ones keep their order.
template <typename Each>
std::vector<Each*> by_own_time(std::vector<Each*> all) {
    // Only this function's own copy of the pointers is sorted, so the order within the profile
    // stays as it was.
    std::ranges::stable_sort(all, std::greater(), [](const Each* each) { return each->spent.self.all; });
    return all;
}

class told_profile {
  public:
    // The rate is raised to at least 1 because a recording without a clock has a rate of 0, and
    // the division must stay finite. At 1,000,000,000 ticks per second, 2,500,000 ticks are
    // printed as 0.002500.
    told_profile(profile& made, activity_names& names, std::uint64_t ticks_per_second)
        : made_(made),
          names_(names),
          seconds_per_tick_(1.0 / static_cast<double>(std::max<std::uint64_t>(ticks_per_second, 1))) {}

    // Counts and percentages are printed as they stand in the costs; only ticks are converted
    // here. The profile must therefore be complete before this is called.
    void tell() const {
        std::fprintf(stderr, "\n%10s %12s %7s %12s %7s\n", "calls", "own seconds", "%", "whole", "%");
        for (const profiled_routine* each : by_own_time(made_.routines()))
            tell(each->spent, title_of(*each, names_));
        tell_lines();
    }

  private:
    void tell(const costs& spent, const std::string& title) const {
        std::fprintf(stderr, "%10u %12.6f %7.3f %12.6f %7.3f  %s\n", spent.hits,
                     static_cast<double>(spent.self.all) * seconds_per_tick_, spent.percent_self,
                     static_cast<double>(spent.total.all) * seconds_per_tick_, spent.percent_total,
                     title.c_str());
    }
    // Prints only the own time of lines. The total time would mislead: it counts each level of a recursion.
    void tell_lines() const {
        // The pointers lead into the routines' own line tables, which must not change until the
        // printing is done. Number 0 and lines that were never hit are left out.
        std::vector<profiled_line*> lines;
        for (profiled_routine* routine : made_.routines())
            for (auto& [number, line] : routine->lines)
                if (number && line.spent.hits) lines.push_back(&line);
        // profile_run() doesn't ask for line activities, so a profile may well have no lines; then
        // the heading is left out too.
        if (lines.empty()) return;
        lines = by_own_time(std::move(lines));
        lines.resize(std::min(lines.size(), most_lines));
        std::fprintf(stderr, "\nThe slowest lines, with their shares of the routine\n");
        for (const profiled_line* each : lines)
            std::fprintf(stderr, "%10u %12.6f %7.3f  line %u of %s\n", each->spent.hits,
                         static_cast<double>(each->spent.self.all) * seconds_per_tick_,
                         each->spent.percent_self, each->number, title_of(each->routine, names_).c_str());
    }

    profile& made_;
    activity_names& names_;
    double seconds_per_tick_;
};

// With this kind the base class may count processor ticks instead of nanoseconds, so times can be
// converted only with the rate from ticks_per_second().
constexpr std::uint32_t timer = system_type::timerkind::item::timerclock;

class run_profile final : public activity_recorder {
  public:
    run_profile() : activity_recorder(timer) {}

    void end(COB_THIS* session) override {
        // Detaches the recorder before anything else, so that no activity during the evaluation
        // reaches it. The pointer is declared first and thus destroyed last: this object, with its
        // profile, lives until the function returns.
        const std::unique_ptr<activity_recorder> own(std::exchange(session->recorder, nullptr));
        engine::choose_activities(session, 0);
        made_.finish();
        activity_names names(session);
        // The rate is asked for as late as possible because a counter's rate is measured over the
        // whole run.
        told_profile(made_, names, ticks_per_second()).tell();
    }

  private:
    // Nothing is written to a file here, so each activity is accepted and _ob_trace_event() has no
    // reason to break off the recording.
    bool take(const told_activity& what) override {
        made_.take(what);
        return true;
    }

    profile made_;
};

}  // namespace

// The session holds the recorder by a plain pointer until end() takes it back and destroys it. The
// recorder is attached before activities are switched on, since an activity without one is only
// answered with tracenotopen.
void tracing::profile_run(COB_THIS* session) {
    session->recorder = new run_profile;
    engine::choose_activities(session, profiled_activities);
}

// False means that the file can't be opened as a trace or that no session could be created;
// `is_told` is then left unset. True with `is_told` false means that the reason has been printed.
bool tracing::tell_profile(const char* file, bool* is_told) {
    const std::u16string path = win::from_utf8(file);
    // This temporary reader only checks the header, so a wrong file is refused before a heap and a
    // session are made. It is gone at the end of the statement, and the model opens the file
    // itself.
    if (trace_reader().open(path) != outcome::tracesuccess) return false;
    shr_heap* heap = shr_heap_create(0);
    std::uint32_t status;
    COB_THIS* session = FN_RuntimeCreate(nullptr, nullptr, nullptr, 0, heap, 0, nullptr, &status);
    if (!session) {
        shr_heap_destroy(heap);
        return false;
    }
    auto* model = slots::make<profile_model>();
    progress silent(session);
    *is_told = model->set_file(path) == outcome::tracesuccess &&
               model->build(session, silent) == outcome::tracesuccess && !model->trace.is_damaged();
    // Damage is tested first because it also makes `is_told` false, and would otherwise be
    // reported as missing libraries.
    if (model->trace.is_damaged())
        std::fprintf(stderr, "%s is damaged: a part of the trace is missing\n", file);
    else if (*is_told)
        told_profile(model->made, *model->names(), model->trace.header().ticks_per_second).tell();
    else
        std::fprintf(stderr,
                     "%s was recorded with libraries that are neither where they were nor beside it\n", file);
    // The model was built with this session, so it is released before the session ends.
    model->Release();
    reflection::end_with_heap(session);
    return true;
}

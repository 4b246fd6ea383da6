// The native parts of script objects for trace files, profiles and call trees: a trace with its names.
#pragma once

#include "activitynames.h"
#include "calltree.h"
#include "profile.h"
#include "reader.h"
#include "shr/decimal.h"

namespace tracing {

class progress;

class trace_object : public HeldLevelObject {
  public:
    std::uint32_t AddRef() final { return ++count_; }
    std::uint32_t Release() final {
        const std::uint32_t left = --count_;
        if (!left) destroy(slots::free_memory);
        return left;
    }

    // Converts ticks to seconds, rounded down to a microsecond.
    shr_dec seconds(std::uint64_t ticks) const;
    const std::u16string& path() const { return path_; }
    activity_names* names() const { return names_.get(); }

    trace_reader trace;

  protected:
    // These return outcomes.
    std::uint32_t open(std::u16string_view path);
    std::uint32_t load_names(COB_THIS* session);

  private:
    std::u16string path_;
    std::unique_ptr<activity_names> names_;
    std::uint32_t count_ = 1;  // the script object's reference
};

class opened_trace : public trace_object {
  public:
    static constexpr char16_t script_class[] = u"TraceFile";
    const char16_t* scriptClassName() override { return script_class; }

    std::uint32_t open_all(COB_THIS* session, std::u16string_view path);

    std::uint32_t last_outcome = outcome::tracesuccess;
};

// Reads a whole trace and makes a profile or call tree from it.
class trace_model : public trace_object {
  public:
    std::uint32_t set_file(std::u16string_view path);
    // The script that `told` calls to report progress may do anything, such as release the model.
    std::uint32_t build(COB_THIS* session, progress& told);
    bool is_built() const { return state_ == state::built; }

  protected:
    virtual void take(const told_activity& what) = 0;
    virtual void finish() {}

  private:
    enum class state { empty, growing, built } state_ = state::empty;
};

class profile_model : public trace_model {
  public:
    profile_model() { made.trace = this; }
    static constexpr char16_t script_class[] = u"Profiling";
    const char16_t* scriptClassName() override { return script_class; }

    profile made;

  private:
    void take(const told_activity& what) override { made.take(what); }
    void finish() override { made.finish(); }
};

class tree_model : public trace_model {
  public:
    tree_model() { made.trace = this; }
    static constexpr char16_t script_class[] = u"TraceTree";
    const char16_t* scriptClassName() override { return script_class; }

    call_tree made;

  private:
    void take(const told_activity& what) override { made.take(what); }
};

}  // namespace tracing

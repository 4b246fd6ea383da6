// Output for the dumps of groups: lines of one category in the session's text trace.
#pragma once

#include "objmgr/group.h"
#include "shr/trace.h"

namespace objmgr {

class dump_output {
  public:
    dump_output(COB_THIS* session, std::uint32_t category) : session_(session), category_(category) {}

    template <typename... Arguments>
    void write(const char* format, Arguments... arguments) const {
        shr_trace_select(session_->trace);
        shr_trace_printf(category_, format, arguments...);
    }
    void title(const char* name) const { write("****** %S ******\n", name); }
    COB_THIS* session() const { return session_; }

  private:
    COB_THIS* session_;
    std::uint32_t category_;
};

class dump_indent {
  public:
    explicit dump_indent(const dump_output& output) : trace_(output.session()->trace) {
        shr_trace_indent(trace_);
    }
    ~dump_indent() { shr_trace_outdent(trace_); }
    dump_indent(const dump_indent&) = delete;
    dump_indent& operator=(const dump_indent&) = delete;

  private:
    shr_trace_context* trace_;
};

// Writes the items of a pool, then its bytes. The names of arguments lie in another pool, `names`.
void dump_pool(const dump_output& output, const char* title, const ob_conpool* pool,
               const ob_conpool* names = nullptr);
void dump_code(const dump_output& output, const ob_routine& routine, const ob_pcode_blk* block);
const char* name_of_reference(const ob_lookup_entry& entry);

}  // namespace objmgr

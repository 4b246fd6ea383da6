// Reports to a script how much of a trace has been read.
#pragma once

#include "objmgr/objects.h"
#include "sysfunc/arguments.h"

namespace tracing {

class progress {
  public:
    // Reports nothing until prepare() is called.
    explicit progress(COB_THIS* session) : session_(session) {}
    ~progress();
    progress(const progress&) = delete;
    progress& operator=(const progress&) = delete;

    // Sets the object's routine to call. It gets the number of activities read and that of all, whenever
    // `percent` of them have been read; 0 means after each one. Returns an outcome.
    std::uint32_t prepare(OB_OBJECT* object, const std::u16string& routine, std::int32_t percent);
    void begin(std::uint32_t all) {
        all_ = all;
        interval_ = static_cast<std::uint32_t>(std::uint64_t{all} * percent_ / 100);
    }
    void step();

  private:
    bool is_due() const;

    COB_THIS* session_;
    OB_OBJECT* object_ = nullptr;
    std::uint16_t slot_ = no_index;
    std::uint32_t percent_ = 0, interval_ = 0, read_ = 0, all_ = 0;
};

}  // namespace tracing

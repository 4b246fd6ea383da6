// Finds the library of a program that the user names on a command line. Errors are written to standard error.
#pragma once

#include <new>
#include <optional>
#include <string>

#include "shr/heap.h"
#include "shr/library.h"

namespace app {

class own_heap {
  public:
    own_heap() : heap_(shr_heap_create(0)) {
        if (!heap_) throw std::bad_alloc();
    }
    ~own_heap() { shr_heap_destroy(heap_); }
    own_heap(const own_heap&) = delete;
    own_heap& operator=(const own_heap&) = delete;
    operator shr_heap*() const { return heap_; }

  private:
    shr_heap* heap_;
};

void tell(const std::string& text);

struct program_library {
    std::u16string path, application;
    std::shared_ptr<shr_kept_library> kept;  // makes the run use the version that was examined
};
// Finds a program, which is a library file or a folder of sources. A folder is compiled into the library
// beside it when something has changed. Returns nothing when the program can't be run.
std::optional<program_library> find_program(const char* program);
// Tells why a program doesn't start although it was found.
void tell_fault(const char* program, const program_library& library);

}  // namespace app

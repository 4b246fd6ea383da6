// A document that the user works on in the desktop's program for it.
//
// The program gets a file in a private folder. What it saves there is taken back as soon as it is complete,
// whether the program rewrites the file or puts another in its place. Nothing tells when it closes the file.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "embed/storedfile.h"

namespace embed {

// Whether the desktop has a program that shows files of this media type and name, and would not run them.
bool can_open(const std::string& type, const std::string& name);

enum class opening { done, no_program, failed };

class opened_document {
  public:
    // Gets each new content once, on any thread. It may not wait for a thread that uses this object.
    using receiver = std::function<void(std::string bytes)>;

    // Null unless `result` is `done`. A file that the desktop would run instead of show has no program.
    static std::unique_ptr<opened_document> open(const stored_file& file, receiver saved, opening& result);
    // From now on the program can't save, and tells its user so. Call `take_back` before.
    ~opened_document();
    opened_document(const opened_document&) = delete;
    opened_document& operator=(const opened_document&) = delete;

    // Whether the file is still there: the user may have cleaned up.
    bool is_there() const;
    // Has the program show the file once more, with all that was saved.
    [[nodiscard]] bool show() const;
    // Gives the receiver what the program has saved, if that has not come yet. Waits for a program that is
    // just writing, some seconds at most.
    void take_back();

  private:
    struct watch;
    opened_document() = default;

    std::string type_;
    std::unique_ptr<watch> watch_;
};

}  // namespace embed

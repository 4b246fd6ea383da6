// A file in which the answers of fontconfig are kept for the user. Reading its settings takes fontconfig
// longer than all else that a program does with text before its first window opens.
//
// The file also says what the answers depend on: the files and folders that fontconfig has read, the places
// where it would find others, and the environment. An answer is valid as long as none of that has changed.
#pragma once

#include <fontconfig/fontconfig.h>

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace draw {

// Belongs to one thread at a time.
class font_answers {
  public:
    // Construct it before the first call of fontconfig. With an empty name nothing is kept.
    explicit font_answers(std::string file);

    // Returns an answer, which the caller destroys, or null when fontconfig must be asked.
    FcPattern* find(const std::string& question);
    void keep(const std::string& question, FcPattern* found);

  private:
    bool read();
    void write() const;

    std::string file_;
    std::vector<std::string> paths_;  // the files and folders that all answers depend on
    std::uint64_t state_ = 0;         // hash of their times of change and the environment
    std::map<std::string, std::string> answers_;
    std::int64_t begun_ = 0;  // the time before fontconfig read its settings
};

}  // namespace draw

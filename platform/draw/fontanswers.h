// What fontconfig has answered before, kept for the user. Reading its settings takes it longer than all else
// that a program does with text before its first window stands.
//
// With the answers stands what they depend on: the files and folders that fontconfig has read, as it tells
// them itself, the places where it would find others, and the environment. An answer counts as long as all of
// that is as it was.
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
    // Made before anybody asks fontconfig. Without a file nothing is kept.
    explicit font_answers(std::string file);

    // The caller destroys it. Null when fontconfig must be asked.
    FcPattern* find(const std::string& question);
    void keep(const std::string& question, FcPattern* found);

  private:
    bool read();
    void write() const;

    std::string file_;
    std::vector<std::string> paths_;  // that all answers depend on
    std::uint64_t state_ = 0;         // of these
    std::map<std::string, std::string> answers_;
    std::int64_t begun_ = 0;  // before fontconfig read its settings
};

}  // namespace draw

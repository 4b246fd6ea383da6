// The texts of scripts, as they stand in the source entries of the library. The text of the entry that was
// asked for last is kept, cut into its blocks.
#pragma once

#include <string>
#include <vector>

#include "group.h"

namespace reflection {

class script_sources {
  public:
    // The script that has the line; empty when there is none, or no source.
    std::u16string text_at(COB_THIS* runtime, const ob_group* group, std::uint32_t line);
    void clear() { group_id_ = no_index; }

  private:
    struct block {
        std::uint32_t first_line, last_line;
        std::u16string text;
    };

    void read(COB_THIS* runtime, const ob_group* group);

    std::uint16_t group_id_ = no_index;
    std::vector<block> blocks_;
};

}  // namespace reflection

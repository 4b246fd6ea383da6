// The texts of scripts, as they stand in the source entries of the library. The text of the entry that was
// asked for last is kept, cut into its blocks.
//
// The source may have changed since the entry was compiled or read. So a script is found by its first words,
// and the line only decides between scripts of one name.
#pragma once

#include <string>
#include <vector>

#include "objmgr/group.h"

namespace reflection {

class script_sources {
  public:
    // Returns the text of the routine's script; empty when there is none, or no source. `line` is a line that
    // the script had when it was compiled.
    std::u16string text_of(COB_THIS* runtime, ob_group* group, const ob_prototype& routine,
                           std::uint32_t line);
    void clear() { group_id_ = no_index; }

  private:
    struct block {
        bool is_event;
        std::uint32_t first_line, last_line;
        std::u16string text;
    };

    void read(COB_THIS* runtime, const ob_group* group);

    std::uint16_t group_id_ = no_index;
    std::vector<block> blocks_;
};

}  // namespace reflection

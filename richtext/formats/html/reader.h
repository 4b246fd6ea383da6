// Reads HTML, which libxml2 parses.
#pragma once

#include <libxml/tree.h>

#include "../listmarks.h"
#include "../storybuilder.h"
#include "look.h"

namespace rich_text::html {

struct list {
    bool is_numbered = false;
    numbering as = numbering::digits;
    std::int32_t next = 1;
};

class reader {
  public:
    reader(const reading& how, std::size_t size)
        : how_(how), done_(how.usual), most_covered_(size / 10 + 100) {
        done_.page = how.page;
    }

    std::optional<contents> read(const xmlNode* root);

  private:
    struct row_cell {
        const xmlNode* node = nullptr;
        bool is_covered = false;  // `node` is a cell above that reaches down to here
        std::size_t column = 0, columns = 1, rows = 1;
    };
    using row_cells = std::vector<row_cell>;

    story_builder& text() { return builders_[static_cast<std::size_t>(in_)]; }

    void read_styles(const xmlNode* from);
    void read_page();

    void read_children(const xmlNode* of, const look& with, list* listed = nullptr);
    void read_element(const xmlNode* node, const look& around, list* listed);
    void read_content(const xmlNode* node, std::string_view name, const look& with, list* listed);
    void read_list(const xmlNode* node, const look& with, bool is_inner);
    void read_band(const xmlNode* node, band which, const look& with);
    std::shared_ptr<const inset> picture_of(const std::string& source, bool has_size);
    void read_picture(const xmlNode* node, const look& with);
    look look_of(const xmlNode* node, std::string_view name, const look& around) const;
    void begin_item(const xmlNode* node, list* listed);

    void read_table(const xmlNode* node, const look& with);
    std::vector<row_cells> cells_of(const std::vector<const xmlNode*>& rows);
    std::vector<std::int32_t> widths_of(const xmlNode* table, const std::vector<row_cells>& rows,
                                        const look& with) const;
    table_cell read_cell(const row_cell& cell, const look& with, table_row& row);

    void put(std::u16string_view letters, const look& with);
    void put_word(std::u16string_view letters, const look& with);
    void put_pending(const look& with);
    void break_line(const look& with);
    void end_block(const look& of);

    const reading& how_;
    contents done_;
    std::array<story_builder, all_bands.size()> builders_;
    band in_ = band::body;
    style_sheet styles_;
    std::map<std::string, std::shared_ptr<const inset>> pictures_;         // by source; null when unreadable
    std::unordered_map<std::size_t, std::shared_ptr<const inset>> files_;  // by hash of the file

    std::optional<text_format> blank_, line_;  // a blank and a line end that are left out unless text follows
    std::u16string mark_;                      // the number or bullet of the next list item
    bool begins_item_ = false, begins_page_ = false;
    std::int32_t space_ = 0;    // the space below the list that has just ended
    std::size_t most_covered_;  // how many more cells others may cover: a limit for damaged documents
};

std::string_view name_of(const xmlNode* node);
std::string attribute(const xmlNode* of, const char* name);

}  // namespace rich_text::html

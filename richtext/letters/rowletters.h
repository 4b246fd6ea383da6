// The letters for all rows of a Gridlet, for callers that print them on their own pages.
#pragma once

#include "../layout/layout.h"
#include "richtext.h"

namespace rich_text {

class laid_out_letters final : public row_letters {
  public:
    laid_out_letters(contents of, std::shared_ptr<rows> from);

    std::int32_t pages() override;
    draw::size paper() const override;
    void choose_paper(draw::print_settings& settings) const override;
    void paint(draw::painter& on, std::int32_t page) override;

  private:
    void show(std::int32_t row);

    const contents of_;
    const std::shared_ptr<rows> rows_;
    contents letter_;  // filled with its row's items
    layout layout_{letter_};
    std::int32_t row_ = 0;
    std::vector<std::int32_t> ends_;  // the last page of each letter; empty until needed
};

}  // namespace rich_text

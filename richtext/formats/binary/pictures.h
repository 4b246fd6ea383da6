// Pictures of .doc files: those in the text, and those of shapes beside it.
#pragma once

#include <unordered_map>

#include "../picturefiles.h"
#include "file.h"

namespace rich_text::binary {

// Returns null when there is no readable picture.
std::shared_ptr<const inset> picture_in_data(std::string_view data, std::size_t place);

class shape_pictures {
  public:
    explicit shape_pictures(const file& from);

    std::shared_ptr<const inset> find(std::uint32_t shape, std::int32_t width, std::int32_t height);

  private:
    std::string_view main_;
    std::vector<std::uint32_t> places_;  // offsets of the pictures in the main part
    std::unordered_map<std::uint32_t, std::shared_ptr<const inset>> read_;  // by number
    std::unordered_map<std::uint32_t, std::uint32_t> numbers_;  // the picture of each shape, from 1 on
};

}  // namespace rich_text::binary

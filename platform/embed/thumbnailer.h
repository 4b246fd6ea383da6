// The desktop's programs that make small pictures of files. Each is told by a file NAME.thumbnailer.
#pragma once

#include <string>
#include <vector>

namespace embed {

// The words that make one write a PNG file, at most as large as told. Empty when the desktop has none for
// this media type.
std::vector<std::string> thumbnailer_for(const std::string& type, const std::string& file,
                                         const std::string& picture, int pixels);

}  // namespace embed

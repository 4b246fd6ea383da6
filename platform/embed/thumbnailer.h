// The desktop's programs that make small pictures of files. Each is described by a file NAME.thumbnailer.
#pragma once

#include <string>
#include <vector>

namespace embed {

// Returns the command that draws a small picture of `file` and writes it as PNG to `picture`, at most
// `pixels` wide and high. Empty when the desktop has no program for this media type.
std::vector<std::string> thumbnailer_for(const std::string& type, const std::string& file,
                                         const std::string& picture, int pixels);

}  // namespace embed

// Pictures written as other programs want them.
#pragma once

#include <string>

namespace draw {

class picture;

// Empty where pictures can't be written; "jpeg", "bmp" or "tiff".
std::string encode_picture(const picture&, const char* format);

// For documents, whose readers don't turn a photograph: one with the same look that needs no turning. Other
// files stay as they are.
std::string upright_photograph(std::string file);

}  // namespace draw

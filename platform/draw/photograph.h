// Writes pictures in the forms that other programs want.
#pragma once

#include <string>

namespace draw {

class picture;

// `format` is "jpeg", "bmp" or "tiff". Returns an empty text when pictures can't be written.
std::string encode_picture(const picture&, const char* format);

// For documents, whose readers don't turn photographs: returns one with turned pixels, other files unchanged.
std::string upright_photograph(std::string file);

}  // namespace draw

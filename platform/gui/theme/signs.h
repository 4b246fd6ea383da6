// The signs beside messages.
#pragma once

#include "draw/painter.h"

namespace gui::theme {

enum class sign : unsigned char { error, question, warning, information };
inline constexpr draw::size sign_size{32, 32};

void paint(draw::painter& on, sign what, draw::point corner);

}  // namespace gui::theme

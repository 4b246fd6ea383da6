// Colours, fonts, text, painting, pictures and print jobs. Nothing here knows a window. The libraries that do
// the work are loaded at their first use.
#pragma once

#include "draw/colour.h"
#include "draw/font.h"
#include "draw/geometry.h"
#include "draw/painter.h"
#include "draw/picture.h"
#include "draw/picturelist.h"
#include "draw/printjob.h"
#include "draw/text.h"

// Makes controls and applies their attributes.
//
// All classes share one table (classtables.h) with their window classes, the styles that fields decide, and
// the numbers of the common attributes. A control is made by applying each of its attributes, and a later
// assignment applies that attribute again. What is special about a class is in its family (families.h).
#pragma once

#include <string>

#include "app/records/families.h"
#include "gui/window.h"

// The attributes that describe a font.
struct font_attributes {
    attribute face = attribute::facename, size = attribute::textsize, weight = attribute::fontweight,
              character_set = attribute::fontcharacterset, pitch = attribute::fontpitch,
              family = attribute::fontfamily, italic = attribute::italic, underline = attribute::underline;
};

namespace controls {
// Makes the object's record and window in the holder, with its parts, though a page may wait for those until
// it is shown. The record is listed, also among the holder's parts. Returns null when the window or a part
// can't be made.
FN_CTLDATA* create(FN_CTLDATA& holder, OB_OBJECT* object);
// Makes all controls that the field `control` of the holder's object lists. If one can't be made, destroys
// the others and returns false.
bool create_all(FN_CTLDATA& holder);
// Destroys the control's window and its record.
void end_control(FN_CTLDATA* record);
// Applies all attributes again; number, content and selection stay.
void recreate(FN_CTLDATA& record);
// Puts app::control_procedure before the control's own window procedure.
void stand_before(FN_CTLDATA& record);

// Handles a key that the control doesn't need: it moves the focus, or presses a button of the window. Returns
// true when it has done something.
bool press_key(const kept_control& control, WPARAM key, LPARAM details);

// Make and close a control that a script opens in an open holder. They also update its number, the array
// `control` and the tab order, and fire `constructor` or `destructor`.
FN_CTLDATA* attach(FN_CTLDATA& holder, OB_OBJECT* object);
bool detach(FN_CTLDATA* record);
void rebuild_array(FN_CTLDATA& holder);

// Tells all controls of a window that its size has changed.
void tell_new_size(FN_CTLDATA& window);
// take_colours applies the colours of a control and its parts again, after the theme has changed. set_themed
// decides whether they have the theme's look or the built-in one.
void take_colours(FN_CTLDATA& record);
void set_themed(FN_CTLDATA& record, bool themed);
// Paints the window with the built-in look instead of the theme.
void paint_on_paper(FN_CTLDATA& window, draw::painter& on);

// These apply the common attributes.
control_styles styles_of(const visible_fields& fields, const control_family& family);
void set_look(FN_CTLDATA& record);  // font, colours, transparency
std::shared_ptr<const draw::font> font_of(const visible_fields& fields, const font_attributes& names = {});
// Returns the point from which places in the holder count: toolbars of a window shift its controls.
draw::point origin_of(FN_CTLDATA* holder);
draw::rectangle place_of(const visible_fields& fields);  // in pixels; the fields are rounded to whole pixels
// Returns the place for a window: never larger than its screen, and on it unless the program has placed it.
draw::rectangle fit_on_screen(const FN_CTLDATA& window, const draw::rectangle& wanted);
// Stores a place or size in units. A window keeps the number that a script has assigned while it still means
// this pixel, so that the script can increase it by one. Controls get the number of the whole pixel.
void set_pixels(const visible_fields& fields, attribute name, std::int32_t pixels, bool across);
// Store the window's place and size in the object's fields, except while it is minimised.
void store_place(FN_CTLDATA& record);
void store_size(FN_CTLDATA& record);

}  // namespace controls

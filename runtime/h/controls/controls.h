// Controls as they are made and changed.
//
// One table serves all classes (classtables.h): the control that the window layer makes, the styles that its
// fields decide, the number of each common attribute. A control is made by taking the step of each of its
// attributes, and an assignment takes the same step again. What differs from class to class stands in the
// class's family (families.h).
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
// A record of the object, with its window made inside of the parent's and what it holds made inside of that.
// Null when there is no window then. The record is listed and stands among the holder's parts.
FN_CTLDATA* create(FN_CTLDATA& holder, OB_OBJECT* object);
// All that the field `control` of the holder's object lists. False when one can't be made; the windows that
// were made are gone then.
bool create_all(FN_CTLDATA& holder);
// Destroys the window, and with it the record.
void end_control(FN_CTLDATA* record);
// Takes all steps of its attributes anew; number, content and selection stay.
void recreate(FN_CTLDATA& record);
// Puts the runtime's procedure before the control's own.
void stand_before(FN_CTLDATA& record);

// A key moves from the control to another one, or presses a button of the window, unless the control needs
// it. True when it has done something.
bool press_key(const kept_control& control, WPARAM key, LPARAM details);

// A control that a script opens in a holder that is open, or closes: with number, place in `control`, tab
// order and constructor or destructor.
FN_CTLDATA* attach(FN_CTLDATA& holder, OB_OBJECT* object);
bool detach(FN_CTLDATA* record);
void rebuild_array(FN_CTLDATA& holder);

// Tells all controls of a window its new size.
void tell_new_size(FN_CTLDATA& window);
// The control and all in it take their colours anew, as those of the theme have changed, or whether they have
// its look.
void take_colours(FN_CTLDATA& record);
void set_themed(FN_CTLDATA& record, bool themed);
// With the built-in look.
void paint_on_paper(FN_CTLDATA& window, draw::painter& on);

// The steps of the common attributes.
control_styles styles_of(const visible_fields& fields, const control_family& family);
void set_look(FN_CTLDATA& record);  // font, colours, transparency
std::shared_ptr<const draw::font> font_of(const visible_fields& fields, const font_attributes& names = {});
// Places in a window count from here, since its toolbars push aside what it holds.
draw::point origin_of(FN_CTLDATA* holder);
draw::rectangle place_of(const visible_fields& fields);  // in pixels; the fields get whole pixels
// The place for a window: never larger than its screen, and on it unless the program has placed the window.
draw::rectangle fit_on_screen(const FN_CTLDATA& window, const draw::rectangle& wanted);
// The other way round: the fields tell where the window is, and how large, unless it is an icon.
void store_place(FN_CTLDATA& record);
void store_size(FN_CTLDATA& record);

std::u16string text_of(HWND window);  // as its control has it
}  // namespace controls

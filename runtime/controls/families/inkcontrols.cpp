// Ink pictures and ink edits.
#include "controls/toldvalues.h"
#include "edits.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/ink/inkedit.h"
#include "gui/controls/ink/inkpicture.h"
#include "gui/controls/ink/penhold.h"
#include "gui/keys.h"
#include "gui/tips.h"
#include "shr/textview.h"
#include "sysfunc/inkfiles.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

// Reads a choice from a field. Numbers below 0 or above `last` count as 0.
template <typename Choice>
Choice choice(const visible_fields& fields, attribute name, Choice last) {
    const std::int32_t number = fields.number(name);
    return number < 0 || number > static_cast<std::int32_t>(last) ? Choice{} : static_cast<Choice>(number);
}

ink::pen pen_of(const visible_fields& fields) {
    ink::pen with;
    with.colour = colour_of_script(fields.number(attribute::inkcolor));
    with.width = std::max(fields.number(attribute::inkwidth), 1);
    with.height = std::max(fields.number(attribute::inkheight), 1);
    with.tip = choice(fields, attribute::pentip, ink::pen_tip::rectangular);
    with.transparency =
        static_cast<std::uint8_t>(std::clamp(fields.number(attribute::inktransparency), 0, 255));
    with.smooth = fields.is_true(attribute::inkantialiased);
    with.ignores_pressure = fields.is_true(attribute::ignorepressure);
    return with;
}

void tell_gesture(std::uint16_t event, LPARAM told, std::span<value_record> values) {
    if (event == ovm_inkegesture || event == ovm_inkpgesture)
        set(values[0], told_by<gui::NMINKGESTURE>(told).kind);
}

void set_ink_picture(FN_CTLDATA& control) {
    using namespace gui::ink_picture;
    const visible_fields fields(control);
    settings to;
    to.pen = pen_of(fields);
    to.takes_pen = fields.is_true(attribute::inkenabled);
    to.shows_while_drawn = fields.is_true(attribute::dynamicrendering);
    to.always_readable = fields.is_true(attribute::supporthighcontrastink);
    to.auto_erase = fields.is_true(attribute::autoerase);
    to.shows_tool = fields.text(attribute::pointer).empty();
    to.collects = choice(fields, attribute::collectionmode, collects::both);
    to.mode = choice(fields, attribute::editingmode, mode::select);
    to.eraser = choice(fields, attribute::erasermode, ink::eraser::touched);
    to.eraser_width = std::max(fields.number(attribute::eraserwidth), 1);
    to.margin = {std::max(fields.number(attribute::marginx), 0),
                 std::max(fields.number(attribute::marginy), 0)};
    to.fit = choice(fields, attribute::sizemode, fit::stretched);
    gui::set_tip(control.window, fields.text(attribute::tooltiptext));
    set(control.window, to);
}

void load_picture(FN_CTLDATA& control) {
    const std::u16string name = visible_fields(control).text(attribute::picturefilename);
    control.attached.get<ink_files>().picture = name;
    gui::ink_picture::show_picture(control.window, windows::find_picture(control.session, name));
}

const struct : control_family {
    void made(FN_CTLDATA& record) const override {
        const kept_control control(&record);
        // When the attributes are applied again, the picture and the strokes from before stay.
        const bool is_new = !record.attached.find<ink_files>();
        set_ink_picture(record);
        if (is_new && control) load_picture(record);
    }
    void assigned(FN_CTLDATA& control, attribute changed) const override {
        changed == attribute::picturefilename ? load_picture(control) : set_ink_picture(control);
    }
    bool wants_key(FN_CTLDATA& control, std::uint32_t key) const override {
        return key == VK_ESCAPE && gui::ink_picture::has_selection(control.window);
    }
    void tell_arguments(FN_CTLDATA& control, std::uint16_t event, LPARAM told,
                        std::span<value_record> values) const override {
        tell_gesture(event, told, values);
        if (event != ovm_inkpsizechanged) return;
        const visible_fields fields(control);
        const std::int32_t left = fields.number(attribute::x), top = fields.number(attribute::y);
        set(values[0], left);
        set(values[1], top);
        set(values[2], left + fields.number(attribute::width));
        set(values[3], top + fields.number(attribute::height));
    }
} picture_family;

// The letters that a text can have for each value of the attribute `factoid`.
constexpr struct {
    std::u16string_view factoid;
    const char* letters;
} kinds_of_text[] = {{u"DIGIT", "0123456789"},
                     {u"NUMBER", "0123456789+-.,%"},
                     {u"CURRENCY", "0123456789-.,$\u00A3\u20AC"},
                     {u"TELEPHONE", "0123456789+-/()"},
                     {u"DATE", "0123456789-./"},
                     {u"TIME", "0123456789:"},
                     {u"UPPERCHAR", "ABCDEFGHIJKLMNOPQRSTUVWXYZ"}};

std::string letters_of(std::u16string_view factoid) {
    for (const auto& each : kinds_of_text)
        if (shr::same_name(each.factoid, factoid)) return each.letters;
    return {};
}

void set_ink_edit(FN_CTLDATA& control) {
    using namespace gui::ink_edit;
    const visible_fields fields(control);
    if (const std::int32_t how = fields.number(attribute::alignment); how < 0 || how > 2)
        fields.set(attribute::alignment, 0);
    settings to;
    to.pen = pen_of(fields);
    to.takes = choice(fields, attribute::inkmode, takes::ink_and_gestures);
    to.takes_mouse = fields.is_true(attribute::usemouseforinput);
    to.reads_by_itself = fields.is_true(attribute::insertmode);
    to.pause = static_cast<std::uint32_t>(std::max(fields.number(attribute::recognitiontimeout), 0));
    to.letters = letters_of(fields.text(attribute::factoid));
    set(control.window, to);
}

// The event `modified` comes with the first change, not when the control loses the focus.
const struct : edit_family {
    void made(FN_CTLDATA& control) const override {
        const kept_control kept(&control);
        edit_family::made(control);
        if (kept) set_ink_edit(control);
    }
    void assigned(FN_CTLDATA& control, attribute changed) const override {
        const kept_control kept(&control);
        edit_family::assigned(control, changed);
        if (kept) set_ink_edit(control);
    }
    std::uint16_t tells(FN_CTLDATA& control, std::int32_t code, std::uint16_t event,
                        LPARAM lparam) const override {
        return code == EN_KILLFOCUS ? event : edit_family::tells(control, code, event, lparam);
    }
    void tell_arguments(FN_CTLDATA&, std::uint16_t event, LPARAM told,
                        std::span<value_record> values) const override {
        tell_gesture(event, told, values);
    }
} edit_with_ink_family;

}  // namespace

const control_family& ink_pictures() { return picture_family; }
const control_family& ink_edits() { return edit_with_ink_family; }

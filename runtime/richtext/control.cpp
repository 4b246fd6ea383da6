// Creates the control from the fields of its object, and raises the object's events.
#include "answers.h"
#include "controls/controls.h"
#include "controls/toldvalues.h"
#include "controls/typedtexts.h"
#include "enginechoice.h"
#include "gui/keys.h"
#include "systemtypes/events.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

using namespace richtext;
namespace message = rich_text::message;

// The block for a new control. Its pointers are valid as long as this object.
struct first_settings {
    explicit first_settings(const FN_CTLDATA& record) {
        const visible_fields fields(record);
        const auto number = [&](attribute kept) { return static_cast<std::uint32_t>(fields.number(kept)); };
        block.input_field_colour = number(attribute::kept_inputfieldbackcolor);
        block.horizontal_scroll_bar = number(attribute::kept_hscrollbar);
        block.vertical_scroll_bar = number(attribute::kept_vscrollbar);
        block.modified = number(attribute::kept_modified);
        block.wraps_words = number(attribute::kept_wordwrap);
        block.frames_pictures = number(attribute::kept_pictureframe);
        block.shows_returns = number(attribute::kept_returnsvisible);
        block.shows_spaces = number(attribute::kept_spacesvisible);
        block.shows_tabs = number(attribute::kept_tabsvisible);
        block.shows_input_fields = number(attribute::kept_inputfieldsvisible);
        block.shows_field_names = number(attribute::kept_inputfieldnamesvisible);
        block.ruler_bar = number(attribute::kept_rulerbar);
        block.tab_bar = number(attribute::kept_tabbar);
        block.tool_bar = number(attribute::kept_toolbar);
        block.headers_and_footers = number(attribute::kept_headerfooter);
        block.pop_up_menu = number(attribute::kept_popmenu);
        block.background = number(attribute::kept_backcolor);
        block.undo_depth = number(attribute::kept_undodepth);
        block.is_read_only = number(attribute::kept_displayonly);
        block.left_margin = number(attribute::kept_leftmargin);
        block.top_margin = number(attribute::kept_topmargin);
        block.right_margin = number(attribute::kept_rightmargin);
        block.bottom_margin = number(attribute::kept_bottommargin);
        block.transparency = static_cast<std::int16_t>(fields.number(attribute::transparency));
        pointer = fields.text(attribute::kept_pointer);
        name = fields.text(attribute::kept_documentname);
        font = controls::font_of(fields);
        block.pointer = pointer.c_str();
        block.document_name = name.c_str();
        block.font = &font->request();
        fnGetTextControlInfo(record.session, &choice);
        block.engine = &choice;
    }
    first_settings(const first_settings&) = delete;
    first_settings& operator=(const first_settings&) = delete;

    rich_text::creation_block block{};

  private:
    std::u16string pointer, name;
    std::shared_ptr<const draw::font> font;
    rich_text::engine_choice choice{};
};

// Sets an attribute that the creation block has no member for.
template <class Entry>
void set_kept(const kept_control& control, attribute kept) {
    if (!control) return;
    std::int32_t value = visible_fields(*control).number(kept);
    if (value) (void)call<Entry>(control->window, &value, rich_text::mode::write);  // 0 is the initial value
}

// Sets the background again, since the same number may stand for another colour now.
void take_ground_again(const kept_control& control) {
    std::int32_t ground = 0;
    if (call<entry::RTC_Attr_BackColor>(control->window, &ground, rich_text::mode::read) ==
        rich_text::answer::done)
        (void)call<entry::RTC_Attr_BackColor>(control->window, &ground, rich_text::mode::write);
}

template <class Record>
Record told_record(HWND control) {
    return told_by<Record>(SendMessageW(control, message::told_arguments, 0, 0));
}

const struct : control_family {
    HWND make(const FN_CTLDATA& record, const new_control& wanted) const override {
        FN_RTCLoadLibrary();
        first_settings settings(record);
        new_control with_settings = wanted;
        with_settings.parameter = &settings.block;
        return control_family::make(record, with_settings);
    }
    void made(FN_CTLDATA& record) const override {
        const kept_control control(&record);
        if (const std::u16string name = visible_fields(record).text(attribute::kept_pointer); !name.empty())
            windows::set_pointer(record.session, record.window, name);
        set_kept<entry::RTC_Attr_BackColor>(control, attribute::kept_backcolor);
        set_kept<entry::RTC_Attr_StatusBar>(control, attribute::kept_statusbar);
        set_kept<entry::RTC_Attr_ControlCharsVisible>(control, attribute::kept_controlcharsvisible);
        set_kept<entry::RTC_Attr_PaperWidth>(control, attribute::kept_paperwidth);
        set_kept<entry::RTC_Attr_PaperHeight>(control, attribute::kept_paperheight);
        set_kept<entry::RTC_Attr_SelectStart>(control, attribute::kept_selectstartpos);
        set_kept<entry::RTC_Attr_SelectLength>(control, attribute::kept_selectlength);
    }
    void assigned(FN_CTLDATA& control, attribute changed) const override {
        switch (changed) {
            case attribute::x:
            case attribute::y:
            case attribute::width:
            case attribute::height: SendMessageW(control.window, message::lay_out, 0, 0); return;
            case attribute::backcolor: return take_ground_again(kept_control(&control));
            case attribute::transparency:
                FN_RTCSetTransparency(control.window,
                                      static_cast<std::uint32_t>(visible_fields(control).number(changed)));
                return;
            default: return;
        }
    }

    // Ignores characters of keys that have already moved the focus or pressed a button.
    std::optional<LRESULT> take(FN_CTLDATA& control, std::uint32_t number, WPARAM wparam,
                                LPARAM) const override {
        if (number != WM_CHAR) return {};
        const bool is_used = wparam == VK_TAB      ? GetKeyState(VK_CONTROL) >= 0
                             : wparam == VK_RETURN ? enter_presses_button(control)
                                                   : false;
        return is_used ? std::optional<LRESULT>(0) : std::nullopt;
    }
    bool wants_key(FN_CTLDATA& control, std::uint32_t key) const override {
        return key == VK_RETURN && !enter_presses_button(control);
    }
    bool takes_text(const FN_CTLDATA&) const override { return true; }
    void tell_typed(FN_CTLDATA& control) const override {
        ::tell_typed(control, control.window, ovm_renmodified);
    }

    std::uint16_t tells(FN_CTLDATA& control, std::int32_t, std::uint16_t event, LPARAM) const override {
        if (event == ovm_renkillfocus) tell_left(control, control.window);
        return event;
    }
    void tell_arguments(FN_CTLDATA& control, std::uint16_t event, LPARAM,
                        std::span<value_record> values) const override {
        switch (event) {
            case ovm_renfileexists:
            case ovm_reninputfieldselected:
                return set_text(control.session, values[0],
                                told_record<rich_text::told_name>(control.window).name);
            case ovm_renprintheader:
            case ovm_renprintfooter: {
                const auto told = told_record<rich_text::told_page>(control.window);
                set(values[0], told.page);
                set(values[1], told.pages);
                return set(values[2], told.row);
            }
            case ovm_renkey: {
                const auto told = told_record<rich_text::told_key>(control.window);
                set(values[0], told.key);
                return set(values[1], told.flags);
            }
            default: return;
        }
    }
} family;

}  // namespace

const control_family& rich_texts() { return family; }

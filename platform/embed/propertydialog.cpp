/*
 * Shows a control's own property pages in a frame if it names any, and otherwise builds a dialog
 * with one text field per property. lines_of picks the properties from the type description and
 * reads their values as text; on OK, set_all writes back those whose text was changed. Calls into
 * the control go through `guarded`, and since they may run code that ends the dialog, the window
 * is tested after each write.
 */
#include "embed/propertydialog.h"

#include "com/description.h"
#include "embed/controlcall.h"
#include "embed/propertypages.h"
#include "gui/controls/edit/edit.h"
#include "gui/dialogs/dialog.h"

namespace embed {

namespace {

// `text` is the value last read or set, against which set_all compares the field. The windows are
// null until the dialog makes them.
struct property_line {
    DISPID id;
    std::u16string name, text;
    HWND label = nullptr, field = nullptr;
};

// False when the call fails or the value has no text form, as with many objects; `text` is then
// unchanged. VARIANT_ALPHABOOL gives a Boolean as a word instead of -1 or 0.
bool read(IDispatch& control, DISPID id, std::u16string& text) {
    DISPPARAMS none{};
    com::variant value;
    const bool is_read = guarded([&] {
        if (SUCCEEDED(control.Invoke(id, GUID_NULL, LOCALE_SYSTEM_DEFAULT, DISPATCH_PROPERTYGET, &none,
                                     value.receive(), nullptr, nullptr)) &&
            SUCCEEDED(VariantChangeType(&value, &value, VARIANT_ALPHABOOL, VT_BSTR)))
            text = com::view(value.bstrVal);
        else
            value = com::variant();
    });
    // The type of the value is the sign of success. That is why the failing branch above clears
    // it: a failed call could have left a string behind.
    return is_read && value.vt == VT_BSTR;
}

bool write(IDispatch& control, DISPID id, std::u16string_view text) {
    com::variant value(text);
    // Automation wants the new value of a property as a named argument with this id; without it
    // many controls refuse the call.
    DISPID assigned = DISPID_PROPERTYPUT;
    DISPPARAMS given{&value, &assigned, 1, 1};
    // Stays a failure if the call doesn't return normally.
    HRESULT done = E_FAIL;
    const bool returned = guarded([&] {
        done = control.Invoke(id, GUID_NULL, LOCALE_SYSTEM_DEFAULT, DISPATCH_PROPERTYPUT, &given, nullptr,
                              nullptr, nullptr);
    });
    return returned && SUCCEEDED(done);
}

std::vector<property_line> lines_of(const com::reference<IDispatch>& control) {
    constexpr std::uint32_t wanted = INVOKE_PROPERTYGET | INVOKE_PROPERTYPUT;
    std::shared_ptr<const com::type_description> type;
    std::vector<property_line> lines;
    if (!guarded([&] { type = com::describe(*control); }) || !type) return lines;
    for (const com::member& each : type->members) {
        property_line line{each.id, each.name, {}};
        // Both bits must be there: a read-only property has 2 of the wanted 2 + 4 and is left out.
        // So are hidden properties and those with parameters, for which a line has no place.
        const bool is_shown = (each.kinds & wanted) == wanted && !each.is_hidden && each.parameters.empty();
        // The property is read only if it passed the test above, because reading runs code of the
        // control.
        if (is_shown && read(*control, each.id, line.text)) lines.push_back(std::move(line));
    }
    return lines;
}

class property_dialog final : public gui::dialog {
  public:
    // `lines` may not be empty, as the first gets the focus. Its size is used for the base class
    // before the vector is moved into lines_.
    property_dialog(HWND owner, std::u16string_view title, const com::reference<IDispatch>& control,
                    std::vector<property_line> lines)
        : dialog(owner, title, {width, height_for(lines.size())}),
          control_(control),
          lines_(std::move(lines)) {
        for (property_line& each : lines_) {
            each.label = add_label(each.name);
            each.field = add_edit(0);
            SetWindowTextW(each.field, each.text.c_str());
        }
        note_ = add_label(u"");
        accept_ = add_button(u"OK", IDOK, true);
        cancel_ = add_button(u"Cancel", IDCANCEL);
        choose(lines_[0]);
    }

  protected:
    void arrange(draw::size room) override {
        int top = margin;
        for (const property_line& each : lines_) {
            place(each.label, {margin, top + 5, labels, top + row_height});
            place(each.field, {labels + gap, top, room.width - margin, top + row_height});
            top += row_height + gap;
        }
        place(note_, {margin, top, room.width - margin, top + row_height});
        place_buttons({cancel_, accept_});
    }
    void told(int id, int code) override {
        // A click on OK reaches the base class, which ends the dialog, only if all changes were
        // accepted. Everything else goes there directly.
        if (id != IDOK || code || set_all()) dialog::told(id, code);
    }

  private:
    static constexpr int width = 380, labels = 130;
    // One row more than there are lines, for the note: 3 lines need 4 rows, 2 margins and the
    // buttons.
    static int height_for(std::size_t lines) {
        return margin * 2 + static_cast<int>(lines + 1) * (row_height + gap) + button_height;
    }
    static void choose(const property_line& line) {
        SetFocus(line.field);
        SendMessageW(line.field, EM_SETSEL, 0, -1);
    }
    // Properties before a refused one stay set. A script may end the dialog meanwhile.
    bool set_all() {
        for (property_line& each : lines_) {
            std::u16string text = gui::text_of(each.field);
            // An untouched property isn't written, so its setter doesn't run and a value that lost
            // precision as text isn't replaced by that text.
            if (text == each.text) continue;
            const bool is_set = write(*control_, each.id, text);
            // Must come before the fields are used again, and counts even when the value was set.
            if (!IsWindow(each.field)) return false;
            if (!is_set) {
                SetWindowTextW(note_, (each.name + u" can't be that.").c_str());
                choose(each);
                return false;
            }
            // Remembered at once: if the next property is refused, a second OK skips this one.
            each.text = std::move(text);
        }
        return true;
    }

    const com::reference<IDispatch> control_;
    std::vector<property_line> lines_;
    HWND note_, accept_, cancel_;
};

}  // namespace

bool show_properties(std::u16string_view title, const com::reference<IDispatch>& control) {
    CAUUID pages{};
    const bool has_pages = guarded([&] {
        const auto its = control.as<ISpecifyPropertyPages>();
        // After a failure the contents of `pages` can't be relied on, so they are neither used nor
        // freed.
        if (its && FAILED(its->GetPages(&pages))) pages = {};
    });
    // The array of ids belongs to the caller of GetPages; this frees it on every way out.
    const com::task_owned<CLSID[]> held(pages.pElems);
    if (has_pages && pages.cElems) {
        IUnknown* object = control.get();
        // The result of the frame is final: if it fails, the plain dialog isn't tried.
        return SUCCEEDED(OleCreatePropertyFrame(GetActiveWindow(), 0, 0, std::u16string(title).c_str(), 1,
                                                &object, pages.cElems, pages.pElems, LOCALE_USER_DEFAULT, 0,
                                                nullptr));
    }
    std::vector<property_line> lines = control ? lines_of(control) : std::vector<property_line>();
    if (lines.empty() || !gui::has_screen()) return false;
    // Any answer but 0 counts as shown, IDCANCEL (2) included.
    return property_dialog(GetActiveWindow(), title, control, std::move(lines)).run() != 0;
}

}  // namespace embed

// The dialog for a new object: a document of a type, a file, or a control.
#include "com/classes.h"
#include "com/mediatypes.h"
#include "embed/choosing.h"
#include "embed/controllist.h"
#include "embed/iconbox.h"
#include "embed/titles.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/listbox/listbox.h"
#include "gui/controls/listview/listview.h"
#include "gui/dialogs/folder.h"
#include "gui/dialogs/sheet.h"
#include "gui/drawings.h"
#include "shr/format.h"
#include "win/error.h"
#include "win/file.h"
#include "win/path.h"
#include "win/utf8.h"

namespace embed {

namespace {

using origin = chosen_object::origin;

// One row of the list of types. `media_type` is empty for a component class, which is how
// chosen_class() tells a class from a document type.
struct offered_type {
    std::u16string title;
    chosen_object object;
    std::string media_type;  // for its icon
};

// Classes, empty documents for programs here, and the user's templates. Of one title only the first stays.
std::vector<offered_type> offered_types(offered what) {
    std::vector<offered_type> found;
    // A class without a ProgID is left out, because the ProgID is what is handed on as the
    // object's name. The order of the three sources matters: where titles are equal, a class comes
    // before a document type, and that before a template.
    if (what == offered::components_too)
        for (const com::class_entry& each : com::classes(com::class_kind::insertable))
            if (!each.prog_id.empty()) found.push_back({each.name, {origin::type, each.prog_id}, {}});
    for (const char* const type :
         {"application/vnd.oasis.opendocument.text", "application/vnd.oasis.opendocument.spreadsheet",
          "application/vnd.oasis.opendocument.presentation", "application/vnd.oasis.opendocument.graphics",
          "text/plain"})
        if (!com::program_for(type).empty())
            found.push_back({com::type_name(type), {origin::type, win::from_utf8(type)}, type});
    // With no templates folder, or one that can't be read, the loop runs over an empty list and
    // the rest is still offered.
    const std::u16string templates = gui::templates_folder();
    const auto files = templates.empty() ? std::nullopt : gui::read_folder(templates);
    for (const gui::folder_entry& each : files.value_or(std::vector<gui::folder_entry>())) {
        if (each.is_folder || each.hidden()) continue;
        const std::u16string path = gui::joined(templates, each.name);
        // The title ends before the last dot: "Letter.odt" gives "Letter". Without a dot rfind
        // gives npos, and the whole name stays.
        found.push_back(
            {each.name.substr(0, each.name.rfind(u'.')), {origin::file, path}, com::media_type(path)});
    }
    sort_by_title(found, &offered_type::title);
    return found;
}

// Empty for a file that can be read.
std::u16string what_is_wrong_with(const std::u16string& path) {
    // A file may open and still not be plain. Without this reset, a code left by some earlier call
    // could then pick the wrong text; 0 leads to "General failure".
    SetLastError(0);
    const win::file file = CreateFileW(path, GENERIC_READ, win::share_all, OPEN_EXISTING);
    if (file && file.is_plain()) return {};
    const std::uint32_t reason = GetLastError();
    const char16_t* const text =
        reason == ERROR_FILE_NOT_FOUND || reason == ERROR_PATH_NOT_FOUND ? u"File %s does not exist."
        : reason == ERROR_ACCESS_DENIED ? u"Unable to open file %s. Access denied."
                                        : u"Unable to open file %s. General failure.";
    return shr::format(text, path.c_str());
}

// Each page stands for one source of the object. Input arrives in told() and notified(), which
// either refresh the description through tell_result() or finish through accept(). accept() fills
// `chosen` before it ends the dialog with IDOK, so `chosen` means something only after that
// result.
class insert_dialog final : public gui::sheet {
  public:
    insert_dialog(HWND owner, contents allowed, bool as_icon, offered what, const class_browser& browse);

    chosen_object chosen;

  protected:
    void arrange(draw::size room) override;
    void told(int id, int code) override;
    std::intptr_t notified(const NMHDR& what) override;
    void page_shows() override { tell_result(); }

  private:
    // Both check boxes share `other`, since a click on either only needs tell_result(), which
    // reads their state itself.
    enum ids : int {
        type_list = 100,
        file_name,
        browse_button,
        register_button,
        unregister_button,
        class_button,
        other
    };
    enum class source : unsigned char { type, file, control };

    // Page numbers depend on which sources were added: with links only, page 0 is the file page.
    // Needs at least one entry in sources_.
    source now() const { return sources_[static_cast<std::size_t>(page())]; }
    bool is_new() const { return now() == source::type; }
    bool is_control() const { return now() == source::control; }
    void add_source(source from, std::u16string_view title, std::vector<HWND> controls);
    const offered_type* chosen_type() const;
    std::u16string chosen_class() const;
    void choose_file();
    std::u16string result_text(bool is_link, bool as_icon) const;
    void tell_result();
    void accept();

    const contents allowed_;
    const offered offered_;
    const class_browser& browse_classes_;
    // has_types_ and types_ are computed from members above. Members are initialised in the order
    // of their declaration, so these have to stay below allowed_ and offered_.
    const bool has_types_ = allowed_ != contents::linked;
    const std::vector<offered_type> types_ =
        has_types_ ? offered_types(offered_) : std::vector<offered_type>();
    std::vector<source> sources_;
    control_list controls_;
    icon_box icon_;
    HWND types_label_, type_list_, file_label_, file_, browse_, link_, controls_label_, controls_list_,
        register_, unregister_, browse_class_, as_icon_, icon_window_, result_picture_, result_, accept_,
        cancel_;
};

insert_dialog::insert_dialog(HWND owner, contents allowed, bool as_icon, offered what,
                             const class_browser& browse)
    : sheet(owner, u"Insert Object", {480, 340}),
      allowed_(allowed),
      offered_(what),
      browse_classes_(browse),
      types_label_(add_label(u"Object &Type:")),
      type_list_(add(u"listbox", WS_TABSTOP | WS_VSCROLL | LBS_NOTIFY, u"", type_list, WS_EX_CLIENTEDGE)),
      file_label_(add_label(u"File &Name:")),
      file_(add_edit(file_name)),
      browse_(add_button(u"&Browse...", browse_button)),
      link_(add(u"button", BS_AUTOCHECKBOX | WS_TABSTOP, u"&Link", other)),
      controls_label_(add_label(u"Control &Type:")),
      controls_list_(add(u"listview",
                         LVS_REPORT | LVS_NOCOLUMNHEADER | LVS_SINGLESEL | LVS_SHOWSELALWAYS | WS_TABSTOP,
                         u"", 0, WS_EX_CLIENTEDGE)),
      register_(add_button(u"&Register New...", register_button)),
      unregister_(add_button(u"&Unregister", unregister_button)),
      browse_class_(add_button(u"&Browse...", class_button)),
      as_icon_(add(u"button", BS_AUTOCHECKBOX | WS_TABSTOP, u"&Display As Icon", other)),
      icon_window_(add(u"button", BS_OWNERDRAW, u"", 0)),
      result_picture_(add(u"button", BS_OWNERDRAW, u"", 0)),
      result_(add_label(u"")),
      accept_(add_button(u"OK", IDOK, true)),
      cancel_(add_button(u"Cancel", IDCANCEL)) {
    // The list has no LBS_SORT, so row n is types_[n], and chosen_type() can use the row as an
    // index.
    for (const offered_type& each : types_)
        SendMessageW(type_list_, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(each.title.c_str()));
    SendMessageW(type_list_, LB_SETCURSEL, 0, 0);
    SendMessageW(as_icon_, BM_SETCHECK, as_icon, 0);
    // For links only, the box starts ticked and tell_result() keeps it disabled, so the user can't
    // untick it.
    SendMessageW(link_, BM_SETCHECK, allowed == contents::linked, 0);
    icon_.show_in(icon_window_);
    add_source(source::type, u"Create New", {types_label_, type_list_});
    add_source(source::file, u"Create From File", {file_label_, file_, browse_, link_});
    add_source(source::control, u"Insert Control", {controls_label_, controls_list_, register_, unregister_});
    // Comes after the pages are added, because a change in this list leads to tell_result(), which
    // needs sources_.
    controls_.show_in(controls_list_);
    show_page(0);
    SetFocus(has_types_ ? type_list_ : file_);
}

// Leaves out what is not allowed: only files can be linked.
void insert_dialog::add_source(source from, std::u16string_view title, std::vector<HWND> controls) {
    if ((from != source::file && !has_types_) ||
        (from == source::control && offered_ == offered::documents)) {
        // These windows exist already but belong to no page, so they have to be hidden here.
        for (const HWND each : controls) show(each, false);
        return;
    }
    sources_.push_back(from);
    add_page(title, std::move(controls));
}

// Pages share the space, as one shows at a time: the two lists have the same rectangle. The right
// column is 130 wide and the result strip 56 high, so with in.right = 460 and in.bottom = 300,
// `middle` is 330 and `below` is 244.
void insert_dialog::arrange(draw::size room) {
    constexpr int side = 130, result_height = 56, result_size = 32;
    const draw::rectangle in = place_pages(room);
    const int middle = in.right - side, below = in.bottom - result_height;
    const auto line = [&](int number) { return in.top + number * (row_height + gap); };
    for (const HWND label : {types_label_, file_label_, controls_label_})
        place(label, {in.left, in.top + 5, middle - gap, in.top + row_height});
    place(type_list_, {in.left, in.top + row_height, middle - 2 * gap, below - gap});
    place(controls_list_, {in.left, in.top + row_height, middle - 2 * gap, below - gap});
    controls_.fit();
    place(register_, {middle, line(1), in.right, line(1) + button_height});
    place(unregister_, {middle, line(2) + gap, in.right, line(2) + gap + button_height});
    place(file_, {in.left, in.top + row_height, middle - 2 * gap, in.top + 2 * row_height});
    place(browse_, {in.left, line(2), in.left + least_button, line(2) + button_height});
    place(link_, {in.left + least_button + 2 * gap, line(2), middle - gap, line(2) + button_height});
    place(as_icon_, {middle, in.top, in.right, in.top + row_height});
    const int lowest = below - gap - button_height;
    place(browse_class_, {middle, lowest, in.right, lowest + button_height});
    // Without a class browser its button is hidden, and the icon takes that space too.
    place(icon_window_, {middle, line(1), in.right, browse_classes_ ? lowest - gap : below - gap});
    place(result_picture_, {in.left, below, in.left + result_size, below + result_size});
    place(result_, {in.left + result_size + gap, below, in.right, in.bottom});
    place_buttons({cancel_, accept_});
}

const offered_type* insert_dialog::chosen_type() const {
    // Without a selection LB_GETCURSEL gives LB_ERR, -1, which becomes the largest size_t and
    // fails the comparison. An empty list gives null the same way.
    const auto row = static_cast<std::size_t>(SendMessageW(type_list_, LB_GETCURSEL, 0, 0));
    return row < types_.size() ? &types_[row] : nullptr;
}

// The ProgID of the chosen component; empty for a document.
std::u16string insert_dialog::chosen_class() const {
    if (is_control()) return controls_.chosen() ? controls_.chosen()->prog_id : u"";
    const offered_type* const type = is_new() ? chosen_type() : nullptr;
    // Both tests are needed: a document type has origin::type but also a media type, and a
    // template may lack a media type but has origin::file.
    return type && type->object.from == origin::type && type->media_type.empty() ? type->object.name : u"";
}

std::u16string insert_dialog::result_text(bool is_link, bool as_icon) const {
    constexpr const char16_t* nothing = u"Nothing is selected for insertion.";
    if (is_control()) {
        const com::class_entry* const control = controls_.chosen();
        return control ? shr::format(u"Inserts a new %s OLE custom control into your document.",
                                     control->name.c_str())
                       : nothing;
    }
    if (is_link)
        return as_icon
                   ? u"Inserts an icon into your document that represents the file. The icon will be linked "
                     u"to the file so that changes to the file will be reflected in your document."
                   : u"Inserts a picture of the file contents into your document. The picture will be linked "
                     u"to the file so that changes to the file will be reflected in your document.";
    const offered_type* const type = chosen_type();
    if (is_new() && !type) return nothing;
    const std::u16string text =
        is_new()
            ? shr::format(u"Inserts a new %s object into your document.", type->title.c_str())
            : u"Inserts the contents of the file as an object into your document so that you can activate it "
              u"using the application that created it.";
    return as_icon ? text + u" It will be displayed as an icon." : text;
}

// Shows what would be inserted now, in words and as an icon.
void insert_dialog::tell_result() {
    // The Link box keeps its tick while another page shows, so it counts only on the file page.
    const bool as_icon = SendMessageW(as_icon_, BM_GETCHECK, 0, 0) != 0,
               is_link = now() == source::file && SendMessageW(link_, BM_GETCHECK, 0, 0) != 0;
    const offered_type* const type = is_new() ? chosen_type() : nullptr;
    const std::u16string file = now() == source::file ? gui::text_of(file_) : u"";
    const bool has_icon = type || !file.empty();
    // Users can choose between link and copy only when both are allowed and a file is named.
    EnableWindow(link_, allowed_ == contents::any && !file.empty());
    EnableWindow(as_icon_, has_icon);
    EnableWindow(unregister_, !controls_.is_empty());
    EnableWindow(browse_class_, !chosen_class().empty());
    show(browse_class_, browse_classes_ && now() != source::file);
    show(as_icon_, !is_control());
    show(icon_window_, !is_control());
    SetWindowTextW(result_, result_text(is_link, as_icon).c_str());
    // On the file page the picture shows even before a name is typed, matching result_text(),
    // which has a text for that page in either case.
    const bool is_anything = is_control() ? controls_.chosen() != nullptr : type || now() == source::file,
               shows_icon = as_icon && !is_control();
    gui::button::draw_as(result_picture_,
                         gui::button::image{gui::drawing_of(is_link ? shows_icon ? "linkedicon" : "linked"
                                                            : shows_icon ? "embeddedicon"
                                                                         : "embedded")});
    show(result_picture_, is_anything);
    if (!as_icon || !has_icon) return icon_.clear();
    // A component class passes an empty media type here, so only its title says which icon is
    // meant.
    type ? icon_.set(type->media_type, type->title) : icon_.set(com::media_type(file), gui::name_of(file));
}

void insert_dialog::choose_file() {
    const auto files = gui::choose_files(window(), {.title = u"Browse", .filters = {{u"All Files", {u"*"}}}});
    // The file dialog handles messages while it is open, so this dialog may be gone when it
    // returns. Setting the text sends EN_CHANGE, which brings told() to tell_result().
    if (files && IsWindow(window())) SetWindowTextW(file_, files->front().c_str());
}

void insert_dialog::accept() {
    if (is_control()) {
        const com::class_entry* const control = controls_.chosen();
        if (!control) return;
        chosen = {origin::type, control->prog_id};
        // Leaves before the icon box is read, so a tick made on another page doesn't affect a
        // control.
        return end(IDOK);
    }
    if (is_new()) {
        const offered_type* const type = chosen_type();
        if (!type) return;
        chosen = type->object;
    } else {
        const std::u16string typed = gui::text_of(file_), path = gui::whole_path(typed, u"");
        const std::u16string wrong = typed.empty() ? u"" : what_is_wrong_with(path);
        if (!wrong.empty()) gui::ask(window(), wrong, u"Create From File", MB_OK | MB_ICONEXCLAMATION);
        // This dialog may have been closed while the message was showing; its controls must not be
        // used then.
        if (!IsWindow(window())) return;
        // An empty name gets no message, just the focus back. The whole text is selected below, so
        // that typing replaces a wrong name.
        if (typed.empty() || !wrong.empty()) {
            SetFocus(file_);
            SendMessageW(file_, EM_SETSEL, 0, -1);
            return;
        }
        chosen = {SendMessageW(link_, BM_GETCHECK, 0, 0) ? origin::link : origin::file, path};
    }
    // Comes after the assignments to `chosen` above, which replace the whole object and would
    // overwrite it.
    chosen.as_icon = SendMessageW(as_icon_, BM_GETCHECK, 0, 0) != 0;
    end(IDOK);
}

std::intptr_t insert_dialog::notified(const NMHDR& what) {
    if (what.hwndFrom != controls_list_) return sheet::notified(what);
    // The list view may send this before the first page exists; now() would then read beyond the
    // end of sources_.
    if (what.code == LVN_ITEMCHANGED && !sources_.empty()) tell_result();
    if (what.code == NM_DBLCLK) accept();
    return 0;
}

void insert_dialog::told(int id, int code) {
    switch (id) {
        // For buttons code 0 is a click; other codes, such as those for a change of focus, are
        // ignored.
        case IDOK: return code ? void() : accept();
        case type_list: return code == LBN_DBLCLK ? accept() : tell_result();
        case file_name: return code == EN_CHANGE ? tell_result() : void();
        case browse_button: return code ? void() : choose_file();
        case register_button:
        case unregister_button:
            if (code) return;
            id == register_button ? controls_.register_new(window()) : controls_.unregister(window());
            if (!IsWindow(window())) return;
            SetFocus(controls_list_);  // the button may be disabled now
            return tell_result();
        // tell_result() shows the button only when browse_classes_ holds a function and enables it
        // only with a class, so neither is checked here.
        case class_button: return code ? void() : browse_classes_(window(), chosen_class());
        case other: return tell_result();
        default: return dialog::told(id, code);
    }
}

}  // namespace

// Returns nothing both when the user cancels and when there is no screen; in the second case no
// dialog is built. The dialog holds `browse` by reference, so it must last until run() returns.
std::optional<chosen_object> choose_object(HWND owner, contents allowed, bool as_icon, offered what,
                                           const class_browser& browse) {
    if (!gui::has_screen()) return {};
    insert_dialog it(owner, allowed, as_icon, what, browse);
    return it.run() == IDOK ? std::optional(it.chosen) : std::nullopt;
}

}  // namespace embed

/*
 * Builds the ribbon bar that the ribbon tests share. A builder remembers the current category,
 * panel and row, and the functions after it fill the panels of the Home category through it. The
 * constructor of ribbon_form runs them in order, adds four small categories, and then shows the
 * bar in a window. Tests look items up by title or tag and expect the start values given here, so
 * a change to a text, a value or the order of items reaches many of them.
 */
#include "ribbonbar.h"

namespace tests {

namespace {

using namespace gui::ribbon;

// Adds items to a ribbon bar, each behind the last one. The item that add() returns can be changed until the
// next one is added.
class builder {
  public:
    // Keeps only a reference, so the items must outlive the builder.
    explicit builder(items& all) : all_(all) {}

    void category(const char16_t* text) { category_ = all_.insert_last(0, named(kind::category, text)); }
    void panel(const char16_t* text, const char16_t* picture = u"") {
        // Until row() is called, small items go straight into the panel, because the row is the
        // panel itself.
        panel_ = row_ = all_.insert_last(category_, named(kind::panel, text, picture));
    }
    void row(bool separator = false) {
        item made(kind::group);
        made.separator = separator;
        row_ = all_.insert_last(panel_, made);
    }
    // The reference points into next_, so it ends with the next add() or flush(). Changes have to
    // be made before that, since flush() inserts a copy.
    item& add(kind which, const char16_t* text, const char16_t* picture = u"") {
        flush();
        return next_.emplace(named(which, text, picture));
    }
    void flush() {
        // The parent is chosen here and not in add(). A waiting item must therefore be flushed
        // before category(), panel() or row() is called, or it would land in the new place. Tab
        // buttons go to the bar itself, which is 0, and large buttons to the panel even when a row
        // is open, as a group doesn't take them.
        if (next_)
            all_.insert_last(next_->kind == kind::tab_button     ? 0
                             : next_->kind == kind::large_button ? panel_
                                                                 : row_,
                             *next_);
        next_.reset();
    }

  private:
    static item named(kind which, const char16_t* text, const char16_t* picture = u"") {
        // The order is title, clicked event, picture. Each item gets the same event name, and
        // tests tell items apart by the handle that comes with it.
        const std::u16string texts[] = {text, u"clicked", picture};
        return item(which, texts);
    }

    items& all_;
    int category_ = 0, panel_ = 0, row_ = 0;
    std::optional<item> next_;
};

std::u16string menu(std::initializer_list<const char16_t*> texts) {
    menu_text made;
    for (const char16_t* const each : texts) {
        menu_item one;
        one.text = each;
        one.clicked = u"menu_clicked";
        one.selected = u"menu_selected";
        made.append(menu_text::top, one);
    }
    return made.text();
}

std::u16string list(std::initializer_list<const char16_t*> texts) {
    list_text made;
    // A picture index of -1 means none and is left out of the text.
    for (const char16_t* const each : texts) made.append({each, -1});
    return made.text();
}

void add_clipboard(builder& add) {
    add.panel(u"Clipboard", u"paste");
    // Without default_command a press anywhere on this button opens the menu.
    add.add(kind::large_button, u"Paste", u"paste").menu = menu({u"&Paste", u"Paste &values"});
    add.add(kind::small_button, u"Cut", u"cut").shortcut = u"Ctrl+X";
    // Among the items built here only Copy names a selected event, so only pointing at Copy is
    // told as "selected".
    add.add(kind::small_button, u"Copy", u"copy").selected = u"selected";
    add.add(kind::small_button, u"Delete", u"delete").enabled = false;
    add.flush();
}

void add_font(builder& add) {
    add.panel(u"Font", u"text");
    add.row();
    item& face = add.add(kind::combo_box, u"");
    face.width = 150;
    face.tag = u"face";
    face.allow_edit = true;
    face.text = u"Liberation Sans";
    face.list_items = list({u"Liberation Mono", u"Liberation Sans", u"Liberation Serif"});
    face.modified = u"modified";
    face.selection_changed = u"row";
    item& size = add.add(kind::combo_box, u"");
    size.width = 50;
    size.list_items = list({u"8", u"9", u"10"});
    // Positions count from 1, so this is "9".
    size.selected_position = 2;
    add.flush();
    add.row();
    add.add(kind::small_button, u"", u"bold").checked = true;
    add.add(kind::small_button, u"", u"italic").tip_title = u"Italic";
    add.add(kind::small_button, u"", u"underline");
    add.add(kind::small_button, u"", u"strikethrough");
    item& colour = add.add(kind::small_button, u"", u"foregroundcolor");
    colour.menu = menu({u"Red", u"Blue"});
    // Splits the button: its face sends clicked and only the part at its right opens the menu.
    colour.default_command = true;
    // The button has no title, so tests find it by this tag.
    colour.tag = u"colour";
    add.flush();
    add.row();
    for (const char16_t* const each : {u"left", u"center", u"right", u"justify"})
        add.add(kind::small_button, u"", each);
    add.flush();
}

void add_others(builder& add) {
    add.panel(u"Orders", u"table");
    add.add(kind::large_button, u"New order", u"new");
    add.add(kind::large_button, u"Print delivery notes", u"print").menu = menu({u"All", u"Chosen ones"});
    add.add(kind::large_button, u"Find", u"find");
    add.add(kind::small_button, u"First", u"first");
    add.add(kind::small_button, u"Next", u"next");
    add.add(kind::small_button, u"Last", u"last");
    add.flush();
    add.panel(u"View", u"preview");
    add.add(kind::check_box, u"Totals").checked = true;
    add.add(kind::check_box, u"Grid lines");
    add.add(kind::check_box, u"Page ends").three_state = true;
    add.flush();
    // This row is the one group that is marked as a separator.
    add.row(true);
    item& zoom = add.add(kind::spin, u"Zoom");
    zoom.text = u"100";
    zoom.allow_edit = true;
    zoom.changed = u"zoomed";
    add.flush();
    add.row();
    item& order = add.add(kind::combo_box, u"Sort by");
    order.width = 100;
    order.selection_changed = u"row";
    order.list_items = list({u"Date", u"Name"});
    order.selected_position = 1;
    add.flush();
    add.panel(u"Data", u"database");
    add.add(kind::large_button, u"Refresh", u"retrieve");
    add.add(kind::large_button, u"Filter", u"filter");
    add.add(kind::large_button, u"Sort", u"sort");
    add.add(kind::small_button, u"Import", u"import");
    add.add(kind::small_button, u"Export", u"export");
    add.flush();
}

}  // namespace

ribbon_form::ribbon_form(draw::size inner, std::uint32_t extended_style) : form(inner) {
    // The bar exists already, made by the default initialiser of its member.
    builder add(bar->items);
    item application(kind::application_button);
    application.master_items = menu({u"&New", u"&Open..."});
    application.recent_items = menu({u"orders.txt", u"Bell & Sons.txt"});
    application.recent_title = u"Recent files";
    bar->items.set_application_button(application);
    add.add(kind::tab_button, u"Help", u"help");
    add.flush();
    add.category(u"&Home");
    add_clipboard(add);
    add_font(add);
    add_others(add);
    // The category, its panel and its button share one title, so a search needs the kind as well.
    for (const char16_t* const each : {u"Insert", u"Reports", u"Master data", u"Window"}) {
        add.category(each);
        add.panel(each);
        add.add(kind::large_button, each, u"star");
        add.flush();
    }
    window = form.add(u"ribbonbar", 0, u"", {0, 0, inner.width, inner.height}, extended_style);
    gui::set_look(window, {.text = gui::theme::colours().text, .background = gui::theme::colours().face});
    EXPECT_TRUE(bar->show_in(window));
}

}  // namespace tests

// Objects on the clipboard and in drags: whole for Orvant's own programs; as a file, text or picture for
// others.
#include <atomic>
#include <cstring>
#include <mutex>
#include <span>

#include "com/classes.h"
#include "com/mediatypes.h"
#include "com/registry.h"
#include "embed/compoundfile.h"
#include "embed/privatefolder.h"
#include "embed/storedpicture.h"
#include "gui/clipboard.h"
#include "ole/control.h"
#include "ole/dataformat.h"
#include "shr/fileaddress.h"
#include "win/cause.h"
#include "win/utf8.h"

namespace ole {

namespace {

// Carries objects between a control and the clipboard or a drag. Going out, offered() lists the
// kinds of data with functions that make the bytes on request, and copy() or drag() adds a link or
// file and passes the list to gui. Coming in, an exchange hides whether data come from the
// clipboard or a drag, and take_from() tries the kinds in order of preference. A drop passes
// looks_at(), which settles the effect, before take_drop() carries it out. drag() sets is_dragged_
// meanwhile, so that looks_at() refuses the control's own object.
constexpr const char* files = "text/uri-list";

std::vector<std::byte> as_bytes(std::string_view text) {
    const auto bytes = std::as_bytes(std::span(text));
    return {bytes.begin(), bytes.end()};
}

// A source of data: the clipboard, or what is dragged.
struct exchange {
    std::vector<std::string> (*kinds)();
    std::optional<std::vector<std::byte>> (*fetch_bytes)(const std::string& kind);

    bool has(std::string_view kind) const {
        const std::vector<std::string> all = kinds();
        return std::ranges::find(all, kind) != all.end();
    }
    // Missing and empty data both become an empty string, for which insert_data() answers
    // nothing_to_embed.
    std::string fetch(const std::string& kind) const {
        const auto bytes = fetch_bytes(kind);
        return bytes ? std::string(reinterpret_cast<const char*>(bytes->data()), bytes->size()) : "";
    }
    // The first file of a list with an address in each line.
    std::u16string file() const {
        const std::string list = has(files) ? fetch(files) : "";
        for (std::size_t at = 0; at < list.size();) {
            // Without a further line end the search gives npos, which min() cuts to the size; npos
            // + 1 would be 0 and start the loop again. In "a\r\nb" the pieces are "a", an empty
            // one between the two line end characters, and "b".
            const std::size_t end = std::min(list.find_first_of("\r\n", at), list.size());
            const std::string path = shr::file_at(std::string_view(list).substr(at, end - at));
            if (!path.empty()) return win::from_utf8(path);
            at = end + 1;
        }
        return {};
    }
    // Returns the best kind of data that a control can hold; null when there is none.
    const char* best() const {
        const auto* const found = std::ranges::find_if(held, [this](const char* kind) { return has(kind); });
        return found == std::end(held) ? nullptr : *found;
    }
    // The order is the preference. best() and take_from() pass on these very pointers, so a kind
    // can be compared with files by address.
    static constexpr const char* held[] = {stored_object, files,        "application/pdf",
                                           "image/png",   "image/jpeg", "image/bmp"};
};
constexpr exchange clipboard{gui::kinds_on_clipboard, gui::fetch_from_clipboard};
constexpr exchange dragged{gui::dragged_kinds, gui::fetch_dragged};

// Takes the first kind that works, since an address may lead to no file here.
outcome take_from(control& own, const exchange& source) {
    // Keeps the failure of the most preferred kind. If the stored object fails for one reason and
    // a PNG for another, the caller hears the first; nothing_to_embed gives way to a later reason.
    outcome first = outcome::nothing_to_embed;
    for (const char* const kind : exchange::held) {
        if (!source.has(kind)) continue;
        const std::u16string path = kind == files ? source.file() : u"";
        if (kind == files && path.empty()) continue;
        const outcome taken =
            kind == files ? own.insert_file(path, {}) : own.insert_data(kind, source.fetch(kind));
        if (taken == outcome::ok) return taken;
        if (first == outcome::nothing_to_embed) first = taken;
    }
    return first;
}

outcome link_from(control& own, const exchange& source) {
    const std::u16string path = source.file();
    return path.empty() ? outcome::nothing_to_embed : own.link_to(path, {});
}

// The bytes sit in a shared string, so copies of the function share them, repeated calls work, and
// they outlast the control's object.
auto giver_of(std::string bytes) {
    return [shared = std::make_shared<const std::string>(std::move(bytes))] { return as_bytes(*shared); };
}

gui::clipboard_kind as_link(const std::u16string& path) {
    return {files, giver_of(shr::file_address(win::to_utf8(path)) + "\r\n")};
}

// Offers the object as a file. Programs get a copy, which is removed when something else is dragged.
gui::clipboard_kind as_file(const embed::held_object& object, const embed::stored_file& document) {
    // A linked object offers its source file itself, so no copy is written.
    if (const std::u16string linked = object.source(); !linked.empty()) return as_link(linked);
    // Shared by copies of the function below. The folder goes when the last of them does.
    struct copy {
        embed::stored_file document;
        std::unique_ptr<embed::private_folder> folder;
        std::mutex lock;
    };
    const auto made = std::make_shared<copy>();
    made->document = document;
    return {files, [made] {
                const std::scoped_lock guard(made->lock);
                // The file is written at the first request, so a drag that nobody takes as a file
                // writes none. Later requests get the same address. A folder that couldn't be made
                // gives empty bytes and isn't tried again, since the pointer is set by then.
                if (!made->folder)
                    made->folder = std::make_unique<embed::private_folder>(
                        win::to_utf8(embed::safe_name(made->document.name)), made->document.bytes);
                return as_bytes(*made->folder ? shr::file_address(made->folder->file()) + "\r\n" : "");
            }};
}

// Fills in type and name for the dialog. Data without a file have the name of their type.
void describe_clipboard(embed::pasted_object& what) {
    // Files come first here, although a paste prefers the stored object: copy() adds the address
    // of a linked object's file, and that names it best.
    if (clipboard.has(files)) {
        const std::u16string path = clipboard.file();
        what.type = com::media_type(path);
        // Without a slash rfind() gives npos, and npos + 1 is 0, so the whole path is the name.
        what.name = path.substr(path.rfind(u'/') + 1);
        return;
    }
    embed::stored_form form{};
    const embed::folder whole =
        clipboard.has(stored_object) ? embed::read_stored(clipboard.fetch(stored_object), form) : nullptr;
    if (const auto document = whole ? embed::file_in(*whole) : std::nullopt) {
        what.type = com::media_type(document->name, document->bytes);
        what.name = document->name;
        return;
    }
    if (const embed::folder control = whole ? embed::control_folder(*whole) : nullptr) {
        CLSID id;
        std::memcpy(&id, control->class_id.data(), sizeof id);
        what.name = com::registered_text(com::class_key(id));
        // A class without a registered name falls through to the picture and PDF types.
        if (!what.name.empty()) return;
    }
    for (const char* const type : {"application/pdf", "image/png", "image/jpeg", "image/bmp"})
        if (what.type.empty() && clipboard.has(type)) what.type = type;
    what.name = com::type_name(what.type);
}

}  // namespace

// The stored object must stay the first entry: drag() wraps the function of front() and puts the
// file right behind it.
std::vector<gui::clipboard_kind> control::offered(std::string whole) {
    std::vector<gui::clipboard_kind> kinds{{stored_object, giver_of(std::move(whole))}};
    const auto add_text = [&kinds](const std::optional<std::string>& text) {
        if (text) kinds.push_back(gui::text_for_clipboard(data_format::text_in(*text)));
    };
    if (auto document = object_->file()) {
        // The type is found before the bytes are moved out below.
        const std::string type = com::media_type(document->name, document->bytes);
        add_text(object_->data("text/plain"));
        if (!type.empty()) kinds.push_back({type, giver_of(std::move(document->bytes))});
    }
    if (is_component()) add_text(data_of_component("text/plain"));
    // A PNG document was just added as the last entry and isn't offered again as a picture. back()
    // is valid because the stored object is in the list from the start.
    if (auto picture = object_->data("image/png"); picture && kinds.back().media_type != "image/png")
        kinds.push_back({"image/png", giver_of(std::move(*picture))});
    return kinds;
}

outcome control::copy() {
    // Without an object this returns early and leaves the clipboard as it was.
    auto whole = stored();
    if (!whole) return outcome::no_object;
    auto kinds = offered(std::move(*whole));
    if (const std::u16string linked = object_->source(); !linked.empty()) kinds.push_back(as_link(linked));
    gui::put_on_clipboard(std::move(kinds));
    return outcome::ok;
}

outcome control::cut() {
    const outcome copied = copy();
    // Clears only after a successful copy, so a failure doesn't lose the object.
    if (copied == outcome::ok) clear();
    return copied;
}

outcome control::insert_data(const std::string& media_type, std::string bytes) {
    if (bytes.empty()) return outcome::nothing_to_embed;
    return media_type == stored_object ? load(bytes)
                                       : put(embed::folder_of_data(media_type, std::move(bytes)));
}

outcome control::paste() { return take_from(*this, clipboard); }
outcome control::paste_link() { return link_from(*this, clipboard); }

// Scripts run meanwhile, and the document's program may save it. Then it is not removed here after a move.
outcome control::drag() {
    auto whole = stored();
    if (!whole) return outcome::no_object;
    // Scripts that run during the drag may drop other owners of the control or replace its object.
    // These three keep the control alive and remember what was dragged, for the comparison
    // afterwards.
    const auto self = shared_from_this();
    const auto object = object_;
    const auto document = object->file();
    auto kinds = offered(std::move(*whole));
    const auto is_taken = std::make_shared<std::atomic<bool>>(false);
    // Notes that the receiver asked for the whole object. One that took only a file or picture and
    // reports a move doesn't have the object, so it stays here.
    kinds.front().make = [is_taken, make = std::move(kinds.front().make)] {
        *is_taken = true;
        return make();
    };
    if (document) kinds.insert(kinds.begin() + 1, as_file(*object, *document));
    is_dragged_ = true;
    const auto effect = gui::drag(site_->window(), std::move(kinds), [self] {
        if (!self->site().show_drag_pointer()) gui::show_pointer_now(IDC_ARROW);
    });
    is_dragged_ = false;
    if (!effect) return outcome::not_dragged;
    if (*effect == gui::drop_effect::none) return outcome::drag_cancelled;
    // The object goes only if it was moved, was taken whole, and is still the one in this control.
    if (*effect != gui::drop_effect::move || !*is_taken || object_ != object) return outcome::ok;
    settle();
    const auto now = object->file();
    // A document that appeared, vanished or changed its bytes since the drag began isn't what the
    // receiver got, so it is kept and the move counts as a copy.
    if (now.has_value() != document.has_value() || (now && now->bytes != document->bytes)) return outcome::ok;
    clear();
    return outcome::dragged_out;
}

// Returns the effect of a drop. Objects are moved only from other controls: a file manager would remove the
// file.
gui::drop_effect control::looks_at(gui::drop_effect wanted) const {
    using gui::drop_effect;
    const char* const kind = is_dragged_ ? nullptr : dragged.best();
    if (!kind || wanted == drop_effect::none) return drop_effect::none;
    const bool is_linked = wanted == drop_effect::link && kind == files;
    // Each setting excludes the other use. With allowed at linked, a file dropped as a copy is
    // refused; with allowed at embedded, the same file dropped as a link is.
    if (settings_.allowed == (is_linked ? embed::contents::embedded : embed::contents::linked))
        return drop_effect::none;
    // A stored object keeps the wanted copy or move. Files and pictures are turned into a copy, so
    // their source doesn't delete them.
    if (wanted != drop_effect::link) return kind == stored_object ? wanted : drop_effect::copy;
    // A linked object stays a link when it is copied. Others have no permanent file to link to.
    if (kind == stored_object) return drop_effect::copy;
    return kind == files ? wanted : drop_effect::none;
}

gui::drop_effect control::take_drop(gui::drop_effect wanted) {
    // The effect is worked out again, since settings may have changed since the pointer last
    // moved. A failed insertion answers none, which tells the source to keep its object.
    const gui::drop_effect effect = looks_at(wanted);
    if (effect == gui::drop_effect::none) return effect;
    const outcome taken =
        effect == gui::drop_effect::link ? link_from(*this, dragged) : take_from(*this, dragged);
    return taken == outcome::ok ? effect : gui::drop_effect::none;
}

// Handles drags over the control. Scripts may refuse them, and may close the window.
class control::drops final : public gui::drop_target {
  public:
    // A weak pointer, since gui may hold this target longer than the control lives. The control
    // must already belong to a shared pointer, or the weak one stays empty and drops are refused.
    explicit drops(control& own) : own_(own.weak_from_this()) {}

    // A drag that a script refuses here stays refused, without further events, until it comes again.
    gui::drop_effect enter(gui::drop_effect wanted) override {
        is_welcome_ = allows(notice::drag_enter);
        return answer(is_welcome_, wanted);
    }
    gui::drop_effect within(gui::drop_effect wanted) override {
        // The script is asked again at each move only while the drag is welcome.
        return answer(is_welcome_ && allows(notice::drag_within), wanted);
    }
    void leave() override {
        if (is_welcome_) allows(notice::drag_leave);
    }
    // The event fires after the other program has got its answer.
    gui::drop_effect drop(gui::drop_effect wanted) override {
        // Held for the whole drop, because inserting may run scripts. A control that is gone gives
        // none, so own is set in the branch below.
        const auto own = own_.lock();
        const gui::drop_effect done = own ? own->take_drop(wanted) : gui::drop_effect::none;
        if (done == gui::drop_effect::none) {
            leave();
        } else {
            own->drop_ = win::cause();
            own->site_->wake();
        }
        return done;
    }

  private:
    bool allows(notice what) const {
        const auto own = own_.lock();
        // A negative answer is a refusal, and so is a control that is gone.
        return own && own->site_->tell(what) >= 0;
    }
    gui::drop_effect answer(bool allowed, gui::drop_effect wanted) const {
        // Locked anew, since the script asked just before may have closed the window.
        const auto own = own_.lock();
        return own && allowed ? own->looks_at(wanted) : gui::drop_effect::none;
    }

    const std::weak_ptr<control> own_;
    bool is_welcome_ = false;
};

void control::take_drops(bool does) {
    // Registers with gui only on a real change, so repeated calls don't replace the target in the
    // middle of a drag.
    if (std::exchange(takes_drops_, does) != does)
        gui::take_drops(site_->window(), does ? std::make_shared<drops>(*this) : nullptr);
}

bool control::can_paste() const { return settings_.allowed != embed::contents::linked && clipboard.best(); }

bool control::can_paste_link() const {
    return settings_.allowed != embed::contents::embedded && clipboard.has(files);
}

outcome control::paste_special() {
    const auto self = shared_from_this();
    embed::pasted_object what{.can_be_embedded = can_paste(), .can_be_linked = can_paste_link()};
    if (!what.can_be_embedded && !what.can_be_linked) return outcome::nothing_to_embed;
    describe_clipboard(what);
    const auto chosen = embed::choose_pasting(site_->window(), what, shows_icon());
    // The window may have been closed while the dialog was open.
    if (!chosen || !IsWindow(site_->window())) return outcome::cancelled;
    const outcome result = chosen->is_link ? paste_link() : paste();
    // The icon setting changes only after success, so a failed paste leaves the old view.
    if (result == outcome::ok) show_icon(chosen->as_icon);
    return result;
}

}  // namespace ole

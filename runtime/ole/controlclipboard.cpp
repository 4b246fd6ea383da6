// Objects on the clipboard: among programs of ours whole, for all others as the file that they hold, as text
// and as a picture.
#include <span>

#include "com/mediatypes.h"
#include "embed/compoundfile.h"
#include "gui/clipboard.h"
#include "ole/control.h"
#include "shr/fileaddress.h"
#include "win/utf8.h"

namespace ole {

namespace {

constexpr const char* files = "text/uri-list";

std::vector<std::byte> as_bytes(std::string_view text) {
    const auto bytes = std::as_bytes(std::span(text));
    return {bytes.begin(), bytes.end()};
}

std::string fetch(const std::string& kind) {
    const auto bytes = gui::fetch_from_clipboard(kind);
    return bytes ? std::string(reinterpret_cast<const char*>(bytes->data()), bytes->size()) : "";
}

// The first file of a list with an address in each line.
std::u16string copied_file() {
    const std::string list = fetch(files);
    for (std::size_t at = 0; at < list.size();) {
        const std::size_t end = std::min(list.find_first_of("\r\n", at), list.size());
        const std::string path = shr::file_at(std::string_view(list).substr(at, end - at));
        if (!path.empty()) return win::from_utf8(path);
        at = end + 1;
    }
    return {};
}

bool is_on_clipboard(std::string_view kind) {
    const std::vector<std::string> kinds = gui::kinds_on_clipboard();
    return std::ranges::find(kinds, kind) != kinds.end();
}

// The media type of one that stands there alone.
std::string document_on_clipboard() {
    for (const char* const type : {"application/pdf", "image/png", "image/jpeg", "image/bmp"})
        if (is_on_clipboard(type)) return type;
    return {};
}

}  // namespace

outcome control::copy() {
    auto whole = stored();
    if (!whole) return outcome::no_object;
    const auto offer = [](std::string bytes) {
        return [shared = std::make_shared<const std::string>(std::move(bytes))] { return as_bytes(*shared); };
    };
    std::vector<gui::clipboard_kind> kinds{{stored_object, offer(std::move(*whole))}};
    if (auto document = object_->file()) {
        const std::string type = com::media_type(document->name, document->bytes);
        if (const auto text = object_->data("text/plain"))
            kinds.push_back(gui::text_for_clipboard(win::from_utf8(*text)));
        if (!type.empty()) kinds.push_back({type, offer(std::move(document->bytes))});
    }
    if (auto picture = object_->data("image/png"); picture && kinds.back().media_type != "image/png")
        kinds.push_back({"image/png", offer(std::move(*picture))});
    gui::put_on_clipboard(std::move(kinds));
    return outcome::ok;
}

outcome control::cut() {
    const outcome copied = copy();
    if (copied == outcome::ok) clear();
    return copied;
}

outcome control::paste() {
    if (is_on_clipboard(stored_object)) return load(fetch(stored_object));
    if (is_on_clipboard(files)) {
        const std::u16string path = copied_file();
        return path.empty() ? outcome::nothing_to_embed : insert_file(path, {});
    }
    const std::string type = document_on_clipboard();
    return type.empty() ? outcome::nothing_to_embed : put(embed::folder_of_data(type, fetch(type)));
}

outcome control::paste_link() {
    const std::u16string path = is_on_clipboard(files) ? copied_file() : u"";
    return path.empty() ? outcome::nothing_to_embed : link_to(path, {});
}

bool control::can_paste() const {
    return allowed_ != embed::contents::linked &&
           (is_on_clipboard(stored_object) || is_on_clipboard(files) || !document_on_clipboard().empty());
}

bool control::can_paste_link() const {
    return allowed_ != embed::contents::embedded && is_on_clipboard(files);
}

outcome control::paste_special() {
    const auto self = shared_from_this();
    embed::pasted_object what{.can_be_embedded = can_paste(), .can_be_linked = can_paste_link()};
    if (!what.can_be_embedded && !what.can_be_linked) return outcome::nothing_to_embed;
    if (is_on_clipboard(files)) {
        const std::u16string path = copied_file();
        what.type = com::media_type(path);
        what.name = path.substr(path.rfind(u'/') + 1);
    } else {
        what.type = document_on_clipboard();
        what.name = com::type_name(what.type);
    }
    const auto chosen = embed::choose_pasting(site_->window(), what, site_->shows_icon());
    if (!chosen || !IsWindow(site_->window())) return outcome::cancelled;
    const outcome result = chosen->is_link ? paste_link() : paste();
    if (result == outcome::ok) site_->show_icon(chosen->as_icon);
    return result;
}

}  // namespace ole

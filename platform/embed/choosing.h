// Dialogs for choosing what a control in a form holds. They return nothing when the user cancels.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "gui/window.h"

namespace embed {

enum class contents : unsigned char { embedded, linked, any };  // that a control may hold

struct chosen_object {
    enum class origin : unsigned char { type, file, link } from = origin::type;
    std::u16string name;  // of a class, a media type, or the path of a file
    bool as_icon = false;
};
// Components are classes of the registry, controls among them. A caller asks for them only if it can hold
// them.
enum class offered : unsigned char { documents, components_too };
// Shows what the class of that name has for scripts.
using class_browser = std::function<void(HWND owner, const std::u16string& name)>;
std::optional<chosen_object> choose_object(HWND owner, contents allowed, bool as_icon,
                                           offered what = offered::documents,
                                           const class_browser& browse = {});

// What lies on the clipboard.
struct pasted_object {
    std::string type;     // empty for an unknown one
    std::u16string name;  // of the document or the file
    bool can_be_embedded = false, can_be_linked = false;
};
struct chosen_pasting {
    bool is_link = false, as_icon = false;
};
std::optional<chosen_pasting> choose_pasting(HWND owner, const pasted_object& what, bool as_icon);

// What the dialog for a link shows and does.
class link_editor {
  public:
    virtual ~link_editor() = default;
    virtual std::u16string source() const = 0;
    virtual std::u16string type_name() const = 0;
    virtual bool is_automatic() const = 0;
    virtual void set_automatic(bool) = 0;
    [[nodiscard]] virtual bool update() = 0;
    [[nodiscard]] virtual bool open() = 0;
    [[nodiscard]] virtual bool change_source(const std::u16string& path) = 0;
};
// Tells that the source is not there, and leads to the dialog for the link.
void tell_broken_link(HWND owner, std::u16string_view title, std::u16string_view text, link_editor& link);

}  // namespace embed

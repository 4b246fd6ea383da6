// What a control in a form holds: a document, a link to one, or a component that is a control itself.
//
// An object lives in a folder of a compound file and keeps all its data there, so storing the folder stores
// the object. It belongs to one thread. What programs of the desktop do for it arrives on other threads and
// waits until it is taken.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "com/result.h"
#include "com/unknown.h"
#include "embed/inplace.h"
#include "embed/storedfile.h"
#include "gui/window.h"

namespace embed {

using folder = std::shared_ptr<shr::compound_member>;

// What every object can be asked to do. Its own verbs count from 1.
enum verb {
    verb_primary = 0,
    verb_show = -1,
    verb_open = -2,  // in a window of its own
    verb_hide = -3,
    verb_activate = -4,
    verb_activate_in_place = -5,
    verb_discard_undo = -6,
    verb_properties = -7
};

struct news {
    bool saved = false;    // a program has saved the document
    bool content = false;  // the document has changed
    bool view = false;     // the object looks different
};

struct wanted_view {
    bool as_icon = false;
    bool natural_size = false;  // else as large as there is room
};

class held_object {
  public:
    virtual ~held_object() = default;

    // E_NOTIMPL for what it can't do, OLEOBJ_E_NOVERBS when no program here works with it.
    [[nodiscard]] virtual HRESULT run(int verb) = 0;
    // Puts all that the document's program has saved into the folder. False when there was nothing new.
    virtual bool take_back() = 0;
    // Readies the folder to be stored: calls `take_back`, and adds a picture for programs that can't paint
    // the object. Returns whether the folder has changed.
    virtual bool settle() = 0;
    // What has arrived since the last call.
    virtual news take_news() = 0;
    // From now on the object uses this copy of its folder.
    virtual void moves_to(folder place) = 0;

    virtual void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look,
                       const wanted_view& how) = 0;

    // The type's name for users.
    virtual std::u16string type_name() const = 0;
    virtual std::u16string short_type_name() const = 0;
    virtual std::u16string name() const = 0;  // of the document
    // Of a link: the file that it leads to.
    virtual std::u16string source() const { return {}; }
    // True: a link follows its file from now on. False: it changes only by `update`.
    virtual void follow(bool) {}
    // Gives a link another file. False when the object is no link, or there is no such file.
    [[nodiscard]] virtual bool lead_to(std::u16string_view) { return false; }
    // Updates a link. False when its file is not there.
    [[nodiscard]] virtual bool update() { return true; }
    virtual std::optional<stored_file> file() const = 0;  // the document
    // Calls `use` with the document's bytes, without a copy if the folder has them in one piece. Doesn't call
    // it when there is no document.
    virtual void lend(const std::function<void(std::string_view)>& use) const {
        if (const auto document = file()) use(document->bytes);
    }
    // The component that is held; null for documents.
    virtual IUnknown* identity() const { return nullptr; }
    // Null for an object that users can't work on inside of the form.
    virtual in_place_object* in_place() const { return nullptr; }

    // The data by media type, texts in UTF-8. Nothing, or false, for types that it can't give or take.
    virtual std::optional<std::string> data(const std::string& media_type) = 0;
    [[nodiscard]] virtual bool set_data(const std::string& media_type, std::string bytes) = 0;
};

// Null when the folder has no object. `arrived` is called on any thread when there is news.
std::unique_ptr<held_object> object_in(folder place, std::function<void()> arrived);

// Makes the folder for a new object; null when the document is too large.
folder folder_of(const stored_file& document);
// A document with these data.
folder folder_of_data(const std::string& media_type, std::string bytes);
// A link to the file at the path.
folder folder_of_link(std::u16string_view path);

// The form of a stored object: its folder, the records of older programs, or the document alone.
enum class stored_form : std::uint8_t { folder, older_object, document };
// Null when the bytes are no stored object.
folder read_stored(std::string_view bytes, stored_form& form);
std::optional<std::string> write_stored(const shr::compound_member& place, stored_form form);

}  // namespace embed

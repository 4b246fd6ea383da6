// The native part of an `olecontrol`: it holds one object, shows it, and works on it for scripts and native
// code.
//
// A new object is complete before it takes the place of the old one, so no failure loses a document. Each
// object is stored in a folder: of a compound file that the control has opened or made, or of a script's
// storage. What the object's program saves is written there at once.
//
// Events run scripts, which may close the control's window. So callers of a control hold a shared pointer.
// The control can then still be called, but has no object.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "automation/dispatcher.h"
#include "com/dataobject.h"
#include "embed/choosing.h"
#include "embed/heldobject.h"
#include "embed/windowcontrol.h"
#include "gui/dragging.h"
#include "gui/pointers.h"
#include "gui/window.h"
#include "objmgr/attachments.h"

struct ole_drawn_ink;

namespace ole {

using automation::outcome;

class storage;

// The storage behind an `olestorage`; null when it has none.
storage* storage_in(COB_THIS* session, OB_OBJECT* object);

// The media type of an object with its picture.
inline constexpr const char* stored_object = "application/x-ole-storage";

// The events of an object, by their codes in runtime/classes/.
enum class notice : std::uint16_t {
    drag_enter = 32,
    drag_within = 33,
    drag_leave = 34,
    drag_drop = 35,  // the control has taken what was dropped
    data_change = 36,
    view_change = 37,
    save = 38,
    rename = 39,
    close = 40,
    save_object = 41  // before the object is stored for its program
};

class control;

// The window in which the user works on an object in place.
class work_window : public embed::work_place {
  public:
    virtual ~work_window() = default;
    // Restores the window's own menus and toolbars. Later calls do nothing.
    virtual void end() = 0;
    // Whether the key was a shortcut of the object's menus.
    virtual bool takes_key(const MSG& key) = 0;
    // Places the object's toolbars along the edges of this area, in the frame or in the window with the form.
    virtual void place_tools(embed::tool_border at, const draw::rectangle& inside) = 0;
};

// Messages to the window of the control, while the user works on its object.
inline constexpr std::uint32_t work_can_end = 0x500;  // ends the work, posts message lparam to window wparam
inline constexpr std::uint32_t work_is_left = 0x503;

// Sent to the window of each control with a document: fires the events for what its program has saved.
inline constexpr std::uint32_t tell_saved = 0x504;

// Types of properties that tell how a control behaves.
inline constexpr GUID one_of_several{
    0x6650430B, 0xBE0F, 0x101A, {0x8B, 0xBB, 0x00, 0xAA, 0x00, 0x30, 0x0C, 0xAB}};
inline constexpr GUID with_third_state{
    0x6650430A, 0xBE0F, 0x101A, {0x8B, 0xBB, 0x00, 0xAA, 0x00, 0x30, 0x0C, 0xAB}};

// How a control shows its object, by the codes in runtime/classes/.
enum class display : std::uint32_t { icon, content, document };
struct control_settings {
    display shown = display::content;
    embed::contents allowed = embed::contents::any;  // what the user may insert by dialogs
    std::uint32_t link_update = 0;                   // 0: follows its file; else only update_link() does
    std::uint32_t size_mode = 0;                     // 1: the object's own size, else that of the control

    bool operator==(const control_settings&) const = default;
};

// What a control needs of the window that shows it.
class control_site {
  public:
    virtual ~control_site() = default;
    virtual std::int32_t tell(notice what) = 0;  // fires the event; below 0 when a script refuses
    virtual void repaint() = 0;
    // Called when the control has another object, or none any more.
    virtual void object_changes(embed::held_object*) {}
    // Called when the object has left a script's storage.
    virtual void leaves_storage() = 0;
    // Called on any thread when the object has news. Has take_news() called on the control's thread.
    virtual void wake() = 0;

    // Shows the window's pointer for drags of the object. Returns false when there is none.
    virtual bool show_drag_pointer() const { return false; }
    // The object wants this place, in pixels of its parent window. At 0, 0 only the size counts.
    virtual void place_object(const draw::rectangle&) {}
    // The height of the line at the lower edge of the main window, where no toolbar of an object may be.
    virtual int help_line_height() const { return 0; }

    virtual HWND window() const = 0;
    virtual COB_THIS* session() const { return nullptr; }
    virtual OB_OBJECT* form_object() const { return nullptr; }
    // Called when the user has changed the settings.
    virtual void has_set(const control_settings&) {}
    // Called when the user has drawn in an ink picture, and when native code has it saved. The window stores
    // the ink. Returns false when it keeps none.
    virtual bool take_ink(const ole_drawn_ink&) { return false; }

    virtual bool offers_work() const { return false; }  // whether the user can work on objects in place
    // Returns null when another object in the window refuses to end its work.
    virtual std::shared_ptr<work_window> open_work(control&) { return nullptr; }
};

// Where a new object is stored: in a folder of an open storage or, if `within` is null, in a file of its own.
struct object_place {
    storage* within = nullptr;
    std::u16string_view member = {};
};

// Converts a window's text alignment to the code for controls.
constexpr std::int16_t told_alignment(std::int32_t code) { return code == 1 ? 2 : code == 2 ? 3 : 1; }

// Makes the `oleobject` of a form's object, by which scripts reach the members of the object in the control.
com::reference<automation::dispatcher> members_for(COB_THIS* session, OB_OBJECT* form_object);

class control : public std::enable_shared_from_this<control> {
  public:
    // `members` gives scripts the members of the object; it may be null.
    explicit control(std::unique_ptr<control_site> site,
                     com::reference<automation::dispatcher> members = nullptr);
    ~control();
    control(const control&) = delete;
    control& operator=(const control&) = delete;

    // Data that other parts of the runtime keep with the control.
    attachments attached;

    control_site& site() const { return *site_; }
    // Shows the control's object in another window. Messages that the former one has got are still handled.
    void move_to(std::unique_ptr<control_site> site);
    automation::dispatcher* members() const;  // may be null

    bool has_object() const { return object_ != nullptr; }
    const std::shared_ptr<embed::held_object>& object() const { return object_; }

    // Insert a new object.
    outcome insert_file(std::u16string_view path, const object_place& at);
    outcome insert_class(std::u16string_view name, const object_place& at);
    outcome link_to(std::u16string_view path, const object_place& at);
    // Insert what the user chooses now, or has chosen.
    outcome insert_object(const object_place& at);
    outcome insert(const embed::chosen_object& what, const object_place& at);
    // Open a stored object, which is saved at the same place later. With `converts`, a file of an older
    // program becomes a compound file.
    outcome open(std::u16string_view path, bool converts = false);
    outcome open(const object_place& at);
    void clear();

    outcome save();
    // Save the object at another place, where it then stays.
    outcome save_as(std::u16string_view path);
    outcome save_as(const object_place& at);
    // Save only the document, as its own program writes it.
    outcome save_document(std::u16string_view path);
    outcome save_document(const object_place& at);
    // Returns the object as a compound file; nothing when there is none.
    std::optional<std::string> stored();
    // Loads what stored() has returned, a document, or what older programs have stored. Empty bytes remove
    // the object.
    outcome load(std::string_view bytes);

    outcome run(int verb);
    outcome activate(int kind);  // an item of oleactivation

    const control_settings& settings() const { return settings_; }
    void set(const control_settings& wanted);
    void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look) const;

    // Work on the object inside of its window (embed/inplace.h). For an object that can do so, `run` and
    // `activate` begin it with the verbs primary, show, activate and activate in place, and end it with hide
    // and `oledeactivate`. When the user doesn't work on the object, all but `enter` do nothing.
    bool is_worked_on() const { return work_ != nullptr; }
    // For native code: begins work in place or, if the object can't do so, only focuses the control. Returns
    // no_object, or no_place_for_verb when another object in the window refuses to end.
    outcome enter();
    // Returns still_at_work when the object refuses, else ok. Fires `datachange` when the object has changed.
    outcome end_work();
    void window_activated(bool is_active);
    // Places the object's toolbars along the edges of this area, in the frame or in the window with the form.
    void place_tools(embed::tool_border at, const draw::rectangle& inside);
    // Whether a key message was a shortcut of the object's menus.
    bool takes_key(const MSG& key);
    // Runs the command of an item in its menus or toolbars.
    void run_command(std::uint16_t number);
    // Whether a place, in the window that holds the control, belongs to the work on its object. Every place
    // does when there is no such work.
    bool is_work_at(draw::point place) const;
    // Focuses the control, or ends the work on its object. May return no_object or still_at_work.
    outcome select(bool is_selected);

    outcome update_link();
    // Updates the link. When its file is missing, the user may choose another one.
    outcome check_link();

    outcome copy();
    outcome cut();
    outcome insert_data(const std::string& media_type, std::string bytes);
    outcome paste();
    outcome paste_link();
    outcome paste_special();  // as the user chooses

    bool can_paste() const;
    bool can_paste_link() const;

    // Returns when the user has dropped the object. It stays, unless another control has taken all of it.
    outcome drag();
    // Sets whether the user can drop objects on the control's window.
    void take_drops(bool does);
    bool takes_drops() const { return takes_drops_; }

    // Read and write the object's data, by media type. For an empty control, set_data() makes a document.
    std::optional<std::string> data(const std::string& media_type);
    outcome set_data(const std::string& media_type, std::string bytes);

    // Returns the file or the storage that the object came from, else the name of the document.
    std::u16string document_name() const;

    void take_news();
    // Fires the events for what the object's program has saved, without waiting for the message about it.
    void take_saved();

    // Keeps the control alive until let_go().
    void hold_for_host() { held_for_host_ = shared_from_this(); }
    void let_go() { held_for_host_.reset(); }
    // Calls `receiver` when the user begins to work on the object in place, and when that ends.
    void tell_work_to(std::function<void(bool begins)> receiver) { work_receiver_ = std::move(receiver); }

    // For native code. Each object has one identity. Null when there is no object, or it has no data.
    com::reference<IUnknown> identity();
    com::reference<IDataObject> data_object();

    // For components: controls that come from shared libraries or are built in. Documents answer like
    // controls that take no text. Crashes are caught.
    bool is_component() const { return component().get() != nullptr; }
    std::uint32_t manners() const;  // flags of embed::manner
    bool has_property_of(const GUID& type) const;
    std::optional<CLSID> class_id() const;
    bool wants_key(std::uint32_t key) const;
    bool takes_text() const;
    // Passes on a message to the object's window or from its tools; nothing when that is not taken.
    std::optional<LRESULT> take(const embed::window_message& message) const;
    // Returns the ambient properties that the control itself knows; DISP_E_MEMBERNOTFOUND for others.
    HRESULT ambient(DISPID which, com::variant& value) const;
    // Tells the object that an ambient property has another value.
    void ambient_changed(DISPID which) const;
    // Calls ambient_changed() for a field that a script has changed, in the control or in its window.
    void field_changed(std::uint32_t field, bool is_of_window = false) const;
    void show_as_default(bool is_default);
    bool is_default() const { return is_default_; }
    void set_name(std::u16string_view name);
    const std::u16string& name() const { return name_; }
    // Keeps the object's own events from scripts, until it is called as often with false.
    void freeze_events(bool begins);
    bool are_events_frozen() const { return frozen_ > 0; }

  private:
    struct home;
    class its_link;
    class drops;
    class object_members;
    void choose(const control_settings& wanted);  // like set(), but also tells the site
    bool shows_icon() const { return settings_.shown == display::icon; }
    void show_icon(bool as_icon);
    gui::drop_effect looks_at(gui::drop_effect wanted) const;
    gui::drop_effect take_drop(gui::drop_effect wanted);
    com::reference<embed::window_control> component() const;
    outcome put(embed::folder folder, const object_place& at = {}, std::u16string_view source = {});
    outcome take(std::unique_ptr<home> where, std::u16string_view source);
    void move(std::unique_ptr<home> where, std::u16string_view source);
    bool lives_at(const object_place& at) const;
    outcome store();
    bool keep_changes();
    bool settle();
    std::vector<gui::clipboard_kind> offered(std::string whole);
    std::optional<std::string> data_of_component(const std::string& media_type);
    bool give_to_component(const std::string& media_type, const std::string& bytes);
    void finish();
    void tell_news();
    bool can_be_worked_on() const;
    outcome work_by(int verb);
    outcome begin_work();
    void drop_work();

    std::unique_ptr<control_site> site_;
    std::vector<std::unique_ptr<control_site>> former_sites_;  // other threads may still call these
    std::unique_ptr<object_members> members_;
    std::unique_ptr<home> home_;  // where the object is stored
    std::shared_ptr<embed::held_object> object_;
    com::reference<IUnknown> document_;  // the identity of a document
    control_settings settings_;
    bool is_dragged_ = false, takes_drops_ = false, is_default_ = false;
    std::uint32_t drop_ = 0;     // the cause of a drop (win/cause.h), until its event fires
    bool lacks_source_ = false;  // a new object is a link whose file is missing
    int frozen_ = 0;
    std::u16string name_;    // the control's name, as the user sees it
    std::u16string source_;  // the file that it was inserted from or lies in
    std::shared_ptr<work_window> work_;
    std::function<void(bool)> work_receiver_;
    std::shared_ptr<control> held_for_host_;
    bool asks_to_end_ = false;
};

}  // namespace ole

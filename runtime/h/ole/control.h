// What stands behind an `olecontrol`: it holds one object, shows it, and does what scripts and native code
// ask of it.
//
// A new object is complete before it takes the place of the old one, so no failure loses a document. Each
// object lives in a folder: of a compound file that the control has opened or made, or of a script's storage.
// What its program saves goes there at once.
//
// Events run scripts, which may close the control's window. So callers of a control hold it. It can still be
// called then, and has nothing any more.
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

// The media type of an object with its picture.
inline constexpr const char* stored_object = "application/x-ole-storage";

// What happens to the object, by the codes of the class texts.
enum class notice : std::uint16_t {
    drag_enter = 32,
    drag_within = 33,
    drag_leave = 34,
    drag_drop = 35,  // the control has what was dropped
    data_change = 36,
    view_change = 37,
    save = 38,
    rename = 39,
    close = 40,
    save_object = 41  // its program wants it to be stored, which follows
};

class control;

// The window's side of work on an object inside of it.
class work_window : public embed::work_place {
  public:
    virtual ~work_window() = default;
    // The window has its own menus and toolbars again. What is still called then does nothing.
    virtual void end() = 0;
    // A key for the menus of the object.
    virtual bool takes_key(const MSG& key) = 0;
    // Its tools stand along the edges of this area of the frame, or of the window with the form.
    virtual void place_tools(embed::tool_border at, const draw::rectangle& inside) = 0;
};

// Messages to the window of the control, as long as people work on its object.
inline constexpr std::uint32_t work_can_end = 0x500;  // then the second parameter goes to the first, a window
inline constexpr std::uint32_t work_is_left = 0x503;

// To the window of any control that holds a document: what its program has saved is to be told now.
inline constexpr std::uint32_t tell_saved = 0x504;

// Types of properties that tell how a control behaves.
inline constexpr GUID one_of_several{
    0x6650430B, 0xBE0F, 0x101A, {0x8B, 0xBB, 0x00, 0xAA, 0x00, 0x30, 0x0C, 0xAB}};
inline constexpr GUID with_third_state{
    0x6650430A, 0xBE0F, 0x101A, {0x8B, 0xBB, 0x00, 0xAA, 0x00, 0x30, 0x0C, 0xAB}};

// How a control shows its object, and what may come there, by the codes of the class texts.
enum class display : std::uint32_t { icon, content, document };
struct control_settings {
    display shown = display::content;
    embed::contents allowed = embed::contents::any;  // that people may put in by dialogs
    std::uint32_t link_update = 0;                   // links follow their files, else only when told to
    std::uint32_t size_mode = 0;                     // 1: as large as the object is, else as there is room

    bool operator==(const control_settings&) const = default;
};

// What a control needs of the window that shows it.
class control_site {
  public:
    virtual ~control_site() = default;
    virtual std::int32_t tell(notice what) = 0;  // runs the event. Below 0: the script refuses
    virtual void repaint() = 0;
    // The control has another object, or none any more.
    virtual void object_changes(embed::held_object*) {}
    // The object does not live in a script's storage any more.
    virtual void leaves_storage() = 0;
    // The object has news: the control's `take_news` is to be called on its thread. Comes on any.
    virtual void wake() = 0;

    // The pointer that the window names for drags of the object. False when it names none.
    virtual bool show_drag_pointer() const { return false; }
    // The object wants this place, in pixels of what holds its window. At the corner it stays where it is.
    virtual void place_object(const draw::rectangle&) {}
    // Of the line at the lower edge of the main window, which belongs to it alone.
    virtual int help_line_height() const { return 0; }

    virtual HWND window() const = 0;
    virtual COB_THIS* session() const { return nullptr; }
    virtual OB_OBJECT* form_object() const { return nullptr; }
    // People have chosen these.
    virtual void has_set(const control_settings&) {}
    // Of one of the places that an ink picture stands for. False when the window does not keep it.
    virtual bool take_ink(const ole_drawn_ink&) { return false; }

    virtual bool offers_work() const { return false; }  // inside of the window
    // Null as long as another object in the window refuses to end.
    virtual std::shared_ptr<work_window> open_work(control&) { return nullptr; }
};

// Where a new object shall live: in a folder of an open storage, or in one of its own.
struct object_place {
    storage* within = nullptr;
    std::u16string_view member = {};
};

// Of a window's text, as controls are told it.
constexpr std::int16_t told_alignment(std::int32_t code) { return code == 1 ? 2 : code == 2 ? 3 : 1; }

// The connection of the `oleobject` that the object of a control in a form has for it, and gets here.
com::reference<automation::dispatcher> members_for(COB_THIS* session, OB_OBJECT* form_object);

class control : public std::enable_shared_from_this<control> {
  public:
    // The dispatcher is that of the object's members, for scripts; it may be null.
    explicit control(std::unique_ptr<control_site> site,
                     com::reference<automation::dispatcher> members = nullptr);
    ~control();
    control(const control&) = delete;
    control& operator=(const control&) = delete;

    // What other parts of the runtime keep with the control.
    attachments attached;

    control_site& site() const { return *site_; }
    // Shows the control's object elsewhere. Messages that have come to the former window are still handled.
    void move_to(std::unique_ptr<control_site> site);
    automation::dispatcher* members() const;  // may be null

    bool has_object() const { return object_ != nullptr; }
    const std::shared_ptr<embed::held_object>& object() const { return object_; }

    // New objects.
    outcome insert_file(std::u16string_view path, const object_place& at);
    outcome insert_class(std::u16string_view name, const object_place& at);
    outcome link_to(std::u16string_view path, const object_place& at);
    // What the user chooses, or has chosen.
    outcome insert_object(const object_place& at);
    outcome insert(const embed::chosen_object& what, const object_place& at);
    // Stored ones. That of a file is written back there. The file of an older program may become a compound
    // file.
    outcome open(std::u16string_view path, bool converts = false);
    outcome open(const object_place& at);
    void clear();

    outcome save();
    // The object lives there from now on.
    outcome save_as(std::u16string_view path);
    outcome save_as(const object_place& at);
    // The document alone, as its own program writes it.
    outcome save_document(std::u16string_view path);
    outcome save_document(const object_place& at);
    // A compound file; empty for no object.
    std::optional<std::string> stored();
    // Takes what stored() gave, documents that stand alone, and what older programs have stored. Without
    // bytes the control has no object any more.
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
    // The same for native code: begins such work, or only gives the focus to a control whose object has none.
    // no_object, or no_place_for_verb when another object in the window refuses to end.
    outcome enter();
    // still_at_work when the object refuses, else ok. The event `datachange` follows when it has changed.
    outcome end_work();
    void window_activated(bool is_active);
    // Its tools stand along the edges of this area of the frame, or of the window with the form.
    void place_tools(embed::tool_border at, const draw::rectangle& inside);
    // Whether a key message was a shortcut of the object's menus.
    bool takes_key(const MSG& key);
    // For an item of its menus or a button among its tools.
    void run_command(std::uint16_t number);
    // Whether a place, in the window that holds the control, belongs to such work. Every place does when the
    // user doesn't work on the object.
    bool is_work_at(draw::point place) const;
    // The control gets the focus, or the work on its object ends: no_object, still_at_work.
    outcome select(bool is_selected);

    outcome update_link();
    // Tells the user when the file is not there, who may then choose another one.
    outcome check_link();

    outcome copy();
    outcome cut();
    outcome insert_data(const std::string& media_type, std::string bytes);
    outcome paste();
    outcome paste_link();
    outcome paste_special();  // as the user chooses

    bool can_paste() const;
    bool can_paste_link() const;

    // Until the user drops the object somewhere. It stays here, unless another control has taken all of it.
    outcome drag();
    // Takes what people drop on its window.
    void take_drops(bool does);
    bool takes_drops() const { return takes_drops_; }

    // By media type. An empty control gets a document of the data.
    std::optional<std::string> data(const std::string& media_type);
    outcome set_data(const std::string& media_type, std::string bytes);

    // The file, or the storage, that the object came from; else the name of the document.
    std::u16string document_name() const;

    void take_news();
    // The same for what its program has saved, without waiting for the message about it.
    void take_saved();

    // The control lasts until its host lets it go, or as long as it has another holder.
    void hold_for_host() { held_for_host_ = shared_from_this(); }
    void let_go() { held_for_host_.reset(); }
    // Hears when people begin to work on the object in its window, and when they have ended.
    void tell_work_to(std::function<void(bool begins)> receiver) { work_receiver_ = std::move(receiver); }

    // For native code. Each object has one identity; null when there is no object, or it has no data.
    com::reference<IUnknown> identity();
    com::reference<IDataObject> data_object();

    // Controls from shared objects. Documents answer as objects that take no typed text; no crash gets out.
    bool is_component() const { return component().get() != nullptr; }
    std::uint32_t manners() const;  // of embed::manner
    // Whether it has a property of that type.
    bool has_property_of(const GUID& type) const;
    std::optional<CLSID> class_id() const;
    bool wants_key(std::uint32_t key) const;
    bool takes_text() const;
    // A message to its window, or from its tools; nothing when it does not take it.
    std::optional<LRESULT> take(const embed::window_message& message) const;
    // What windows tell it of itself; DISP_E_MEMBERNOTFOUND for all else.
    HRESULT ambient(DISPID which, com::variant& value) const;
    // The window around it tells something else now.
    void ambient_changed(DISPID which) const;
    // The same, by the number of the field in the class texts; of the control's object, or of its window's.
    void field_changed(std::uint32_t field, bool is_of_window = false) const;
    void show_as_default(bool is_default);
    bool is_default() const { return is_default_; }
    void set_name(std::u16string_view name);
    const std::u16string& name() const { return name_; }
    // Until it is called as often with false, no script hears of the object's own events.
    void freeze_events(bool begins);
    bool are_events_frozen() const { return frozen_ > 0; }

  private:
    struct home;
    class its_link;
    class drops;
    class object_members;
    void choose(const control_settings& wanted);  // in the name of the user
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
    std::vector<std::unique_ptr<control_site>> former_sites_;  // which other threads may still call
    std::unique_ptr<object_members> members_;
    std::unique_ptr<home> home_;  // of the object
    std::shared_ptr<embed::held_object> object_;
    com::reference<IUnknown> document_;  // as native code has it
    control_settings settings_;
    bool is_dragged_ = false, takes_drops_ = false, is_default_ = false;
    std::uint32_t drop_ = 0;     // the act that has dropped something (win/cause.h), until it is told
    bool lacks_source_ = false;  // it has just come with a link whose file is not there
    int frozen_ = 0;
    std::u16string name_;    // of the control, for people
    std::u16string source_;  // the file that it was inserted from or lies in
    std::shared_ptr<work_window> work_;
    std::function<void(bool)> work_receiver_;
    std::shared_ptr<control> held_for_host_;
    bool asks_to_end_ = false;
};

}  // namespace ole

/*
 * Keeps one embedded or linked object for a control, together with the place where it is stored,
 * and passes news of it to the control's site. New objects come in through put() or open(), which
 * prepare a home and hand it to take(); that loads the object before the former one is removed.
 * Saving and copying begin with settle(), so that the object's folder holds its latest changes
 * before it is read. While object_ is set, home_ must be set too, as much of the code uses home_
 * after testing object_ alone. Events and dialogs can run scripts that replace the object, hence
 * the extra references and repeated checks.
 */
#include "ole/control.h"

#include "automation/outsidecall.h"
#include "com/classes.h"
#include "com/mediatypes.h"
#include "embed/compoundfile.h"
#include "embed/controlobject.h"
#include "embed/storedfile.h"
#include "engine/errornumbers.h"
#include "ole/classmembers.h"
#include "storages.h"
#include "systemtypes/ole.h"
#include "win/cause.h"
#include "win/error.h"
#include "win/module.h"
#include "win/path.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace ole {

// Where an object is stored: in a folder of a script's storage, or in a compound file of the control.
struct control::home : lodger {
    explicit home(control& whose) : owner(whose) {}
    // After a failed move_in() or for a home in a file, within is null and there is no storage to
    // leave.
    ~home() {
        if (within) within->let_go(*this);
    }

    // The storage answers with the folder it keeps for the member, or null. Since within is set
    // only on success, the destructor undoes nothing that didn't happen. A null folder in made
    // asks for a member that exists already, as open() does.
    bool move_in(const object_place& at, embed::folder made) {
        folder = at.within->take_in(*this, at.member, std::move(made));
        if (folder) within = at.within;
        return folder != nullptr;
    }
    // Without a storage, file must be set: it is used unchecked.
    void has_changed() const { within ? within->tell_change() : file->has_changed(); }

    void settle() override { owner.settle(); }
    // The object works on the folder it was given, so it has to be led to the copy as well.
    void moves_to(embed::folder copy) override {
        folder = std::move(copy);
        owner.object_->moves_to(folder);
    }
    void storage_closes() override {
        owner.clear();  // also destroys this home
    }

    control& owner;
    embed::folder folder;
    // Not owned. It stays valid because the storage announces its end through storage_closes(),
    // which destroys this home.
    storage* within = nullptr;
    std::shared_ptr<embed::compound_file> file;
};

// The storage alone isn't enough, as it can hold several members: the folder found under the name
// must be the very one of this home. at.within mustn't be null when the control's home is a file,
// so callers test it first.
bool control::lives_at(const object_place& at) const {
    return home_ && home_->within == at.within && home_->folder == at.within->find(at.member);
}

com::reference<automation::dispatcher> members_for(COB_THIS* session, OB_OBJECT* form_object) {
    using namespace system_type;
    // One constant serves both kinds of control, which holds only as long as both classes have the
    // field at the same place; the assertion guards that.
    constexpr std::uint32_t place = olecontrol::field::object, other_place = olecustomcontrol::field::object;
    static_assert(place == other_place);
    OB_OBJECT* members = nullptr;
    const bool is_made = ob_instantiate_child_object(session, form_object, oleobject::id, place, &members);
    // A null reference is a valid answer: the control then works without members for scripts.
    return com::reference(is_made ? automation::dispatcher_of(session, members) : nullptr);
}

// Gives scripts the members of the object. Failures are reported by the form's object.
class control::object_members final : public automation::dispatcher_owner {
  public:
    // Needs a dispatcher that isn't null; the control's constructor makes this object only when it
    // has one.
    object_members(control& own, com::reference<automation::dispatcher> members)
        : own_(own), members_(std::move(members)) {
        members_->owner = this;
    }
    // The dispatcher is counted and may be held elsewhere, so it must lose its pointer to this
    // object before that dangles.
    ~object_members() {
        members_->owner = nullptr;
        members_->disconnect();
    }

    // Documents have no members.
    void connect() {
        IUnknown* const its = own_.object_ ? own_.object_->identity() : nullptr;
        com::reference<IDispatch> called;
        // Without an identity the outside call is skipped and counts as answered; called then
        // stays null, which leads to disconnect() below.
        const bool has_answered = !its || automation::call_outside(own_.site_->session(), [&] {
            called = com::reference(its).as<IDispatch>();
        });
        // Whichever step fails, the members end up disconnected instead of leading to an earlier
        // object.
        if (!has_answered || !called || is_failure(members_->assign(called.get()))) members_->disconnect();
    }
    automation::dispatcher& its() const { return *members_; }

    // Members are connected by take() when an object arrives, not later on demand.
    bool connect_again(automation::dispatcher&) override { return false; }
    OB_OBJECT* object() override { return own_.site_->form_object(); }

  private:
    control& own_;
    const com::reference<automation::dispatcher> members_;
};

control::control(std::unique_ptr<control_site> site, com::reference<automation::dispatcher> members)
    : site_(std::move(site)),
      members_(members ? std::make_unique<object_members>(*this, std::move(members)) : nullptr) {}
// Uses finish() rather than clear(): late changes are still stored, but the site gets no notices
// from a control that is going away.
control::~control() { finish(); }

// The order matters: drops are switched off and the object is withdrawn while site_ is still the
// old site, then both are set up again on the new one. The wish for drops is read first so that it
// can be restored.
void control::move_to(std::unique_ptr<control_site> site) {
    const bool took_drops = takes_drops_;
    take_drops(false);
    site_->object_changes(nullptr);
    // The old site has to stay alive, because the object was given a plain pointer to it in take()
    // and wakes it through that.
    former_sites_.push_back(std::exchange(site_, std::move(site)));
    site_->object_changes(object_.get());
    take_drops(took_drops);
    site_->repaint();
}

automation::dispatcher* control::members() const { return members_ ? &members_->its() : nullptr; }

// Takes over changes of the object. Returns false when there are none.
bool control::keep_changes() {
    if (!object_ || !object_->settle()) return false;
    home_->has_changed();
    return true;
}

// Called before the object is stored or copied. Returns false when there is none.
bool control::settle() {
    // The result of keep_changes() is ignored on purpose: an unchanged object can be stored or
    // copied as well.
    keep_changes();
    return object_ != nullptr;
}

// Called before the object is released. Stores what its program has saved at the last moment.
void control::finish() {
    if (!object_) return;
    drop_work();
    // Asked before the news is read, and kept apart, so that a save known from either answer leads
    // to store().
    const bool has_saved = object_->take_back();
    if (object_->take_news().saved || has_saved) (void)store();  // a failure can't be reported any more
}

// Does nothing when there is no object, so it may be called twice. finish() comes first because it
// still needs both the object and its home.
void control::clear() {
    if (!object_) return;
    finish();
    if (members_) members_->its().disconnect();
    site_->object_changes(nullptr);
    object_.reset();
    document_ = nullptr;
    // Read before the home is destroyed; the site is told only after the storage has let the
    // object go.
    const bool was_in_storage = home_->within;
    home_.reset();
    source_.clear();
    if (was_in_storage) site_->leaves_storage();
    site_->repaint();
}

outcome control::take(std::unique_ptr<home> where, std::u16string_view source) {
    // Loading comes before clear(), so an object that can't be loaded leaves the present one
    // untouched. The new home is then destroyed and leaves its storage by itself.
    auto object = embed::object_in(where->folder, [site = site_.get()] { site->wake(); });
    if (!object) return outcome::object_not_loaded;
    clear();
    home_ = std::move(where);
    object_ = std::move(object);
    source_ = source;
    // A link_update of 0 means that a link follows its source by itself.
    object_->follow(settings_.link_update == 0);
    const std::u16string linked = object_->source();
    // An empty source means that the object is no link. For a missing file the user isn't asked
    // here, in the middle of loading: the site is woken, and take_news() asks later.
    lacks_source_ = !linked.empty() && !win::is_plain_file(linked);
    if (lacks_source_) site_->wake();
    site_->object_changes(object_.get());
    if (members_) members_->connect();
    site_->repaint();
    return outcome::ok;
}

outcome control::put(embed::folder folder, const object_place& at, std::u16string_view source) {
    // Callers pass on what they made without testing it; a null folder ends here, before the
    // present object is touched.
    if (!folder) return outcome::object_not_held;
    auto where = std::make_unique<home>(*this);
    // Without a storage the object gets a temporary compound file, so that every home has
    // something to report changes to and to save.
    if (!at.within) {
        where->folder = folder;
        where->file = embed::compound_file::temporary(std::move(folder));
        return take(std::move(where), source);
    }
    // When an object is replaced at its own place, the present home must leave the member before
    // move_in() claims it again.
    if (lives_at(at)) clear();  // no object gets lost: the new one is complete
    return where->move_in(at, std::move(folder)) ? take(std::move(where), source) : outcome::member_not_made;
}

outcome control::insert_file(std::u16string_view path, const object_place& at) {
    const auto full = path.empty() ? std::nullopt : GetFullPathNameW(path);
    const bool is_file = full && win::is_plain_file(*full);
    // The size is tested before reading, so that an oversized file isn't loaded into memory. A
    // file of exactly the longest size is still taken.
    if (is_file &&
        CreateFileW(*full, GENERIC_READ, win::share_all, OPEN_EXISTING).size() > embed::longest_document)
        return outcome::object_not_held;
    auto bytes = is_file ? win::read_file(*full) : std::nullopt;
    // Reached for an empty path, for something that is no plain file and for a file that can't be
    // read.
    if (!bytes) return outcome::no_such_file;
    return put(embed::folder_of({*full, std::move(*bytes)}), at, *full);
}

outcome control::link_to(std::u16string_view path, const object_place& at) {
    const auto full = path.empty() ? std::nullopt : GetFullPathNameW(path);
    if (!full || !win::is_plain_file(*full)) return outcome::no_such_file;
    // Only the path goes into the folder, so the size limit of insert_file() plays no part here.
    return put(embed::folder_of_link(*full), at, *full);
}

void control::set(const control_settings& wanted) {
    // The new settings are in place before the object and the site are called, as painting reads
    // them. Equal settings cause no repaint.
    const control_settings before = std::exchange(settings_, wanted);
    if (before == wanted) return;
    if (object_) object_->follow(wanted.link_update == 0);
    site_->repaint();
}

// For changes that start in the control itself: unlike set(), it also reports them to the site.
void control::choose(const control_settings& wanted) {
    set(wanted);
    site_->has_set(wanted);
}

void control::paint(draw::painter& on, const draw::rectangle& area, const gui::look& look) const {
    const embed::wanted_view how{settings_.shown == display::icon, settings_.size_mode == 1};
    // The copy of the pointer keeps the object alive until painting ends, even if the control
    // drops it meanwhile.
    if (const auto shown = object_) shown->paint(on, area, look, how);
}

outcome control::update_link() {
    if (!object_) return outcome::no_object;
    if (!object_->update()) return outcome::no_link_source;
    site_->repaint();
    return outcome::ok;
}

// Lets the dialog about a broken link work on the control. The object may vanish while the dialog
// is open, so it is looked up anew in each call.
class control::its_link : public embed::link_editor {
  public:
    explicit its_link(control& own) : own_(own) {}

    std::u16string source() const override { return own_.object_ ? own_.object_->source() : u""; }
    std::u16string type_name() const override { return own_.object_ ? own_.object_->type_name() : u""; }
    bool is_automatic() const override { return own_.settings_.link_update == 0; }
    void set_automatic(bool always) override {
        control_settings wanted = own_.settings_;
        // Turns the meaning round: true gives 0, which is automatic, and false gives 1.
        wanted.link_update = !always;
        own_.choose(wanted);
    }
    bool update() override { return own_.update_link() == outcome::ok; }
    bool open() override { return own_.run(embed::verb_open) == outcome::ok; }
    bool change_source(const std::u16string& path) override {
        // If the object refuses the path, source_ and the document's name stay as they were.
        if (!own_.object_ || !own_.object_->lead_to(path)) return false;
        own_.source_ = path;
        own_.home_->has_changed();
        own_.site_->repaint();
        return true;
    }

  private:
    control& own_;
};

outcome control::check_link() {
    // Keeps the control alive while the dialog is open.
    const auto self = shared_from_this();
    const outcome result = update_link();
    // Only a missing source is worth a question; success or a missing object goes straight back to
    // the caller.
    if (result != outcome::no_link_source) return result;
    its_link link(*this);
    embed::tell_broken_link(site_->window(), win::find_string(error::broken_link_title),
                            win::find_string(error::broken_link), link);
    // Trying again shows whether the user's choice has helped, and notices an object removed in
    // the meantime.
    return update_link();
}

// Scripts run while the user chooses, and may close the storage or the control's window.
outcome control::insert_object(const object_place& at) {
    const auto self = shared_from_this();
    const auto release = [](storage* held) { held->release(); };
    if (at.within) at.within->hold();
    // Releases the storage on every way out. A null pointer isn't passed to the deleter, so a call
    // without a storage needs no special case.
    const std::unique_ptr<storage, decltype(release)> held(at.within, release);
    const auto chosen = embed::choose_object(site_->window(), settings_.allowed, shows_icon(),
                                             embed::offered::components_too, browse_classes);
    // The window is tested again after the dialog, since it may have been closed while the user
    // was choosing.
    return chosen && IsWindow(site_->window()) ? insert(*chosen, at) : outcome::cancelled;
}

outcome control::insert(const embed::chosen_object& what, const object_place& at) {
    using origin = embed::chosen_object::origin;
    const outcome result = what.from == origin::type   ? insert_class(what.name, at)
                           : what.from == origin::file ? insert_file(what.name, at)
                                                       : link_to(what.name, at);
    // A failed insertion leaves the display setting alone, because the former object may still be
    // shown.
    if (result == outcome::ok) show_icon(what.as_icon);
    return result;
}

void control::show_icon(bool as_icon) {
    control_settings wanted = settings_;
    wanted.shown = as_icon ? display::icon : display::content;
    choose(wanted);
}

// A media type makes an empty document, which its program fills. A control is made once for trial, before the
// object is removed that may be stored at the same place.
outcome control::insert_class(std::u16string_view name, const object_place& at) {
    if (const auto control = embed::control_named(std::u16string(name))) {
        const embed::folder place = embed::folder_of_control(*control);
        return embed::control_in(place) ? put(place, at) : outcome::object_not_loaded;
    }
    CLSID id;
    const std::string type = win::to_utf8(name);
    // A name without a slash is taken for a program's class. If it is registered, the class is
    // known but can't be held here; otherwise it is unknown.
    if (type.find('/') == type.npos)
        return FAILED(CLSIDFromProgID(std::u16string(name).c_str(), &id)) ? outcome::unknown_class
                                                                          : outcome::object_not_held;
    if (com::usual_ending(type).empty()) return outcome::unknown_class;
    // "text/plain" can start as an empty document, whereas "image/png" can't and is refused even
    // if its ending is known.
    const bool can_be_empty =
        type.starts_with("text/") || type.starts_with("application/vnd.oasis.opendocument.");
    return can_be_empty ? put(embed::folder_of_data(type, {}), at) : outcome::object_not_held;
}

// Reads a file of an older program; returns null when it is none.
static embed::folder older_object_in(const std::u16string& path) {
    win::file file = CreateFileW(path, GENERIC_READ, 0, OPEN_EXISTING);
    const auto bytes = file ? file.read_rest() : std::nullopt;
    return bytes ? embed::read_older_object(*bytes) : nullptr;
}

// A file that can't be written is opened for reading, as several programs may do.
static std::shared_ptr<embed::compound_file> open_file(const std::u16string& path) {
    // Cleared so that control::open() can tell the two failures apart: an error left behind means
    // that the file wasn't opened, zero that it is no compound file.
    SetLastError(0);
    auto opened = embed::compound_file::open(path, access::read_write, 0);
    // Only a denied access is tried again for reading. Other errors, such as a file in use, are
    // left for the caller to read.
    if (opened || GetLastError() != ERROR_ACCESS_DENIED) return opened;
    SetLastError(0);
    return embed::compound_file::open(path, access::read, FILE_SHARE_READ);
}

outcome control::open(std::u16string_view path, bool converts) {
    const auto full = path.empty() ? std::nullopt : GetFullPathNameW(path);
    if (!full || !win::is_plain_file(*full)) return outcome::file_not_read;
    // The file is open here already. Loading it again would throw away changes that haven't been
    // saved.
    if (home_ && home_->file && home_->file->lies_at(*full)) return outcome::ok;
    auto where = std::make_unique<home>(*this);
    where->file = open_file(*full);
    // The error must be read before another call can change it.
    if (!where->file && GetLastError()) return outcome::storage_not_opened;
    // Only a file that could be read but is no compound file gets here. If it holds an older
    // object, a compound file is made from that at the same path.
    if (embed::folder older = converts && !where->file ? older_object_in(*full) : nullptr)
        where->file = embed::compound_file::create(*full, 0, std::move(older));
    if (!where->file) return outcome::no_compound_file;
    where->folder = where->file->root();
    return take(std::move(where), *full);
}

outcome control::open(const object_place& at) {
    if (!at.within->is_open()) return outcome::storage_closed;
    if (lives_at(at)) return outcome::ok;
    auto where = std::make_unique<home>(*this);
    // The null folder means that the member must exist; nothing is made for a wrong name.
    return where->move_in(at, nullptr) ? take(std::move(where), {}) : outcome::member_not_opened;
}

outcome control::store() {
    home_->has_changed();
    // In a storage, reporting the change is all that is done here, and it counts as success. Only
    // a file of the control is written at once.
    return home_->within || home_->file->save() ? outcome::ok : outcome::not_saved;
}

outcome control::save() { return settle() ? store() : outcome::no_object; }

// Changes the place of the loaded object without loading it again. The object is led to the new
// folder first; the former home lives until the end of the method, so its folder isn't dropped
// while still in use.
void control::move(std::unique_ptr<home> where, std::u16string_view source) {
    object_->moves_to(where->folder);
    const auto former = std::exchange(home_, std::move(where));
    if (former->within && !home_->within) site_->leaves_storage();
    source_ = source;
}

outcome control::save_as(std::u16string_view path) {
    if (!settle()) return outcome::no_object;
    const auto full = path.empty() ? std::nullopt : GetFullPathNameW(path);
    if (!full) return outcome::bad_member_name;
    // store() also writes a file that has been removed.
    if (home_->file && home_->file->lies_at(*full)) return store();
    auto where = std::make_unique<home>(*this);
    where->folder = home_->folder;
    // A member's folder still belongs to its storage, so the file gets a copy, without the
    // member's name because it becomes the root. A folder from a file is simply taken along.
    if (home_->within) {
        where->folder = embed::copy_of(*home_->folder);
        where->folder->name.clear();
    }
    where->file = embed::compound_file::create(*full, 0, where->folder);
    // Nothing of the control has changed up to here, so the object stays at its former place.
    if (!where->file) return outcome::copy_not_made;
    move(std::move(where), *full);
    return outcome::ok;
}

outcome control::save_as(const object_place& at) {
    if (!settle()) return outcome::no_object;
    if (!at.within->is_open()) return outcome::storage_not_open;
    if (!shr::is_compound_name(at.member)) return outcome::bad_member_name;
    if (lives_at(at)) return store();
    auto where = std::make_unique<home>(*this);
    // The copy leaves the former place with its own version, which later changes don't reach.
    if (!where->move_in(at, embed::copy_of(*home_->folder))) return outcome::member_not_made;
    move(std::move(where), {});
    return outcome::ok;
}

// The file is replaced when the document has been written whole.
outcome control::save_document(std::u16string_view path) {
    if (!settle()) return outcome::no_object;
    // Stays the answer if the object has no document to lend and the function isn't called.
    outcome done = outcome::no_document;
    object_->lend([&](std::string_view bytes) {
        done = win::save_file(path, bytes) ? outcome::ok : outcome::file_not_written;
    });
    return done;
}

// Saves the document as a stream.
outcome control::save_document(const object_place& at) {
    if (!settle()) return outcome::no_object;
    auto document = object_->file();
    // Tested before the stream is opened, so that no stream is made for an object without a
    // document.
    if (!document) return outcome::no_document;
    stream to;
    if (!at.within->is_open()) return outcome::storage_not_open;
    const bool is_open = to.open(*at.within, at.member, access::write) == 0;
    return is_open && to.replace(std::move(document->bytes)) == 0 ? outcome::ok : outcome::file_not_written;
}

std::optional<std::string> control::stored() {
    return settle() ? shr::write_compound(*home_->folder) : std::nullopt;
}

outcome control::load(std::string_view bytes) {
    // Empty data stands for no object: the present one is removed, and that is a success.
    if (bytes.empty()) {
        clear();
        return outcome::ok;
    }
    embed::stored_form form{};
    embed::folder folder = embed::read_stored(bytes, form);
    // Without a place the object goes to a temporary file, even if the former one was in a
    // storage.
    return folder ? put(std::move(folder)) : outcome::no_object_in_data;
}

outcome control::activate(int kind) {
    constexpr int verbs[] = {embed::verb_open,     embed::verb_show,    embed::verb_hide,
                             embed::verb_activate, embed::verb_primary, embed::verb_discard_undo,
                             embed::verb_primary,  embed::verb_primary};
    // The kinds are positions in the table, which has eight entries: 3 gives verb_activate, 8 ends
    // the work in place, and 9 or -1 is refused below before the table is read.
    constexpr int deactivate = std::size(verbs);  // ends the work in place
    if (!object_) return outcome::no_object;
    if (kind == deactivate) return end_work();
    if (kind < 0 || kind > deactivate) return outcome::unknown_activation;
    // Every verb shows the properties of a control that can't be worked on in place.
    return run(is_component() && !can_be_worked_on() ? embed::verb_properties : verbs[kind]);
}

outcome control::run(int verb) {
    if (!object_) return outcome::no_object;
    // An object worked on in place gets its verbs another way; only its properties go through
    // run() of the object.
    if (can_be_worked_on() && verb != embed::verb_properties) return work_by(verb);
    // Keeps the object alive during the call, as its program may cause the control to drop it.
    const auto asked = object_;
    switch (asked->run(verb)) {
        case S_OK: site_->repaint(); return outcome::ok;
        case E_NOTIMPL: return outcome::no_place_for_verb;
        case OLEOBJ_E_NOVERBS: return outcome::no_verbs;
        default: return outcome::verb_failed;
    }
}

std::optional<std::string> control::data(const std::string& media_type) {
    if (!settle()) return {};
    if (media_type == stored_object) return shr::write_compound(*home_->folder);
    // What a component doesn't offer itself is looked for in the object's own data.
    auto told = is_component() ? data_of_component(media_type) : std::nullopt;
    return told ? told : object_->data(media_type);
}

outcome control::set_data(const std::string& media_type, std::string bytes) {
    if (media_type == stored_object) return load(bytes);
    // Without an object the data becomes a new one, kept in a temporary file.
    if (!object_) return put(embed::folder_of_data(media_type, std::move(bytes)));
    // Pending changes are taken over first, so that they can't arrive after the new data.
    const bool is_taken = settle() && (is_component() ? give_to_component(media_type, bytes)
                                                      : object_->set_data(media_type, std::move(bytes)));
    if (!is_taken) return outcome::data_not_taken;
    home_->has_changed();
    site_->repaint();
    return outcome::ok;
}

std::u16string control::document_name() const {
    if (!object_) return {};
    // The name of the storage goes before the path the object came from; the object's own name is
    // used only when there is no such path.
    if (home_->within) return home_->within->name();
    return source_.empty() ? object_->name() : source_;
}

// Fires the events for what has happened to the object. Any of them may give the control another object.
void control::take_news() {
    const auto self = shared_from_this();
    // Set to 0 before the event, so that a script which leads back here doesn't fire the same drop
    // again.
    if (const std::uint32_t drop = std::exchange(drop_, 0)) {
        // Lasts only for this event; the notices that follow don't belong to the drop.
        const win::brought_about hand(drop);
        site_->tell(notice::drag_drop);
    }
    tell_news();
    // A new link whose file is missing: the user may choose another one.
    if (std::exchange(lacks_source_, false) && settings_.link_update == 0 && IsWindow(site_->window()))
        (void)check_link();  // tells the user itself
}

void control::take_saved() {
    const auto self = shared_from_this();
    if (!object_) return;
    // The result isn't needed: tell_news() reads what has happened from the object.
    object_->take_back();
    tell_news();
}

void control::tell_news() {
    const auto object = object_;
    // Returns false once a script has replaced the object, so that the new one gets no notices
    // meant for the old.
    const auto tell = [&](notice what) {
        if (object_ == object) site_->tell(what);
        return object_ == object;
    };
    const embed::news told = object ? object->take_news() : embed::news();
    // The change is recorded before the first event, while home_ surely belongs to this object.
    if (told.content || told.view) {
        home_->has_changed();
        site_->repaint();
    }
    // Scripts hear of the save before it is stored and again when that has succeeded. If the first
    // event replaces the object, store() is skipped, as it would write the new one.
    if (told.saved && tell(notice::save_object) && store() == outcome::ok) tell(notice::save);
    if (told.content) tell(notice::data_change);
    if (told.view) tell(notice::view_change);
}

}  // namespace ole

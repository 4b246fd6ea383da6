// What a session does for the Gridlet engine: run the scripts of events, find functions, read definitions.
#pragma once

#include <deque>
#include <map>

#include "gridlets/gridlets.h"
#include "richtext/library.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace gridlets {

class session_host final : public gridlet::host {
  public:
    explicit session_host(COB_THIS* session) : session_(session) {}
    ~session_host();

    void add(gridlet::number number, OB_OBJECT* object) { objects_[number] = object; }
    void remove(gridlet::number number) { objects_.erase(number); }
    // Replaces the answer of the event that runs for the object. False when none runs.
    bool set_action_code(const OB_OBJECT* object, std::int32_t code);

    std::int32_t notify(gridlet::number gridlet, gridlet::event happened,
                        std::span<const gridlet::value> arguments) override;
    bool hears(gridlet::number gridlet, gridlet::event happened) const override;
    bool has_failed() const override { return session_->pending_exception || session_->stop_requested; }
    const gridlet::function* find_function(std::u16string_view name, std::span<const gridlet::type> arguments,
                                           bool only_computing) override;
    bool call(const gridlet::function& called, std::span<const gridlet::value> arguments,
              gridlet::value& result) override;
    bool read_entry(std::u16string_view name, std::u16string& definition) override {
        return read_definition(std::u16string(name) + u".gto", definition);
    }
    std::shared_ptr<const draw::picture> find_picture(std::u16string_view name) override {
        return windows::find_picture(session_, name);
    }
    bool choose_printer(gridlet::number gridlet, bool asks, gui::printer_choice& choice,
                        std::u16string& title) override;
    rich_text::engine* rich_text() override { return richtext::load_engine(); }
    std::unique_ptr<gridlet::shown_document> read_document(std::string_view stored) override;
    bool read_definition(const std::u16string& entry, std::u16string& definition);

  private:
    struct running_event {
        const OB_OBJECT* object;
        std::optional<std::int32_t> code;
        running_event* outer;
    };
    struct found_function : gridlet::function {
        ob_class_hndl its_class;
        std::uint16_t slot;
        std::uint16_t script_type;  // the type of the result
        // For functions of the system: the types of their parameters, and the routine.
        std::vector<std::uint16_t> wanted;
        ob_prototype_slot* routine = nullptr;
    };

    bool make_argument(std::uint16_t type, const gridlet::value& given, value_record& made);
    const gridlet::function* find_in(ob_group* group, ob_class_id class_id, const char16_t* name,
                                     std::span<const value_record> arguments, bool only_computing);

    bool compute(const found_function& called, std::span<const gridlet::value> given, gridlet::value& result);
    bool run(const found_function& called, std::span<const gridlet::value> given, gridlet::value& result);
    bool take_result(const value_record& returned, gridlet::value& result);

    COB_THIS* session_;
    std::map<gridlet::number, OB_OBJECT*> objects_;
    running_event* running_ = nullptr;
    std::deque<found_function> functions_;  // a deque, since the engine keeps pointers to them
    std::u16string result_;                 // the text that the last call has returned
};

std::uint16_t script_type(gridlet::type type);

// The field "gridletname" of a control or data store, which names its definition; 0 for other objects.
std::uint32_t field_of_name(COB_THIS* session, OB_OBJECT* object);
std::u16string definition_name(COB_THIS* session, OB_OBJECT* object);
// Makes the object by which scripts know a column or other element. Returns null when that fails.
OB_OBJECT* make_element(COB_THIS* session, std::u16string_view name);

// Returns null for sessions without applications, such as those of tools.
session_host* host_of(COB_THIS* session);
// Returns null when the session has not made a Gridlet yet.
session_host* host_if_any(COB_THIS* session);

}  // namespace gridlets

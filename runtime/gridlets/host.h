// A session as the Gridlet engine sees it: it runs the scripts of events, finds functions for expressions and
// reads definitions.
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
    // False when no event of the object runs.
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
        std::uint16_t script_type;  // of the result
        // Of one of the system, which stays: the types that it wants, and its body.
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
    std::deque<found_function> functions_;  // they stay where they are
    std::u16string result_;                 // the text that the last call gave
};

std::uint16_t script_type(gridlet::type type);

// Controls and data stores have a Gridlet of their own, which this field names; 0 for other objects.
std::uint32_t field_of_name(COB_THIS* session, OB_OBJECT* object);
std::u16string definition_name(COB_THIS* session, OB_OBJECT* object);
// A column or another element, as scripts get it; null when it can't be made.
OB_OBJECT* make_element(COB_THIS* session, std::u16string_view name);

// Null for sessions without applications, such as those of tools.
session_host* host_of(COB_THIS* session);
// Null when no Gridlet was ever made.
session_host* host_if_any(COB_THIS* session);

}  // namespace gridlets

// The arguments of an event, made from the parameters of its message as the class texts
// (runtime/classes/*.txt) declare.
#pragma once

#include <array>

#include "app/records/events.h"
#include "objmgr/systemevents.h"

namespace app {

class event_arguments {
  public:
    event_arguments(COB_THIS* session, OB_OBJECT* object, std::uint16_t event, WPARAM wparam, LPARAM lparam);
    ~event_arguments();
    event_arguments(const event_arguments&) = delete;
    event_arguments& operator=(const event_arguments&) = delete;

    // Whether scripts have closed the control while it was asked for the arguments.
    bool has_lost_control() const { return control_.get() && !control_; }
    std::span<value_record> values() { return std::span(values_).first(declared_.size()); }
    // After the event, writes the values of arguments by reference to where the message points.
    void write_back();

  private:
    static constexpr std::size_t most = 8;

    value_record value_of(const event_argument& declared);
    value_record number(const event_argument& declared, std::int64_t value) const;
    std::int64_t plain_source(argument_source source);
    void write_text(const value_record& value, std::size_t room);

    COB_THIS* session_;
    kept_control control_;
    std::uint16_t event_;
    WPARAM wparam_;
    LPARAM lparam_;
    std::span<const event_argument> declared_;
    bool is_told_ = false;  // the control's family fills in some arguments
    std::array<value_record, most> values_{};
    std::array<value_record, most> variables_{};  // the variables of arguments by reference
};

}  // namespace app

// Sets the fields of the global variable "message" while a script runs for a message. Events can be nested,
// so the destructor restores the values from before, except for those that a script has changed.
#pragma once

#include <array>

#include "objmgr/callscopes.h"
#include "win/message.h"

namespace app {

class told_message {
  public:
    told_message(COB_THIS* session, WPARAM wparam, LPARAM lparam);
    ~told_message();
    told_message(const told_message&) = delete;
    told_message& operator=(const told_message&) = delete;

    explicit operator bool() const { return message_; }
    void set_sender(HWND window, std::uint32_t number);

  private:
    friend class message_answer;
    struct kept {
        std::uint32_t field;
        std::int64_t before, told;
    };
    std::int64_t value_of(std::uint32_t field) const;
    void set(std::uint32_t field, std::int64_t value) const;
    void tell(std::uint32_t field, std::int64_t value);

    COB_THIS* session_;
    objmgr::object_in_use message_;
    std::array<kept, 4> kept_{};
    std::size_t count_ = 0;
};

// Sets `processed` and `returnvalue` to 0 for a message, and restores their values from before afterwards.
class message_answer {
  public:
    explicit message_answer(const told_message& told);
    ~message_answer();
    message_answer(const message_answer&) = delete;
    message_answer& operator=(const message_answer&) = delete;

    bool is_processed() const;

  private:
    void set(std::int16_t processed, std::int32_t value) const;

    const told_message& told_;
    std::int16_t processed_ = 0;
    std::int32_t value_ = 0;
};

}  // namespace app

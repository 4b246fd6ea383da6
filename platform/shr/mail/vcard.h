// A vCard: the name and addresses of a person. Lines that aren't changed keep their bytes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace shr::mail {

class vcard {
  public:
    // Reads the first card of these bytes.
    explicit vcard(std::string_view bytes);
    // Makes a new card.
    vcard(std::string_view id, std::u16string_view name);

    explicit operator bool() const { return is_whole_; }
    std::string bytes() const;

    // Returns the value of the first line with that name, which must be given in capitals; empty without one.
    std::u16string text(std::string_view name) const;
    void set_name(std::u16string_view name);
    // Returns all addresses, the preferred ones first.
    std::vector<std::u16string> addresses() const;
    // Adds `now` when there is no former address, and removes the former one when `now` is empty.
    void change_address(std::u16string_view former, std::u16string_view now);

  private:
    struct line {
        std::string bytes;  // as they stand in the card, which may part a long line into several
        std::string start;  // name and parameters, in one line
        std::string name;   // in capitals, without its group
        std::size_t value;  // where the value begins

        std::u16string text() const;
    };
    static line read_line(std::string_view bytes);
    static line make_line(std::string_view start, std::string_view value);
    void set(std::string_view name, std::string_view value);

    std::vector<line> lines_;
    std::string rest_;  // the bytes behind the card
    bool is_whole_ = false;
};

}  // namespace shr::mail

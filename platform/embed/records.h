// The records in the streams of object storages: numbers with their lowest byte first, and texts.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace embed {

// What lies beyond the end reads as 0 and empty, and `failed` tells so from then on.
class record_reader {
  public:
    explicit record_reader(std::string_view from) : rest_(from) {}

    bool failed() const { return failed_; }
    std::string_view rest() const { return rest_; }
    std::string_view take(std::size_t length);
    std::uint32_t number(int length = 4);
    std::string_view text_to_zero();
    // A text behind its length in bytes, which counts a zero at its end.
    std::string_view counted_text();
    // A text behind its length in UTF-16 units.
    std::u16string wide_text();

  private:
    std::string_view rest_;
    bool failed_ = false;
};

void put_number(std::string& to, std::uint64_t value, int length = 4);
void put_text_to_zero(std::string& to, std::string_view text);
void put_counted_text(std::string& to, std::string_view text);
void put_wide_text(std::string& to, std::u16string_view text);

}  // namespace embed

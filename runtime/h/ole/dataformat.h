// The format in which an object's data are wanted: a clipboard format's number, or a media type.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace ole {

class data_format {
  public:
    data_format() = default;  // the format of texts
    explicit data_format(std::int16_t number);
    explicit data_format(std::string media_type) : type(std::move(media_type)), number_(other) {}

    bool is_known() const { return type.find('/') != type.npos; }

    // Convert the object's data to the form for scripts and native code, and back.
    std::string from_object(std::string bytes) const;
    std::string to_object(std::string_view bytes) const;
    // Returns the text before the first zero.
    static std::u16string text_in(std::string_view bytes);

    std::string type = "text/plain";

  private:
    enum : std::int16_t { other = 0, ansi_text = 1, bitmap = 2, bare_bitmap = 8, text = 13 };

    std::int16_t number_ = text;
};

}  // namespace ole

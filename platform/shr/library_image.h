// Libraries that lie in a program, a shared object or in memory.
//
// In a file, a library is either the section ".ov_library" of an ELF file, or it stands at the end, followed
// by the 16 bytes {length in 64 bits, "ov_tail1"}. A library at the end takes precedence; tools that strip a
// program cut it off.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace shr::library {

using image_bytes = std::span<const std::byte>;

// A whole file, mapped for reading.
class mapped_file {
  public:
    mapped_file() = default;
    explicit mapped_file(const std::string& path);
    mapped_file(mapped_file&& other) noexcept;
    ~mapped_file();
    mapped_file& operator=(mapped_file&&) = delete;
    image_bytes bytes() const { return bytes_; }

  private:
    image_bytes bytes_;
};

// Returns the library within a file's bytes; empty when there is none.
image_bytes find_image(image_bytes file);
// Returns the bytes that follow a library of that length at the end of a program.
std::string library_tail(std::uint64_t length);

void register_image(std::u16string_view name, image_bytes image);
void register_entry(std::u16string_view library, std::u16string_view entry, image_bytes bytes);
image_bytes registered_entry(std::u16string_view path, std::u16string_view entry);
// Finds an image by the last part of the path; empty when none has that name.
image_bytes registered_image(std::u16string_view path);

bool names_shared_object(std::u16string_view path);
// Returns the native path of the file that a library's path means.
std::string file_path(std::u16string_view path);

}  // namespace shr::library

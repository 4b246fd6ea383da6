// What is in a folder, and the folders that people go to most.
#pragma once

#include <cstdint>
#include <ctime>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "gui/dialogs.h"

namespace gui {

struct folder_entry {
    std::u16string name;
    bool is_folder = false;
    std::int64_t size = 0;
    std::time_t changed = 0;

    bool hidden() const { return name.starts_with(u'.'); }
};

// Without names that this system's programs can't open; nothing when the folder can't be read.
std::optional<std::vector<folder_entry>> read_folder(std::u16string_view path);
bool fits(std::u16string_view name, const file_filter& filter);

enum class place_kind : unsigned char { folder, file, home, desktop, documents, downloads, disk, above };
struct known_place {
    std::u16string title, path;
    place_kind kind;
};
// The user's own folders, bookmarks and disks, as far as they are there.
std::vector<known_place> known_places();
std::u16string home_folder();       // empty for a user without one
std::u16string templates_folder();  // with files to begin new ones from; empty for none

std::u16string folder_of(std::u16string_view path);  // "/" for the root itself, too
std::u16string_view name_of(std::u16string_view path);
std::u16string joined(std::u16string_view folder, std::u16string_view name);
// Without ".", ".." and doubled slashes; "~" is the user's home. A relative path begins at `from`.
std::u16string whole_path(std::u16string_view typed, std::u16string_view from);

std::u16string size_text(std::int64_t bytes);
std::u16string time_text(std::time_t when);

// Returns a picture of 16 units, which is sharp on fine screens, too.
std::shared_ptr<const draw::picture> picture_of(place_kind kind);

}  // namespace gui

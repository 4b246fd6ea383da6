/*
 * Finds a library's bytes inside a larger file and keeps one table for the whole process of images
 * registered by name. find_image returns a view into the bytes it is given, so a file mapped by
 * mapped_file has to stay mapped while the result is in use. The functions that register and look
 * up images meet in one registry, under its lock. An image has to be registered before its
 * entries.
 */
#include "shr/library_image.h"

#include "shr/libraries/library_store.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "win/module.h"
#include "win/path.h"

#include <elf.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>
#include <cstring>
#include <mutex>
#include <utility>
#include <vector>

namespace shr::library {

namespace {

constexpr std::string_view section_name = ".ov_library";

struct tail {
    std::uint64_t length;
    char mark[8];
};
constexpr char tail_mark[8] = {'o', 'v', '_', 't', 'a', 'i', 'l', '1'};

// Returns nothing when the part does not lie within the bytes.
image_bytes part(image_bytes file, std::uint64_t offset, std::uint64_t length) {
    // The offset is tested first so that the subtraction can't wrap. Adding offset and length
    // could overflow, since both may come from the file itself.
    if (offset > file.size() || length > file.size() - offset) return {};
    return file.subspan(offset, length);
}

template <typename T>
bool take(image_bytes file, std::uint64_t offset, T& record) {
    image_bytes bytes = part(file, offset, sizeof(T));
    if (bytes.empty()) return false;
    std::memcpy(&record, bytes.data(), sizeof(T));
    return true;
}

image_bytes find_at_end(image_bytes file) {
    tail end;
    if (file.size() < sizeof(end) || !take(file, file.size() - sizeof(end), end)) return {};
    // The length counts the library without the tail. In a file of 1000 bytes with a length of
    // 100, the tail begins at 984 and the library at 884.
    if (std::memcmp(end.mark, tail_mark, sizeof(tail_mark)) != 0 || end.length > file.size() - sizeof(end))
        return {};
    return part(file, file.size() - sizeof(end) - end.length, end.length);
}

image_bytes find_section(image_bytes file) {
    Elf64_Ehdr header;
    if (!take(file, 0, header) || std::memcmp(header.e_ident, ELFMAG, SELFMAG) != 0) return {};
    if (header.e_ident[EI_CLASS] != ELFCLASS64 || header.e_shentsize != sizeof(Elf64_Shdr)) return {};
    image_bytes table = part(file, header.e_shoff, std::uint64_t{header.e_shnum} * sizeof(Elf64_Shdr));
    Elf64_Shdr names;
    if (!take(table, std::uint64_t{header.e_shstrndx} * sizeof(names), names)) return {};
    image_bytes texts = part(file, names.sh_offset, names.sh_size);
    for (std::size_t offset = 0; offset < table.size(); offset += sizeof(Elf64_Shdr)) {
        Elf64_Shdr section;
        take(table, offset, section);
        // The extra byte takes in the closing zero, so 12 bytes are compared and ".ov_library2"
        // doesn't match.
        image_bytes name = part(texts, section.sh_name, section_name.size() + 1);
        // A section of type SHT_NOBITS takes no room in the file, so its offset and size describe
        // no bytes there.
        if (!name.empty() && std::memcmp(name.data(), section_name.data(), name.size()) == 0)
            return section.sh_type == SHT_NOBITS ? image_bytes{}
                                                 : part(file, section.sh_offset, section.sh_size);
    }
    return {};
}

std::u16string_view last_part(std::u16string_view path) {
    std::size_t slash = path.find_last_of(u"/\\");
    return slash == path.npos ? path : path.substr(slash + 1);
}

struct registered_library {
    std::u16string name;
    image_bytes image;
    std::vector<std::pair<std::u16string, image_bytes>> entries;
};
struct registry {
    std::mutex lock;
    std::vector<registered_library> libraries;

    // The caller holds the lock for as long as it uses the result, since adding a library may move
    // the elements.
    registered_library* find(std::u16string_view name) {
        for (registered_library& each : libraries)
            if (same_name(each.name, name)) return &each;
        return nullptr;
    }
};
// Made at first use, since images register while the process starts.
registry& images() {
    static registry* all = new registry;
    return *all;
}

}  // namespace

mapped_file::mapped_file(const std::string& path) {
    // O_NONBLOCK keeps the opening of a pipe from waiting for a writer, and the S_ISREG test then
    // turns it away. After a failure bytes_ stays empty. The mapping outlasts the descriptor.
    int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (file < 0) return;
    struct stat status;
    if (fstat(file, &status) == 0 && S_ISREG(status.st_mode) && status.st_size > 0) {
        void* start = mmap(nullptr, status.st_size, PROT_READ, MAP_PRIVATE, file, 0);
        if (start != MAP_FAILED)
            bytes_ = {static_cast<const std::byte*>(start), static_cast<std::size_t>(status.st_size)};
    }
    ::close(file);
}

mapped_file::mapped_file(mapped_file&& other) noexcept : bytes_(std::exchange(other.bytes_, {})) {}

mapped_file::~mapped_file() {
    if (!bytes_.empty()) munmap(const_cast<std::byte*>(bytes_.data()), bytes_.size());
}

image_bytes find_image(image_bytes file) {
    image_bytes found = find_at_end(file);
    return found.empty() ? find_section(file) : found;
}

std::string library_tail(std::uint64_t length) {
    std::string bytes(reinterpret_cast<const char*>(&length), sizeof(length));
    return bytes.append(tail_mark, sizeof(tail_mark));
}

void register_image(std::u16string_view name, image_bytes image) {
    std::lock_guard guard(images().lock);
    // Registering a name again drops its entries but keeps the first spelling.
    if (registered_library* known = images().find(name))
        *known = {known->name, image, {}};
    else
        images().libraries.push_back({std::u16string(name), image, {}});
}

void register_entry(std::u16string_view library, std::u16string_view entry, image_bytes bytes) {
    std::lock_guard guard(images().lock);
    // Entries of an unknown library are dropped. Of two entries with the same name,
    // registered_entry returns the one added first.
    if (registered_library* known = images().find(library)) known->entries.emplace_back(entry, bytes);
}

image_bytes registered_image(std::u16string_view path) {
    std::lock_guard guard(images().lock);
    // Only the last part of the path is compared, so images must be registered without a folder.
    const registered_library* known = images().find(last_part(path));
    return known ? known->image : image_bytes{};
}

image_bytes registered_entry(std::u16string_view path, std::u16string_view entry) {
    std::lock_guard guard(images().lock);
    if (const registered_library* known = images().find(last_part(path)))
        for (const auto& [name, bytes] : known->entries)
            if (same_name(name, entry)) return bytes;
    return {};
}

bool names_shared_object(std::u16string_view path) {
    return path.size() > 4 && same_name(path.substr(path.size() - 4), u".dll");
}

std::string file_path(std::u16string_view path) {
    std::u16string wide(path);
    if (names_shared_object(path)) {
        std::u16string_view name = last_part(path);
        // "C:\app\tools.dll" becomes tools.so in the runtime folder. The suffix holds no slash, so
        // the name has at least four characters and the subtraction can't wrap.
        wide = win::runtime_folder() + u'/' + std::u16string(name.substr(0, name.size() - 4)) + u".so";
    }
    return win::native_path(wide);
}

}  // namespace shr::library

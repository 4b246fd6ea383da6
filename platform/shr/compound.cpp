/*
 * Reads a compound file into a tree of compound_member objects and writes such a tree back,
 * through libgsf. Both directions first ask is_ready(), which sets the library up once. Reading
 * goes from read_compound(), on this thread or one with a larger stack, to read_here() and the
 * recursive reader, where a null at any level gives up the whole file. Writing goes through
 * write_to() to the recursive write_members(), with memory or a file as the sink.
 */
#include "shr/compound.h"

#include <fcntl.h>
#include <gsf/gsf-output-stdio.h>
#include <gsf/gsf.h>

#include <algorithm>
#include <cstdio>

#include "shr/text.h"
#include "shr/textview.h"
#include "win/error.h"
#include "win/file.h"
#include "win/latelibrary.h"
#include "win/stack.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace shr {

namespace {

const win::late_library& library() {
    static const win::late_library it("libgsf-1.so.114");
    return it;
}
#define GSF(function) KEPT_LATE_FUNCTION(library(), function)

// Gives up one reference. An `owner` holds the reference that a creating function of the library
// returned, so early returns release it too.
struct unref {
    void operator()(void* object) const { GSF(g_object_unref)(object); }
};
template <typename Type>
using owner = std::unique_ptr<Type, unref>;

// Casts an object of the library to one of its base or derived types.
template <typename To, typename From>
To* as(From* object) {
    // To C++ the library's C structs are unrelated types, so nothing checks this cast; the caller
    // has to know what the object is.
    return reinterpret_cast<To*>(object);
}

constexpr std::size_t smallest_member = 128;  // bytes in a file

// The outcome of the first call is kept, so a library that couldn't be loaded then isn't tried
// again.
bool is_ready() {
    static const bool ready = [] {
        if (!library()) return false;
        GSF(gsf_init)();
        // By default the library reports the faults of a file on the terminal.
        constexpr auto all =
            static_cast<GLogLevelFlags>(G_LOG_LEVEL_MASK | G_LOG_FLAG_FATAL | G_LOG_FLAG_RECURSION);
        const auto be_quiet = [](const gchar*, GLogLevelFlags, const gchar*, gpointer) {};
        for (const char* const from : {"libgsf", "libgsf:msole"})
            GSF(g_log_set_handler)(from, all, be_quiet, nullptr);
        return true;
    }();
    return ready;
}

// In a damaged file folders may contain each other. So no more is read than can fit the file's size.
struct reader {
    // Budgets for the whole tree, shared by all levels of the recursion. A stream that is reached
    // twice is charged twice.
    std::size_t bytes_left, members_left;

    std::shared_ptr<compound_member> read(GsfInfile* folder, int depth) {
        constexpr int deepest = 64;
        const int count = GSF(gsf_infile_num_children)(folder);
        auto made = std::make_shared<compound_member>();
        made->is_folder = true;
        // The root has depth 0, so folders down to depth 64 are read. The limit also ends a cycle
        // of folders.
        if (depth > deepest ||
            !GSF(gsf_infile_msole_get_class_id)(as<GsfInfileMSOle>(folder), made->class_id.data()))
            return nullptr;
        for (int i = 0; i < count; ++i) {
            const char* const name = GSF(gsf_infile_name_by_index)(folder, i);
            const owner<GsfInput> child(GSF(gsf_infile_child_by_index)(folder, i));
            // When the budget is used up the counter wraps below 0, but the null returned here
            // ends the reading at all levels, so it isn't asked again.
            if (!name || !child || !members_left--) return nullptr;
            // A stream has a negative number of children, an empty folder has 0.
            const bool is_folder = GSF(gsf_infile_num_children)(as<GsfInfile>(child.get())) >= 0;
            auto member = is_folder ? read(as<GsfInfile>(child.get()), depth + 1) : read_stream(child.get());
            if (!member) return nullptr;
            member->name = win::from_utf8(name);
            made->members.push_back(std::move(member));
        }
        return made;
    }

    std::shared_ptr<compound_member> read_stream(GsfInput* stream) {
        const auto size = static_cast<std::size_t>(GSF(gsf_input_size)(stream));
        // Checked before the buffer is sized, so a false size in a damaged file can't ask for more
        // memory than the file has bytes.
        if (size > bytes_left) return nullptr;
        bytes_left -= size;
        auto made = std::make_shared<compound_member>();
        made->bytes.resize(size);
        // Null means failure here, so an empty stream doesn't ask the library at all.
        if (size && !GSF(gsf_input_read)(stream, size, reinterpret_cast<guint8*>(made->bytes.data())))
            return nullptr;
        return made;
    }
};

// Writes the folder's class and then its members, depth first. The folder itself is left open for
// the caller to close.
bool write_members(GsfOutfile* folder, const compound_member& from) {
    GSF(gsf_outfile_msole_set_class_id)(as<GsfOutfileMSOle>(folder), from.class_id.data());
    for (const auto& each : from.members) {
        const owner<GsfOutput> child(
            GSF(gsf_outfile_new_child)(folder, win::to_utf8(each->name).c_str(), each->is_folder));
        if (!child) return false;
        const bool is_written =
            each->is_folder ? write_members(as<GsfOutfile>(child.get()), *each)
                            : GSF(gsf_output_write)(child.get(), each->bytes.size(),
                                                    reinterpret_cast<const guint8*>(each->bytes.data())) != 0;
        // Each child is closed before the next one is made, and a folder only after its members. A
        // close that fails counts as a failed write.
        if (!is_written || !GSF(gsf_output_close)(child.get())) return false;
    }
    return true;
}

}  // namespace

// The result shares ownership, so it stays valid after the member is removed from its folder.
std::shared_ptr<compound_member> compound_member::find(std::u16string_view member) const {
    const auto found =
        std::ranges::find_if(members, [&](const auto& each) { return same_name(each->name, member); });
    return found == members.end() ? nullptr : *found;
}

bool compound_member::remove(const std::shared_ptr<compound_member>& member) {
    // Compares pointers, not names: only this very object is removed.
    return std::erase(members, member) > 0;
}

bool is_compound_name(std::u16string_view name) {
    constexpr std::size_t longest = 31;
    // The length 5 makes the zero at the end one of the forbidden units; without it the list would
    // stop at the "!".
    return !name.empty() && name.size() <= longest && name.find_first_of(u"/\\:!\0", 0, 5) == name.npos;
}

static std::shared_ptr<compound_member> read_here(std::string_view file) {
    // With `false` the library doesn't take over the bytes, so `file` has to outlive both objects.
    // The tree holds copies and doesn't need it.
    const owner<GsfInput> bytes(GSF(gsf_input_memory_new)(reinterpret_cast<const guint8*>(file.data()),
                                                          static_cast<gsf_off_t>(file.size()), false));
    const owner<GsfInfile> root(bytes ? GSF(gsf_infile_msole_new)(bytes.get(), nullptr) : nullptr);
    return root ? reader{file.size(), file.size() / smallest_member}.read(root.get(), 0) : nullptr;
}

std::shared_ptr<compound_member> read_compound(std::string_view file) {
    if (!is_ready()) return nullptr;
    // The library goes from member to member by recursion, so many of them need a larger stack.
    constexpr std::size_t stack_for_member = 256;
    // For example, a file of 1 MiB has room for 8192 members, which makes a stack of 2 MiB.
    const std::size_t stack = file.size() / smallest_member * stack_for_member;
    if (stack < win::stack_room()) return read_here(file);
    // Shared with the thread by address. It lives in this call, so the function must not return
    // before the thread has ended.
    struct {
        std::string_view file;
        std::shared_ptr<compound_member> root;
    } its{file, {}};
    const auto read = [](void* given) -> std::uint32_t {
        auto& done = *static_cast<decltype(its)*>(given);
        done.root = read_here(done.file);
        return 0;
    };
    const HANDLE thread = CreateThread(stack, read, &its, nullptr);
    if (!thread) return nullptr;
    WaitForSingleObject(thread, INFINITE);
    CloseHandle(thread);
    return its.root;
}

// Accepts a null sink, which counts as a failure, so callers needn't check what they have created.
static bool write_to(GsfOutput* sink, const compound_member& root) {
    const owner<GsfOutfile> file(sink ? GSF(gsf_outfile_msole_new)(sink) : nullptr);
    return file && write_members(file.get(), root) && GSF(gsf_output_close)(as<GsfOutput>(file.get()));
}

std::optional<std::string> write_compound(const compound_member& root) {
    if (!is_ready()) return {};
    const owner<GsfOutput> memory(GSF(gsf_output_memory_new)());
    if (!write_to(memory.get(), root)) return {};
    const auto* const bytes = GSF(gsf_output_memory_get_bytes)(as<GsfOutputMemory>(memory.get()));
    // The bytes belong to `memory`, so they are copied before it is released.
    return std::string(reinterpret_cast<const char*>(bytes),
                       static_cast<std::size_t>(GSF(gsf_output_size)(memory.get())));
}

bool write_compound(const compound_member& root, win::file& to) {
    if (!is_ready()) return false;
    // Works on a duplicate, since fclose() below closes its descriptor while `to` keeps its own.
    std::FILE* const buffered = fdopen(fcntl(to.descriptor(), F_DUPFD_CLOEXEC, 0), "w");
    if (!buffered) return win::fail_with_errno();
    // With `true` the library leaves `buffered` open. The sink is released at the end of this
    // statement, before the stream is flushed and checked.
    bool is_written =
        write_to(owner<GsfOutput>(GSF(gsf_output_stdio_new_FILE)("", buffered, true)).get(), root);
    // The library forgets some of the writes that have failed.
    is_written &= std::fflush(buffered) == 0 && !std::ferror(buffered);
    // fclose() stands first so that it runs even when writing has failed.
    return std::fclose(buffered) == 0 && is_written ? true : win::fail_with_errno();
}

}  // namespace shr

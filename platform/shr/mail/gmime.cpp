#include "shr/mail/gmime.h"

#include <strings.h>

#include <algorithm>
#include <optional>
#include <string>

#include "win/allowance.h"

namespace shr::mail {

const win::late_library& gmime() {
    static const win::late_library it("libgmime-3.0.so.0");
    return it;
}

bool has_gmime() {
    static const bool is_there = gmime() && (GMIME(g_mime_init)(), true);
    return is_there;
}

namespace {

// Whether a line is a header with addresses, such as "To: ", also one of a message within the message.
bool names_people(std::string_view field) {
    constexpr std::string_view names[]{"from", "sender", "reply-to", "to", "cc", "bcc"}, again = "resent-";
    const auto begins = [&](std::string_view name) {
        return field.size() >= name.size() && strncasecmp(field.data(), name.data(), name.size()) == 0;
    };
    if (begins(again)) field.remove_prefix(again.size());
    return std::ranges::any_of(names, [&](std::string_view name) {
        const std::size_t end = begins(name) ? field.find_first_not_of(" \t", name.size()) : field.npos;
        return end != field.npos && field[end] == ':';
    });
}

// GMime reads groups within groups of addresses by recursion, so that a short message could end the program,
// and looks for the end of each name without an address among all that follow. No ordinary message has so
// many: such a header gets a name that means nothing.
std::optional<std::string> without_endless_lists(std::string_view bytes) {
    constexpr std::ptrdiff_t most = 1000;
    std::optional<std::string> changed;
    for (std::size_t begin = 0, end = 0; begin < bytes.size(); begin = end + 1) {
        end = std::min(bytes.find('\n', begin), bytes.size());
        if (!names_people(bytes.substr(begin, end - begin))) continue;
        while (end + 1 < bytes.size() && (bytes[end + 1] == ' ' || bytes[end + 1] == '\t'))
            end = std::min(bytes.find('\n', end + 1), bytes.size());
        const std::string_view list = bytes.substr(begin, end - begin);
        const std::int64_t names = std::ranges::count(list, ',');
        if (std::ranges::count(list, ':') <= most && win::allow_work(names * names)) continue;
        if (!changed) changed.emplace(bytes);
        (*changed)[begin] = 'X';
    }
    return changed;
}

}  // namespace

object<GMimeMessage> parse(std::string_view given) {
    const std::optional<std::string> changed = without_endless_lists(given);
    const std::string_view bytes = changed ? *changed : given;
    const object<GMimeStream> stream(GMIME(g_mime_stream_mem_new_with_buffer)(bytes.data(), bytes.size()));
    const object<GMimeParser> parser(GMIME(g_mime_parser_new_with_stream)(stream.get()));
    object<GMimeMessage> whole(GMIME(g_mime_parser_construct_message)(parser.get(), nullptr));
    // Without headers, all of it is text.
    return whole || bytes.starts_with('\n') ? std::move(whole) : parse("\n" + std::string(bytes));
}

std::string_view written(GMimeStream* memory) {
    const GByteArray* all =
        GMIME(g_mime_stream_mem_get_byte_array)(reinterpret_cast<GMimeStreamMem*>(memory));
    return all && all->len ? std::string_view(reinterpret_cast<const char*>(all->data), all->len) : "";
}

std::string bytes_of(GMimePart* part) {
    GMimeDataWrapper* content = GMIME(g_mime_part_get_content)(part);
    if (!content) return {};
    const object<GMimeStream> memory(GMIME(g_mime_stream_mem_new)());
    GMIME(g_mime_data_wrapper_write_to_stream)(content, memory.get());
    return std::string(written(memory.get()));
}

std::string bytes_of(GMimeObject* whole) {
    const std::unique_ptr<GMimeFormatOptions, void (*)(GMimeFormatOptions*)> options(
        GMIME(g_mime_format_options_new)(), GMIME(g_mime_format_options_free));
    GMIME(g_mime_format_options_set_newline_format)(options.get(), GMIME_NEWLINE_FORMAT_DOS);
    const object<GMimeStream> memory(GMIME(g_mime_stream_mem_new)());
    GMIME(g_mime_object_write_to_stream)(whole, options.get(), memory.get());
    return std::string(written(memory.get()));
}

}  // namespace shr::mail

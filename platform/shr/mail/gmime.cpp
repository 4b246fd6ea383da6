#include "shr/mail/gmime.h"

#include <string>

namespace shr::mail {

const win::late_library& gmime() {
    static const win::late_library it("libgmime-3.0.so.0");
    return it;
}

bool has_gmime() {
    static const bool is_there = gmime() && (GMIME(g_mime_init)(), true);
    return is_there;
}

object<GMimeMessage> parse(std::string_view bytes) {
    const object<GMimeStream> stream(GMIME(g_mime_stream_mem_new_with_buffer)(bytes.data(), bytes.size()));
    const object<GMimeParser> parser(GMIME(g_mime_parser_new_with_stream)(stream.get()));
    object<GMimeMessage> whole(GMIME(g_mime_parser_construct_message)(parser.get(), nullptr));
    // Without a head it is all text.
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

/*
 * Converts text between UTF-16 and the user's code page through ICU. The code page follows from
 * the locale in the environment, or from the machine's settings if OV_DEFAULT_LOCALE asks for
 * them, and is worked out once, at the first use. The strict conversions fail as a whole. The
 * replacing ones then start again character by character and put a question mark for what can't be
 * converted.
 */
#include "shr/ansi.h"

#include <langinfo.h>
#include <locale.h>
#include <unicode/ustring.h>

#include <algorithm>
#include <cstdlib>

#include "shr/plainread.h"
#include "shr/profile.h"
#include "shr/texts/converter.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace shr {

namespace {

constexpr const char* utf8 = "UTF-8";

// Returns the locale that the machine was set up with, for all users.
std::string system_locale(const char16_t* category) {
    // The first file with a value that isn't empty decides, so LANG in the first comes before
    // LC_ALL in the second.
    for (const char* file : {"/etc/locale.conf", "/etc/default/locale"}) {
        const settings read(read_settings(file));
        for (const char16_t* name : {u"LC_ALL", category, u"LANG"})
            if (const std::optional<std::u16string> value = read.find(u"", name); value && !value->empty())
                return win::to_utf8(*value);
    }
    return "C.UTF-8";
}

// The name de_DE.ISO-8859-15@euro contains the code page; for de_DE@euro, the C library is asked.
std::string code_page_of(const std::string& locale) {
    const std::string name = locale.substr(0, locale.find('@'));
    if (name == "C" || name == "POSIX") return utf8;
    if (const std::size_t dot = name.find('.'); dot != name.npos) return name.substr(dot + 1);
    // The whole locale is passed on, since the part behind the @ can change the code page.
    const locale_t installed = newlocale(LC_CTYPE_MASK, locale.c_str(), nullptr);
    if (!installed) return utf8;
    // Copied before freelocale, which may end the life of the text that nl_langinfo_l points to.
    const std::string code_page = nl_langinfo_l(CODESET, installed);
    freelocale(installed);
    return code_page;
}

// Returns null when ICU doesn't know the code page.
converter_owner open(const char* name) {
    UErrorCode status = U_ZERO_ERROR;
    converter_owner converter(ICU(ucnv_open)(name, &status));
    if (U_FAILURE(status)) return nullptr;
    // With these callbacks, a character without a counterpart is an error. By default ICU would
    // write a substitute, and to_ansi would report success.
    ICU(ucnv_setFromUCallBack)
    (converter.get(), ICU(UCNV_FROM_U_CALLBACK_STOP), nullptr, nullptr, nullptr, &status);
    ICU(ucnv_setToUCallBack)
    (converter.get(), ICU(UCNV_TO_U_CALLBACK_STOP), nullptr, nullptr, nullptr, &status);
    return converter;
}

struct code_page {
    code_page() {
        const std::string user = code_page_of(locale_for("LC_CTYPE"));
        if (strcasecmp(user.c_str(), utf8) == 0 || strcasecmp(user.c_str(), "utf8") == 0) return;
        const converter_owner converter = open(user.c_str());
        // Other names that ICU has for UTF-8 end here, so is_utf8 can compare the name alone. An
        // unknown code page counts as UTF-8, too.
        if (!converter || ICU(ucnv_getType)(converter.get()) == UCNV_UTF8) return;
        name = user;
        width = ICU(ucnv_getMaxCharSize)(converter.get()) > 2 ? 4 : ICU(ucnv_getMaxCharSize)(converter.get());
    }
    std::string name = utf8;
    // The most bytes reserved for one UTF-16 unit: 1, 2 or 4.
    int width = 4;
    bool is_utf8() const { return name == utf8; }
};

const code_page& user_page() {
    static const code_page page;
    return page;
}

// Kept for each thread, since opening a converter takes longer than converting a short text.
UConverter* converter() {
    // A converter keeps state between calls, so threads must not use one at the same time.
    thread_local const converter_owner opened = open(ansi_name());
    return opened.get();
}

}  // namespace

std::string wanted_locale(std::string_view category) {
    const char* wanted = std::getenv("OV_DEFAULT_LOCALE");
    const std::u16string name(category.begin(), category.end());
    return wanted && strcasecmp(wanted, "system") == 0 ? system_locale(name.c_str()) : "";
}

std::string locale_for(const char* category) {
    if (std::string wanted = wanted_locale(category); !wanted.empty()) return wanted;
    for (const char* variable : {"LC_ALL", category, "LANG"})
        if (const char* value = std::getenv(variable); value && *value) return value;
    return "C";
}

const char* ansi_name() { return user_page().name.c_str(); }
unsigned ansi_width() { return static_cast<unsigned>(user_page().width); }

std::optional<std::string> to_ansi(std::u16string_view text) {
    if (is_ascii(text)) return std::string(text.begin(), text.end());
    const std::size_t room = text.size() * ansi_width();
    if (room > INT32_MAX) return std::nullopt;
    // No byte is spare for a final zero, since ICU only warns when the result fills the buffer.
    std::string bytes(room, '\0');
    const auto length = static_cast<std::int32_t>(text.size());
    std::int32_t written = 0;
    UErrorCode status = U_ZERO_ERROR;
    if (user_page().is_utf8()) {
        const auto convert = ICU(u_strToUTF8);
        convert(bytes.data(), static_cast<std::int32_t>(room), &written, text.data(), length, &status);
    } else {
        written = ICU(ucnv_fromUChars)(converter(), bytes.data(), static_cast<std::int32_t>(room),
                                       text.data(), length, &status);
    }
    if (U_FAILURE(status)) return std::nullopt;
    bytes.resize(static_cast<std::size_t>(written));
    return bytes;
}

// Returns the index of each unit's first byte, then the number of bytes. In UTF-8, a€b has the
// origins 0 1 1 1 2, and so the places 0 1 4 5.
std::optional<std::vector<std::uint32_t>> ansi_places(std::u16string_view text) {
    std::string bytes(text.size() * ansi_width() + 1, '\0');
    std::vector<std::int32_t> origins(bytes.size());
    const char16_t* next = text.data();
    char* end = bytes.data();
    UErrorCode status = U_ZERO_ERROR;
    // ucnv_fromUnicode goes on from the state that an earlier call left, while ucnv_fromUChars
    // resets the converter itself.
    ICU(ucnv_reset)(converter());
    ICU(ucnv_fromUnicode)
    (converter(), &end, end + bytes.size(), &next, next + text.size(), origins.data(), true, &status);
    if (U_FAILURE(status)) return std::nullopt;
    const auto count = static_cast<std::uint32_t>(end - bytes.data());
    std::vector<std::uint32_t> places(text.size() + 1, count);
    // Going backwards, the first byte of a character is written last and stays.
    for (std::uint32_t byte = count; byte--;) places[static_cast<std::uint32_t>(origins[byte])] = byte;
    // A unit without bytes of its own, such as half of a surrogate pair, gets the place of the
    // next one.
    for (std::size_t unit = text.size(); unit--;) places[unit] = std::min(places[unit], places[unit + 1]);
    return places;
}

std::optional<std::u16string> from_ansi(std::string_view bytes) {
    if (bytes.size() > INT32_MAX / 2) return std::nullopt;
    const auto length = static_cast<std::int32_t>(bytes.size());
    std::u16string text(bytes.size(), u'\0');
    std::int32_t written = 0;
    UErrorCode status = U_ZERO_ERROR;
    if (user_page().is_utf8())
        ICU(u_strFromUTF8)(text.data(), length, &written, bytes.data(), length, &status);
    else
        written = ICU(ucnv_toUChars)(converter(), text.data(), length, bytes.data(), length, &status);
    if (U_FAILURE(status)) return std::nullopt;
    text.resize(static_cast<std::size_t>(written));
    return text;
}

static constexpr char replacement = '?';

static std::size_t units_of_first(std::u16string_view text) {
    return text.size() > 1 && (text[0] & 0xFC00) == 0xD800 && (text[1] & 0xFC00) == 0xDC00 ? 2 : 1;
}

// The text must not be empty, since at least one unit is removed. A surrogate pair is taken in one
// piece, as its halves can't be converted alone.
std::string take_as_ansi(std::u16string_view& text) {
    std::size_t units = units_of_first(text);
    std::optional<std::string> bytes = to_ansi(text.substr(0, units));
    text.remove_prefix(units);
    return bytes ? *bytes : std::string(1, replacement);
}

// Tries longer and longer beginnings until one converts: for € in UTF-8, E2 and E2 82 fail, and E2
// 82 AC succeeds. If none does, one byte is dropped, so the loop in from_ansi_replacing still
// ends. The bytes must not be empty.
std::u16string take_as_unicode(std::string_view& bytes) {
    for (std::size_t length = 1; length <= std::min<std::size_t>(ansi_width(), bytes.size()); ++length) {
        std::optional<std::u16string> text = from_ansi(bytes.substr(0, length));
        if (!text || text->empty()) continue;
        bytes.remove_prefix(length);
        return *text;
    }
    bytes.remove_prefix(1);
    return {replacement};
}

std::string to_ansi_replacing(std::u16string_view text) {
    if (std::optional<std::string> whole = to_ansi(text)) return std::move(*whole);
    std::string bytes;
    while (!text.empty()) bytes += take_as_ansi(text);
    return bytes;
}

std::u16string from_ansi_replacing(std::string_view bytes) {
    if (std::optional<std::u16string> whole = from_ansi(bytes)) return std::move(*whole);
    std::u16string text;
    while (!bytes.empty()) text += take_as_unicode(bytes);
    return text;
}

}  // namespace shr

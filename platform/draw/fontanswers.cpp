// The file has lines: the state, the paths, an empty line, then each question with its answer below it.
#include "draw/fontanswers.h"

#include <sys/stat.h>
#include <time.h>

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>

#include "draw/libraries.h"
#include "win/replacement.h"

namespace draw {

namespace {

constexpr std::size_t most_answers = 1000;
constexpr const char* environment[] = {"HOME",   "XDG_CONFIG_HOME", "XDG_DATA_HOME", "FC_LANG",
                                       "LC_ALL", "LC_CTYPE",        "LANG"};

std::int64_t nanoseconds(const timespec& time) { return time.tv_sec * 1'000'000'000 + time.tv_nsec; }

std::string value_of(const char* name) {
    const char* const value = std::getenv(name);
    return value ? value : "";
}

struct state {
    std::uint64_t sum;
    std::int64_t latest_change;
};

// Uses ctime, which can't be set back: installing a package sets mtime to an old time.
state state_of(const std::vector<std::string>& paths) {
    std::string all = std::to_string(FONTCONFIG(GetVersion)());
    for (const char* const name : environment) all += '\n' + value_of(name);
    std::int64_t latest = 0;
    for (const std::string& path : paths) {
        struct stat found {};
        if (stat(path.c_str(), &found) != 0) found = {};
        const std::int64_t changed = nanoseconds(found.st_ctim);
        all += '\n' + path + ' ' + std::to_string(found.st_ino) + ' ' + std::to_string(changed);
        latest = std::max(latest, changed);
    }
    return {std::hash<std::string>()(all), latest};
}

std::vector<std::string> paths_read() {
    std::vector<std::string> paths;
    for (FcStrList* const list :
         {FONTCONFIG(ConfigGetConfigFiles)(nullptr), FONTCONFIG(ConfigGetFontDirs)(nullptr)}) {
        while (const FcChar8* const path = FONTCONFIG(StrListNext)(list))
            paths.emplace_back(reinterpret_cast<const char*>(path));
        FONTCONFIG(StrListDone)(list);
    }
    // The user's own settings count even if they don't exist yet.
    const std::string home = value_of("HOME"), own = value_of("XDG_CONFIG_HOME"),
                      settings = (own.empty() ? home + "/.config" : own) + "/fontconfig";
    for (const std::string& path :
         {settings + "/fonts.conf", settings + "/conf.d", home + "/.fonts.conf", home + "/.fonts.conf.d"})
        if (std::ranges::find(paths, path) == paths.end()) paths.push_back(path);
    return paths;
}

// Returns the properties that drawing needs, as text. It is empty for a font with a matrix, whose fractions
// would be written with the language's decimal sign; fontconfig is then asked each time.
std::string text_of(FcPattern* pattern) {
    FcMatrix* matrix = nullptr;
    if (FONTCONFIG(PatternGetMatrix)(pattern, FC_MATRIX, 0, &matrix) == FcResultMatch) return {};
    const std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> wanted(FONTCONFIG(ObjectSetCreate)(),
                                                                             FONTCONFIG(ObjectSetDestroy));
    for (const char* const name :
         {FC_FAMILY, FC_FILE, FC_INDEX, FC_ANTIALIAS, FC_HINTING, FC_HINT_STYLE, FC_AUTOHINT, FC_RGBA,
          FC_LCD_FILTER, FC_EMBEDDED_BITMAP, FC_EMBOLDEN, FC_FONT_VARIATIONS})
        FONTCONFIG(ObjectSetAdd)(wanted.get(), name);
    const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> part(
        FONTCONFIG(PatternFilter)(pattern, wanted.get()), FONTCONFIG(PatternDestroy));
    const std::unique_ptr<FcChar8, decltype(&std::free)> text(FONTCONFIG(NameUnparse)(part.get()), std::free);
    return text ? reinterpret_cast<const char*>(text.get()) : "";
}

bool is_line(const std::string& text) { return !text.empty() && text.find('\n') == text.npos; }

}  // namespace

font_answers::font_answers(std::string file) : file_(std::move(file)) {
    timespec now;
    clock_gettime(CLOCK_REALTIME_COARSE, &now);  // the clock that file systems use
    begun_ = nanoseconds(now);
    if (!file_.empty() && !read()) answers_.clear(), paths_.clear();
}

bool font_answers::read() {
    std::ifstream file(file_);
    std::string line, answer;
    if (!std::getline(file, line)) return false;
    std::from_chars(line.data(), line.data() + line.size(), state_);
    while (std::getline(file, line) && !line.empty()) paths_.push_back(line);
    if (state_of(paths_).sum != state_) return false;
    while (std::getline(file, line) && std::getline(file, answer)) answers_[line] = answer;
    return true;
}

FcPattern* font_answers::find(const std::string& question) {
    if (const auto known = answers_.find(question); known != answers_.end())
        return FONTCONFIG(NameParse)(reinterpret_cast<const FcChar8*>(known->second.c_str()));
    return nullptr;
}

void font_answers::keep(const std::string& question, FcPattern* found) {
    if (file_.empty() || !is_line(question)) return;
    const std::string answer = text_of(found);
    if (!is_line(answer)) return;
    std::vector<std::string> paths = paths_read();
    const state now = state_of(paths);
    // Something has changed after fontconfig read its settings, so its answers may be old.
    if (now.latest_change >= begun_) return;
    if (now.sum != state_ || answers_.size() >= most_answers) answers_.clear();
    state_ = now.sum;
    paths_ = std::move(paths);
    answers_[question] = answer;
    write();
}

void font_answers::write() const {
    std::error_code error;
    std::filesystem::create_directories(std::filesystem::path(file_).parent_path(), error);
    win::replacement made(file_);
    made.need_not_last();
    std::string text = std::to_string(state_) + '\n';
    for (const std::string& path : paths_) text += path + '\n';
    text += '\n';
    for (const auto& [question, answer] : answers_) text += question + '\n' + answer + '\n';
    // When this fails, fontconfig is asked again next time.
    (void)(made && made.contents().write(text) && made.put(true));
}

}  // namespace draw

#include "embed/documentpicture.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <span>

#include "com/mediatypes.h"
#include "embed/privatefolder.h"
#include "embed/thumbnailer.h"
#include "shr/fileaddress.h"
#include "shr/scratchfolder.h"
#include "shr/watchedprogram.h"
#include "win/file.h"
#include "win/utf8.h"

namespace embed {

namespace {

namespace fs = std::filesystem;

constexpr int most_milliseconds = 60'000;
constexpr double points_an_inch = 72, units_an_inch = 2540;
// Twice what a screen shows, so that it is enough for larger screens and for paper.
constexpr double usual_pixels_an_inch = 192, most_pixels_a_side = 2400;

// Waits for the program. False when it failed, took too long, or the job was stopped.
bool ends_well(shr::watched_program& program, const std::stop_token& ended) {
    while (!ended.stop_requested())
        if (const auto end = program.wait(20))
            return end->how == shr::program_end::reason::exited && end->code == 0;
    return false;
}

bool run(std::vector<std::string> words, const std::string& folder, const std::stop_token& ended) {
    const auto program = shr::watched_program::start({std::move(words), {}, folder, {}, most_milliseconds});
    return program && ends_well(*program, ended);
}

// The longer side of the first page, in points; 0 when it can't be told.
double longest_side(const std::string& pdf, const std::stop_token& ended) {
    const auto program = shr::watched_program::start({{"pdfinfo", pdf}, {"LC_ALL=C"}, {}, {1}, 10'000});
    if (!program || !ends_well(*program, ended)) return 0;
    const std::string told = program->read_rest(1);
    constexpr std::string_view label = "Page size:";
    const std::size_t at = told.find(label);
    if (at == told.npos) return 0;
    char* end = nullptr;
    const double width = std::strtod(told.c_str() + at + label.size(), &end);
    const char* const by = std::strchr(end, 'x');
    return by ? std::max(width, std::strtod(by + 1, nullptr)) : 0;
}

std::optional<stored_picture> page_of(const std::string& pdf, const std::string& folder,
                                      const std::stop_token& ended) {
    const double side = longest_side(pdf, ended);
    if (!(side > 0)) return {};
    const double pixels_an_inch = std::min(usual_pixels_an_inch, most_pixels_a_side * points_an_inch / side);
    const std::string page = folder + "/page";
    if (!run({"pdftocairo", "-png", "-singlefile", "-r", std::to_string(pixels_an_inch), pdf, page}, folder,
             ended))
        return {};
    const std::string png = win::read_file(win::from_utf8(page + ".png")).value_or("");
    const auto shown = draw::read_picture(std::as_bytes(std::span(png)));
    if (!shown) return {};
    const auto length = [&](int pixels) {
        return static_cast<std::int32_t>(pixels * units_an_inch / pixels_an_inch + 0.5);
    };
    return stored_picture{shown, length(shown->area().width), length(shown->area().height), false};
}

bool is_office_type(std::string_view type) {
    static constexpr std::string_view families[] = {"application/vnd.oasis.opendocument.",
                                                    "application/vnd.openxmlformats-officedocument.",
                                                    "application/msword",
                                                    "application/vnd.ms-excel",
                                                    "application/vnd.ms-powerpoint",
                                                    "application/rtf",
                                                    "text/rtf",
                                                    "text/csv",
                                                    "text/plain"};
    return std::ranges::any_of(families, [&](std::string_view family) { return type.starts_with(family); });
}

// The office program gets a profile of its own, or documents that the user opens meanwhile would never
// appear. The setting keeps it from reading addresses and local files that a document names.
std::string office_profile() {
    const std::string profile = user_cache() + "/office";
    std::error_code failed;
    if (user_cache().empty() || (fs::create_directories(profile + "/user", failed), failed)) return {};
    const std::u16string settings = win::from_utf8(profile + "/user/registrymodifications.xcu");
    if (fs::exists(profile + "/user/registrymodifications.xcu", failed)) return profile;
    const bool made = win::create_file(settings,
                                       R"(<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry" xmlns:xs="http://www.w3.org/2001/XMLSchema" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">
<item oor:path="/org.openoffice.Office.Common/Security/Scripting"><prop oor:name="BlockUntrustedRefererLinks" oor:op="fuse"><value>true</value></prop></item>
</oor:items>
)");
    return made ? profile : "";
}

// Only one conversion at a time may use the profile, so other processes wait for the lock.
bool convert_office_file(const std::string& file, const std::string& folder, const std::stop_token& ended) {
    const std::string profile = office_profile();
    if (profile.empty()) return false;
    const int lock = open(profile.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (lock < 0) return false;
    bool alone = false;
    while (!ended.stop_requested() && !(alone = flock(lock, LOCK_EX | LOCK_NB) == 0))
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    const bool done =
        alone && run({"soffice", "-env:UserInstallation=" + shr::file_address(profile), "--headless",
                      "--norestore", "--convert-to", "pdf", "--outdir", folder, file},
                     folder, ended);
    close(lock);
    return done;
}

std::optional<stored_picture> from_picture_file(const std::string& bytes) {
    const auto shown = draw::read_picture(std::as_bytes(std::span(bytes)));
    if (!shown) return {};
    const auto length = [](int pixels) { return static_cast<std::int32_t>(pixels * units_an_inch / 96); };
    return stored_picture{shown, length(shown->area().width), length(shown->area().height), false};
}

std::optional<stored_picture> picture_of(const stored_file& file, const std::stop_token& ended) {
    if (auto picture = from_picture_file(file.bytes)) return picture;
    const shr::scratch_folder folder;
    if (!folder) return {};
    const std::u16string name = safe_name(file.name);
    const std::size_t dot = name.rfind(u'.');
    const std::string document =
        folder.path() + "/document" + (dot == name.npos ? "" : win::to_utf8(name.substr(dot)));
    if (!win::create_file(win::from_utf8(document), file.bytes)) return {};
    if (file.bytes.starts_with("%PDF")) return page_of(document, folder.path(), ended);
    const std::string type = com::media_type(win::from_utf8(document)), small = folder.path() + "/small.png";
    if (auto words = thumbnailer_for(type, document, small, 512);
        !words.empty() && run(words, folder.path(), ended))
        if (auto picture = from_picture_file(win::read_file(win::from_utf8(small)).value_or("")))
            return picture;
    if (!is_office_type(type) || !convert_office_file(document, folder.path(), ended)) return {};
    return page_of(folder.path() + "/document.pdf", folder.path(), ended);
}

}  // namespace

picture_job::picture_job(stored_file file, receiver done)
    : thread_([file = std::move(file), done = std::move(done)](const std::stop_token& ended) {
          auto picture = picture_of(file, ended);
          if (!ended.stop_requested()) done(std::move(picture));
      }) {}

}  // namespace embed

#include "embed/thumbnailer.h"

#include <sstream>

#include "com/mediatypes.h"
#include "shr/fileaddress.h"
#include "shr/profile.h"
#include "win/file.h"
#include "win/path.h"
#include "win/utf8.h"

namespace embed {

namespace {

// The command of the description, if it is for this type.
std::string command_in(const std::string& description, const std::string& type) {
    auto bytes = win::read_file(win::from_utf8(description));
    if (!bytes) return {};
    const shr::settings settings(std::move(*bytes));
    const auto text = [&](std::u16string_view key) {
        return win::to_utf8(settings.find(u"Thumbnailer Entry", key).value_or(u""));
    };
    const std::string types = ';' + text(u"MimeType") + ';';
    return types.find(';' + type + ';') == types.npos ? "" : text(u"Exec");
}

}  // namespace

std::vector<std::string> thumbnailer_for(const std::string& type, const std::string& file,
                                         const std::string& picture, int pixels) {
    if (type.empty()) return {};
    std::string command;
    for (const std::string& folder : com::data_folders()) {
        const std::string all = folder + "/thumbnailers";
        for (const std::string& name : win::names_in(all).value_or(std::vector<std::string>()))
            if (command.empty() && name.ends_with(".thumbnailer"))
                command = command_in(all + '/' + name, type);
    }
    std::vector<std::string> words;
    std::istringstream parts(command);
    for (std::string word; parts >> word; words.push_back(std::move(word))) {
        if (word == "%i") word = file;
        if (word == "%u") word = shr::file_address(file);
        if (word == "%o") word = picture;
        if (word == "%s") word = std::to_string(pixels);
    }
    return words;
}

}  // namespace embed

// Registers classes as components, and serves them to other programs.
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "com/com.h"
#include "com/componentlibrary.h"
#include "com/publishing.h"
#include "com/registrationtext.h"
#include "com/registry.h"
#include "win/file.h"
#include "win/signals.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace {

namespace fs = std::filesystem;

int fail(const std::string& reason) {
    std::fprintf(stderr, "ovcom: %s\n", reason.c_str());
    return 1;
}

std::vector<std::u16string> libraries_in(const std::u16string& list) {
    std::vector<std::u16string> all(1);
    for (const char16_t unit : list)
        if (unit == u';')
            all.emplace_back();
        else
            all.back() += unit;
    return all;
}

// Makes the paths of libraries and type libraries absolute, since the server may work in any folder. Reports
// files that are missing.
void place_libraries(com::registration_text& text, const fs::path& folder) {
    for (com::registered_line& each : text.lines) {
        const bool names_files =
            each.key.ends_with(u"\\Orvant\\LibraryList") || each.key.ends_with(u"\\Win32");
        if (!names_files) continue;
        std::u16string placed;
        for (const std::u16string& library : libraries_in(each.text)) {
            std::error_code none;
            std::u16string native = library;
            std::ranges::replace(native, u'\\', u'/');
            const fs::path file = folder / native;
            if (!placed.empty()) placed += u';';
            if (!fs::is_regular_file(file, none)) fail(file.string() + " is not there yet");
            placed += fs::weakly_canonical(fs::absolute(file, none), none).u16string();
        }
        each.text = placed;
    }
}

// Announces the registered classes. Running servers keep their clients; new clients get the new classes.
int publish(const com::registration_text& text) {
    const std::vector<std::u16string> refused = com::publish_classes();
    com::transport* const bus = com::open_transport();
    constexpr std::u16string_view end = u"\\VersionIndependentProgID";
    for (const com::registered_line& each : text.lines)
        if (bus && each.key.ends_with(end)) bus->retire(com::bus_name_of(each.text));
    for (const std::u16string& name : refused)
        fail(win::to_utf8(name) + " belongs to another program, which keeps it");
    return refused.empty() ? 0 : 1;
}

int change_library(const char* file, bool adds) {
    const com::component_library library(fs::absolute(file).u16string());
    if (!(adds ? library.can_register() : library.can_unregister()))
        return fail(std::string(file) + " is no component");
    return SUCCEEDED(adds ? library.add_classes() : library.remove_classes())
               ? publish({})
               : fail(std::string(file) + " refuses");
}

int change(const char* file, bool adds) {
    if (fs::path(file).extension() == ".so") return change_library(file, adds);
    const auto bytes = win::read_file(fs::absolute(file).u16string());
    if (!bytes) return fail("can't read " + std::string(file));
    auto text = com::registration_text::read(*bytes);
    if (text.wrong_line)
        return fail(std::string(file) + ", line " + std::to_string(text.wrong_line) +
                    ": only keys below HKEY_CLASSES_ROOT, with texts as values, can be registered");
    if (adds) place_libraries(text, fs::absolute(file).parent_path());
    if (!(adds ? text.add() : text.remove())) return fail("the registry can't be written to");
    return publish(text);
}

// ---- serving

class served : public com::offered_class {
  public:
    explicit served(const CLSID& id) : id_(id) {}

    HRESULT create(com::reference<IDispatch>& made, com::exception& reason) override {
        const HRESULT done =
            CoCreateInstance(id_, nullptr, CLSCTX_INPROC_SERVER, IDispatch::id, made.receive());
        com::reference<IErrorInfo> told;
        com::bstr text;
        if (FAILED(done) && GetErrorInfo(0, told.receive()) == S_OK) told->GetDescription(text.receive());
        if (FAILED(done))
            reason =
                com::exception(done, u"", text.view().empty() ? u"The class can't be made" : text.view());
        return done;
    }

  private:
    const CLSID id_;
};

// The library files of a class, with the times that they had when the server started.
class libraries {
  public:
    explicit libraries(const CLSID& id) {
        for (const std::u16string& each :
             libraries_in(com::registered_text(com::class_key(id) + u"\\Orvant\\LibraryList")))
            files_.emplace_back(each);
        times_ = times();
    }
    // Makes the folder of the first file the current one.
    void enter_folder() const {
        const std::string folder = files_[0].parent_path().string();
        if (!folder.empty() && chdir(folder.c_str()) != 0) fail("can't work in " + folder);
    }
    bool have_changed() const { return times() != times_; }

  private:
    std::vector<fs::file_time_type> times() const {
        std::vector<fs::file_time_type> all;
        std::error_code none;
        for (const fs::path& each : files_) all.push_back(fs::last_write_time(each, none));
        return all;
    }

    std::vector<fs::path> files_;
    std::vector<fs::file_time_type> times_;
};

int serve(const char* name) {
    constexpr std::uint32_t longest_rest = 60'000, look_again = 500;
    CLSID id;
    const std::u16string prog_id = win::from_utf8(name);
    const auto registered = com::id_of(com::registered_text(prog_id + u"\\CLSID"));
    if (!registered && FAILED(CLSIDFromProgID(prog_id.c_str(), &id)))
        return fail("there is no class " + std::string(name));
    if (registered) id = *registered;
    win::outlive_readers();
    com::thread_use::begin();
    const libraries its(id);
    its.enter_folder();
    com::transport* const bus = com::open_transport();
    std::unique_ptr<com::offer> offer;
    if (!bus || FAILED(bus->serve(com::bus_name_of(prog_id), std::make_shared<served>(id), offer)))
        return fail("the bus does not take the name of " + std::string(name));
    for (;;) {
        Sleep(look_again);
        const auto unused = offer->unused_for();
        if (!unused) continue;
        if (!offer->has_name()) break;
        // Calls that arrive until the name is given up are still served.
        if (*unused > longest_rest || its.have_changed()) offer->give_up_name();
    }
    offer.reset();
    std::fflush(nullptr);
    _exit(0);
}

}  // namespace

int main(int count, char** arguments) {
    const std::string_view verb = count == 3 ? arguments[1] : "";
    if (verb == "register") return change(arguments[2], true);
    if (verb == "unregister") return change(arguments[2], false);
    if (verb == "serve") return serve(arguments[2]);
    std::fprintf(stderr,
                 "usage: ovcom register FILE\n"
                 "       ovcom unregister FILE\n"
                 "       ovcom serve CLASS\n");
    return 2;
}

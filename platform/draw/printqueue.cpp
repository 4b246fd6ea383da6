#include "draw/printqueue.h"

#include <algorithm>

#include "draw/libraries.h"
#include "win/utf8.h"

namespace draw {

namespace {

std::u16string option_of(const cups_dest_t& printer, const char* name) {
    const char* const value = CUPS(cupsGetOption)(name, printer.num_options, printer.options);
    return value ? win::from_utf8(value) : std::u16string();
}

paper paper_of(const cups_size_t& from) {
    return {from.media, {}, from.width, from.length, from.left, from.top, from.right, from.bottom};
}

}  // namespace

print_service::print_service() {
    constexpr int patience = 3;  // seconds
    if (!cups_library()) return;
    connection_ = CUPS(httpConnect2)(CUPS(cupsServer)(), CUPS(ippPort)(), nullptr, AF_UNSPEC,
                                     CUPS(cupsEncryption)(), 1, patience * 1000, nullptr);
    if (connection_) CUPS(httpSetTimeout)(connection_, patience, nullptr, nullptr);
}

print_service::~print_service() {
    if (connection_) CUPS(httpClose)(connection_);
}

std::vector<printer> find_printers() {
    std::vector<printer> found;
    const print_service service;
    if (!service) return found;
    cups_dest_t* printers = nullptr;
    const int count = CUPS(cupsGetDests2)(service, &printers);
    for (int i = 0; i < count; ++i) {
        const cups_dest_t& one = printers[i];
        std::string name = one.name;
        if (one.instance) name.append("/").append(one.instance);
        found.push_back({win::from_utf8(name), option_of(one, "printer-info"),
                         option_of(one, "printer-location"), one.is_default != 0});
    }
    CUPS(cupsFreeDests)(count, printers);
    return found;
}

printer_features features_of(std::u16string_view name) {
    const print_queue queue(name);
    return queue ? queue.features() : printer_features{};
}

print_queue::print_queue(std::u16string_view wanted) {
    if (!service_) return;
    std::string name = win::to_utf8(wanted), instance;
    if (const std::size_t slash = name.find('/'); slash != std::string::npos) {
        instance = name.substr(slash + 1);
        name.resize(slash);
    }
    printer_ = CUPS(cupsGetNamedDest)(service_, name.empty() ? nullptr : name.c_str(),
                                      instance.empty() ? nullptr : instance.c_str());
    if (printer_) info_ = CUPS(cupsCopyDestInfo)(service_, printer_);
}

print_queue::~print_queue() {
    if (info_) CUPS(cupsFreeDestInfo)(info_);
    if (printer_) CUPS(cupsFreeDests)(1, printer_);
}

paper print_queue::usual_paper() const {
    cups_size_t size{};
    if (!info_ || !CUPS(cupsGetDestMediaDefault)(service_, printer_, info_, 0, &size)) return {};
    return paper_of(size);
}

paper print_queue::named_paper(const std::string& name) const {
    cups_size_t size{};
    if (!info_ || !CUPS(cupsGetDestMediaByName)(service_, printer_, info_, name.c_str(), 0, &size)) return {};
    return paper_of(size);
}

std::vector<std::string> print_queue::choices(const char* option) const {
    std::vector<std::string> found;
    ipp_attribute_t* const values = CUPS(cupsFindDestSupported)(service_, printer_, info_, option);
    const int count = values ? CUPS(ippGetCount)(values) : 0;
    for (int i = 0; i < count; ++i)
        if (const char* const value = CUPS(ippGetString)(values, i, nullptr)) found.emplace_back(value);
    return found;
}

printer_features print_queue::features() const {
    printer_features all;
    if (!info_) return all;
    const int count = CUPS(cupsGetDestMediaCount)(service_, printer_, info_, 0);
    for (int i = 0; i < count; ++i) {
        cups_size_t size{};
        if (!CUPS(cupsGetDestMediaByIndex)(service_, printer_, info_, i, 0, &size)) continue;
        paper one = paper_of(size);
        const char* const text = CUPS(cupsLocalizeDestMedia)(service_, printer_, info_, 0, &size);
        one.text = win::from_utf8(text ? text : one.name);
        all.papers.push_back(std::move(one));
    }
    all.trays = choices(CUPS_MEDIA_SOURCE);
    const std::vector<std::string> colours = choices(CUPS_PRINT_COLOR_MODE), both = choices(CUPS_SIDES);
    all.colours = std::ranges::count(colours, CUPS_PRINT_COLOR_MODE_COLOR) > 0;
    all.both_sides = std::ranges::count(both, CUPS_SIDES_TWO_SIDED_PORTRAIT) > 0;
    return all;
}

namespace {

class job_options {
  public:
    explicit job_options(const print_settings& wanted) {
        if (!wanted.tray.empty()) {
            std::string all = "{media-source=" + wanted.tray;
            if (wanted.width > 0)
                all += " media-size={x-dimension=" + std::to_string(wanted.width) +
                       " y-dimension=" + std::to_string(wanted.height) + "}";
            add("media-col", all + "}");
        } else if (!wanted.paper.empty()) {
            add(CUPS_MEDIA, wanted.paper);
        } else if (wanted.width > 0) {
            const auto mm = [](int value) {
                return std::to_string(value / 100) + "." + std::to_string(value / 10 % 10);
            };
            const std::string sides = mm(wanted.width) + "x" + mm(wanted.height) + "mm";
            add(CUPS_MEDIA, "custom_" + sides + "_" + sides);
        }
        if (wanted.copies > 1) {
            add(CUPS_COPIES, std::to_string(wanted.copies));
            add("multiple-document-handling", wanted.collate ? "separate-documents-collated-copies"
                                                             : "separate-documents-uncollated-copies");
        }
        if (!wanted.colours) add(CUPS_PRINT_COLOR_MODE, CUPS_PRINT_COLOR_MODE_MONOCHROME);
        if (wanted.both == print_sides::long_edge) add(CUPS_SIDES, CUPS_SIDES_TWO_SIDED_PORTRAIT);
        if (wanted.both == print_sides::short_edge) add(CUPS_SIDES, CUPS_SIDES_TWO_SIDED_LANDSCAPE);
    }
    ~job_options() { CUPS(cupsFreeOptions)(count, all); }
    job_options(const job_options&) = delete;

    int count = 0;
    cups_option_t* all = nullptr;

  private:
    void add(const char* name, const std::string& value) {
        count = CUPS(cupsAddOption)(name, value.c_str(), count, &all);
    }
};

}  // namespace

bool print_queue::print(const std::string& title, const print_settings& wanted,
                        const std::vector<document>& documents) const {
    if (!info_) return false;
    const job_options options(wanted);
    int job = 0;
    if (CUPS(cupsCreateDestJob)(service_, printer_, info_, &job, title.c_str(), options.count, options.all) >
        IPP_STATUS_OK_CONFLICTING)
        return false;
    bool sent = true;
    for (const document& one : documents) {
        const bool last = &one == &documents.back();
        sent = CUPS(cupsStartDestDocument)(service_, printer_, info_, job, title.c_str(), one.format,
                                           options.count, options.all, last) == HTTP_STATUS_CONTINUE;
        std::rewind(one.bytes);
        char part[65536];
        for (std::size_t length; sent && (length = std::fread(part, 1, sizeof part, one.bytes)) > 0;)
            sent = CUPS(cupsWriteRequestData)(service_, part, length) == HTTP_STATUS_CONTINUE;
        sent = sent && !std::ferror(one.bytes) &&
               CUPS(cupsFinishDestDocument)(service_, printer_, info_) <= IPP_STATUS_OK_CONFLICTING;
        if (!sent) break;
    }
    if (!sent) CUPS(cupsCancelDestJob)(service_, printer_, job);
    return sent;
}

}  // namespace draw

#include "draw/printjob.h"

#include <cairo-pdf.h>
#include <fcntl.h>
#include <langinfo.h>
#include <locale.h>
#include <unistd.h>

#include <cmath>
#include <optional>

#include "draw/painterstate.h"
#include "draw/printqueue.h"
#include "win/error.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace draw {

namespace {

constexpr double points = 72, hundredths = 2540;  // in an inch: the units of PDF and those of papers

cairo_status_t write_part(void* file, const unsigned char* bytes, unsigned length) {
    return std::fwrite(bytes, 1, length, static_cast<std::FILE*>(file)) == length ? CAIRO_STATUS_SUCCESS
                                                                                  : CAIRO_STATUS_WRITE_ERROR;
}

// Returns the usual paper of the user's country.
paper local_paper() {
    paper usual{{}, {}, 21000, 29700};
    const locale_t here = newlocale(LC_PAPER_MASK, "", nullptr);
    if (!here) return usual;
    const auto millimetres = [here](nl_item item) {
        return static_cast<int>(reinterpret_cast<std::intptr_t>(nl_langinfo_l(item, here)));
    };
    if (const int width = millimetres(_NL_PAPER_WIDTH), height = millimetres(_NL_PAPER_HEIGHT);
        width > 0 && height > 0)
        usual.width = width * 100, usual.height = height * 100;
    freelocale(here);
    return usual;
}

// Reads the size at the end of a paper's name, as in "iso_a4_210x297mm" or "na_letter_8.5x11in".
paper paper_by_name(const std::string& name) {
    const std::size_t last = name.rfind('_');
    double width = 0, height = 0;
    char unit[3]{};
    if (last == std::string::npos ||
        std::sscanf(name.c_str() + last + 1, "%lfx%lf%2s", &width, &height, unit) != 3)
        return {};
    const double each = std::string_view(unit) == "in" ? hundredths : 100;
    if (!(width > 0 && height > 0 && width < 1e5 && height < 1e5)) return {};
    return {
        name, {}, static_cast<int>(std::lround(width * each)), static_cast<int>(std::lround(height * each))};
}

paper choose_paper(const print_settings& wanted, const print_queue* queue) {
    paper chosen;
    if (wanted.width > 0 && wanted.height > 0)
        chosen = {{}, {}, wanted.width, wanted.height};
    else if (!wanted.paper.empty() && queue)
        chosen = queue->named_paper(wanted.paper);
    else if (queue)
        chosen = queue->usual_paper();
    if (chosen.width <= 0 && !wanted.paper.empty()) chosen = paper_by_name(wanted.paper);
    return chosen.width > 0 && chosen.height > 0 ? chosen : local_paper();
}

}  // namespace

struct print_job::state {
    print_settings settings;
    std::string title;
    std::optional<print_queue> queue;    // none when the job writes a file
    paper sheet;                         // with the job's orientation and the margins
    std::optional<win::renewal> target;  // the PDF file, if the job writes one
    std::FILE* pages = nullptr;
    std::FILE* raw = nullptr;
    const char* raw_format = CUPS_FORMAT_RAW;
    cairo_surface_t* surface = nullptr;
    std::unique_ptr<painter> page;
    int number = 1;

    ~state() {
        page.reset();
        if (surface) CAIRO(surface_destroy)(surface);
        if (pages) std::fclose(pages);
        if (raw) std::fclose(raw);
    }

    double units(int length) const { return length * settings.units / hundredths; }

    bool read_back(std::string& bytes) {
        const long length = std::ftell(pages);
        if (length < 0) return false;
        bytes.resize(static_cast<std::size_t>(length));
        std::rewind(pages);
        return std::fread(bytes.data(), 1, bytes.size(), pages) == bytes.size();
    }

    bool open_file() {
        if (settings.file.empty()) return (pages = std::tmpfile()) != nullptr;
        target.emplace(settings.file);
        const int descriptor = *target ? fcntl(target->contents().descriptor(), F_DUPFD_CLOEXEC, 0) : -1;
        return descriptor >= 0 && (pages = fdopen(descriptor, "wb"));
    }

    // Also asks the file for errors, since cairo does not report all of them.
    bool finish_pages() {
        page.reset();
        CAIRO(surface_finish)(surface);
        const bool is_written = std::fflush(pages) == 0 && !std::ferror(pages);
        return is_written ? CAIRO(surface_status)(surface) == CAIRO_STATUS_SUCCESS : win::fail_with_errno();
    }

    bool keep_file() {
        if (settings.bytes) return read_back(*settings.bytes);
        return !target->contents().is_plain() || target->put();
    }
};

print_job::print_job(std::unique_ptr<state> made) : state_(std::move(made)) {}
print_job::~print_job() = default;

std::unique_ptr<print_job> print_job::open(std::u16string_view title, const print_settings& settings) {
    if (!can_draw() || settings.units <= 0) return nullptr;
    auto made = std::make_unique<state>();
    made->settings = settings;
    made->title = win::to_utf8(title);
    if (settings.file.empty() && !settings.bytes) {
        made->queue.emplace(settings.printer);
        if (!*made->queue) return nullptr;
    }
    paper& sheet = made->sheet;
    sheet = choose_paper(settings, made->queue ? &*made->queue : nullptr);
    if (settings.landscape)
        sheet = {sheet.name, {}, sheet.height, sheet.width, sheet.bottom, sheet.left, sheet.top, sheet.right};
    if (!made->open_file()) return nullptr;
    made->surface = CAIRO(pdf_surface_create_for_stream)(
        write_part, made->pages, sheet.width * points / hundredths, sheet.height * points / hundredths);
    if (!made->title.empty())
        CAIRO(pdf_surface_set_metadata)(made->surface, CAIRO_PDF_METADATA_TITLE, made->title.c_str());
    return std::unique_ptr<print_job>(new print_job(std::move(made)));
}

size print_job::page_size() const {
    if (!state_) return {};
    return {static_cast<int>(std::lround(state_->units(state_->sheet.width))),
            static_cast<int>(std::lround(state_->units(state_->sheet.height)))};
}

rectangle print_job::printable() const {
    if (!state_) return {};
    const paper& sheet = state_->sheet;
    const auto from = [&](int length) { return static_cast<int>(std::ceil(state_->units(length))); };
    const size whole = page_size();
    return {from(sheet.left), from(sheet.top), whole.width - from(sheet.right),
            whole.height - from(sheet.bottom)};
}

int print_job::page_number() const { return state_ ? state_->number : 0; }

painter& print_job::page() {
    state& s = *state_;
    if (!s.page) {
        layer paper;
        paper.context = CAIRO(create)(s.surface);
        CAIRO(scale)(paper.context, points / s.settings.units, points / s.settings.units);
        auto first = std::make_unique<painter::state>();
        first->layers.push_back(std::move(paper));
        first->paper = true;
        painter::state::level& whole = first->levels.emplace_back();
        whole.by_cairo = true;
        whole.dot = s.settings.units / 96.0;
        s.page.reset(new painter(std::move(first)));
    }
    return *s.page;
}

void print_job::next_page() {
    if (!state_) return;
    CAIRO(show_page)(page().state_->context());
    state_->page.reset();
    ++state_->number;
}

bool print_job::send(std::span<const std::byte> bytes, bool is_pdf) {
    if (!state_ || !state_->queue) return false;
    if (is_pdf) state_->raw_format = CUPS_FORMAT_PDF;
    if (!state_->raw) state_->raw = std::tmpfile();
    return state_->raw && std::fwrite(bytes.data(), 1, bytes.size(), state_->raw) == bytes.size();
}

bool print_job::close() {
    const std::unique_ptr<state> done = std::move(state_);
    if (!done) return false;
    const bool drawn = done->page || done->number > 1;
    if (!drawn && !done->raw) return true;
    std::vector<print_queue::document> documents;
    if (drawn) {
        if (!done->finish_pages()) return false;
        if (!done->queue) return done->keep_file();
        documents.push_back({done->pages, CUPS_FORMAT_PDF});
    }
    if (done->raw) documents.push_back({done->raw, done->raw_format});
    return done->queue->print(done->title, done->settings, documents);
}

void print_job::cancel() { state_.reset(); }

}  // namespace draw

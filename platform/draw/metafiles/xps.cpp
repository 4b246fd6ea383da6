// Reads and draws XPS pages by libgxps, which is loaded for the first document.
#include "draw/metafiles/xps.h"

#include <cairo.h>
#include <libgxps/gxps.h>

#include <algorithm>

#include "win/latelibrary.h"

namespace draw {

namespace {

// Functions of the libraries that libgxps needs are found through it, too.
const win::late_library& gxps() {
    static const win::late_library library("libgxps.so.2");
    return library;
}
#define GXPS_CALL(name) LATE_FUNCTION(gxps(), name)

struct let_go {
    void operator()(void* object) const { GXPS_CALL(g_object_unref)(object); }
};
template <class Object>
using kept = std::unique_ptr<Object, let_go>;

// Receives the error of a call: libgxps crashes when it gets no place for it.
class reason {
  public:
    reason() = default;
    ~reason() {
        if (error_) GXPS_CALL(g_error_free)(error_);
    }
    reason(const reason&) = delete;
    operator GError**() { return &error_; }

  private:
    GError* error_ = nullptr;
};

// Returns null when the file is no XPS document, and without libgxps.
kept<GXPSFile> open_document(const std::string& path) {
    if (!gxps()) return nullptr;
    const kept<GFile> file(GXPS_CALL(g_file_new_for_path)(path.c_str()));
    return kept<GXPSFile>(GXPS_CALL(gxps_file_new)(file.get(), reason()));
}

// Returns the page with this number, from 1. A file may hold several documents, whose pages are counted on.
// Beyond the last page it returns null, and sets `number` to that of the last page.
kept<GXPSPage> open_page(GXPSFile& file, std::int32_t& number) {
    std::int32_t before = 0;
    const std::uint32_t documents = GXPS_CALL(gxps_file_get_n_documents)(&file);
    for (std::uint32_t i = 0; i < documents; ++i) {
        const kept<GXPSDocument> document(GXPS_CALL(gxps_file_get_document)(&file, i, reason()));
        if (!document) continue;
        const auto pages = static_cast<std::int32_t>(GXPS_CALL(gxps_document_get_n_pages)(document.get()));
        if (number - before <= pages)
            return kept<GXPSPage>(GXPS_CALL(gxps_document_get_page)(
                document.get(), static_cast<std::uint32_t>(number - before - 1), reason()));
        before += pages;
    }
    number = before;
    return nullptr;
}

}  // namespace

std::shared_ptr<picture> draw_xps_page(const std::string& path, const drawing_task& wanted,
                                       drawing_answer& told) {
    const kept<GXPSFile> file = open_document(path);
    if (!file) return nullptr;
    std::int32_t number = std::max(wanted.page, 1);
    kept<GXPSPage> page = open_page(*file, number);
    if (!page && number > 0) page = open_page(*file, number);
    if (!page) return nullptr;
    told.page = number;
    GXPS_CALL(gxps_page_get_size)(page.get(), &told.width, &told.height);
    if (wanted.pixels.empty() || !(told.width > 0 && told.height > 0)) return nullptr;
    auto made = std::make_shared<picture>(wanted.pixels, white);
    cairo_surface_t* const surface = GXPS_CALL(cairo_image_surface_create_for_data)(
        reinterpret_cast<unsigned char*>(made->pixels().data()), CAIRO_FORMAT_ARGB32, wanted.pixels.width,
        wanted.pixels.height, wanted.pixels.width * 4);
    cairo_t* const context = GXPS_CALL(cairo_create)(surface);
    GXPS_CALL(cairo_scale)
    (context, wanted.pixels.width / told.width, wanted.pixels.height / told.height);
    // The result is ignored: a page with damage is shown without the damaged parts.
    (void)GXPS_CALL(gxps_page_render)(page.get(), context, reason());
    GXPS_CALL(cairo_destroy)(context);
    GXPS_CALL(cairo_surface_destroy)(surface);
    return made;
}

}  // namespace draw

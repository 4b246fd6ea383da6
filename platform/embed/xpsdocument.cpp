// Pages are read and drawn by libgxps, which is loaded with the first document.
#include <cairo.h>
#include <libgxps/gxps.h>

#include <algorithm>

#include "embed/builtincontrols.h"
#include "win/latelibrary.h"
#include "win/path.h"

namespace embed {

namespace {

// What libgxps itself needs is found through it.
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

// libgxps crashes where it has no place for the reason of a failure.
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

// Null for what is no XPS document.
kept<GXPSFile> open_document(std::u16string_view path) {
    if (!gxps()) return nullptr;
    const kept<GFile> file(GXPS_CALL(g_file_new_for_path)(win::native_path(path).c_str()));
    return kept<GXPSFile>(GXPS_CALL(gxps_file_new)(file.get(), reason()));
}

// A file may hold several documents, whose pages count on. From 1 on; null beyond the last one, and then
// `number` is how many there are.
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

struct xps_document : control_base {
    std::u16string source;
    std::int32_t page = 1;

    // The name stays when the file can't be read: it may be there when the form is opened next.
    static HRESULT set_source(control_base& control, const VARIANT& value) {
        auto& its = static_cast<xps_document&>(control);
        if (const HRESULT done = read(value, its.source); FAILED(done)) return done;
        its.page = 1;
        its.file_ = its.source.empty() ? nullptr : open_document(its.source);
        its.changed(page_id);
        its.repaint();
        return its.source.empty() || its.page_ ? S_OK : MK_E_CANTOPENFILE;
    }

    enum members : DISPID { source_id = 1, page_id };
    static constexpr property properties[] = {
        {source_id, u"Source", 0, VT_BSTR, member_of<&xps_document::source>::get, set_source},
        field<&xps_document::page>(page_id, u"Page")};

    // Beyond the last page is the last one.
    void changed(DISPID) override {
        page = std::max(page, 1);
        page_.reset();
        shown_.reset();
        if (!file_) return;
        page_ = open_page(*file_, page);
        if (!page_ && page > 0) page_ = open_page(*file_, page);
    }

    void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look) override {
        on.fill(area, look.background);
        if (!page_) return;
        double width = 0, height = 0;
        GXPS_CALL(gxps_page_get_size)(page_.get(), &width, &height);
        if (!(width > 0 && height > 0)) return;
        const draw::size room = area.area();
        const double scale = std::min(room.width / width, room.height / height);
        const draw::size own{static_cast<int>(width * scale), static_cast<int>(height * scale)};
        if (own.width < 1 || own.height < 1) return;
        const draw::point corner{area.left + (room.width - own.width) / 2,
                                 area.top + (room.height - own.height) / 2};
        constexpr double most_pixels_a_side = 4096;
        const double pixels = std::min(on.pixels_per_unit(),
                                       std::max(most_pixels_a_side / std::max(own.width, own.height), 1.0));
        draw_page({static_cast<int>(own.width * pixels), static_cast<int>(own.height * pixels)},
                  scale * pixels);
        on.put(corner, *shown_, {.area = own});
    }

  private:
    void draw_page(draw::size pixels, double scale) {
        if (shown_ && shown_->area() == pixels) return;
        shown_ = std::make_unique<draw::picture>(pixels, draw::white);
        cairo_surface_t* const surface = GXPS_CALL(cairo_image_surface_create_for_data)(
            reinterpret_cast<unsigned char*>(shown_->pixels().data()), CAIRO_FORMAT_ARGB32, pixels.width,
            pixels.height, pixels.width * 4);
        cairo_t* const context = GXPS_CALL(cairo_create)(surface);
        GXPS_CALL(cairo_scale)(context, scale, scale);
        // What is damaged lacks a part.
        (void)GXPS_CALL(gxps_page_render)(page_.get(), context, reason());
        GXPS_CALL(cairo_destroy)(context);
        GXPS_CALL(cairo_surface_destroy)(surface);
    }

    kept<GXPSFile> file_;
    kept<GXPSPage> page_;
    std::unique_ptr<draw::picture> shown_;  // the page as it was painted last
};

}  // namespace

control_class xps_document_control() {
    return class_of<xps_document>(u"Orvant.XPSDocument", u"{7A542A8C-78D3-4384-BF67-B0A549FC6133}");
}

}  // namespace embed

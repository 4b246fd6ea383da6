// A program of its own reads and draws the pages (draw/metafileprogram.h).
#include <algorithm>

#include "draw/metafileprogram.h"
#include "embed/builtincontrols.h"
#include "win/allowance.h"
#include "win/file.h"
#include "win/path.h"

namespace embed {

namespace {

struct xps_document : control_base {
    std::u16string source;
    std::int32_t page = 1;

    // The name stays when the file can't be read: it may be there when the form is opened next.
    static HRESULT set_source(control_base& control, const VARIANT& value) {
        auto& its = static_cast<xps_document&>(control);
        if (const HRESULT done = read(value, its.source); FAILED(done)) return done;
        its.page = 1;
        its.changed(page_id);
        its.repaint();
        return its.source.empty() || its.page_.number ? S_OK : MK_E_CANTOPENFILE;
    }

    enum members : DISPID { source_id = 1, page_id };
    static constexpr property properties[] = {
        {source_id, u"Source", 0, VT_BSTR, member_of<&xps_document::source>::get, set_source},
        field<&xps_document::page>(page_id, u"Page")};

    // A number beyond the last page means the last page.
    void changed(DISPID) override {
        page = std::max(page, 1);
        drawn_ = {};
        page_ = source.empty() ? draw::xps_page() : ask({});
        if (page_.number) page = page_.number;
    }

    void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look) override {
        on.fill(area, look.background);
        if (!(page_.width > 0 && page_.height > 0)) return;
        const draw::size room = area.area();
        const double scale = std::min(room.width / page_.width, room.height / page_.height);
        const draw::size own{static_cast<int>(page_.width * scale), static_cast<int>(page_.height * scale)};
        if (own.width < 1 || own.height < 1) return;
        const draw::point corner{area.left + (room.width - own.width) / 2,
                                 area.top + (room.height - own.height) / 2};
        constexpr double most_pixels_a_side = 4096;
        const double pixels = std::min(on.pixels_per_unit(),
                                       std::max(most_pixels_a_side / std::max(own.width, own.height), 1.0));
        const draw::size wanted{static_cast<int>(own.width * pixels), static_cast<int>(own.height * pixels)};
        // A page that can't be drawn isn't tried again in another size.
        if (drawn_ != wanted && (page_.shown || drawn_.empty())) {
            page_.shown = ask(wanted).shown;
            drawn_ = wanted;
        }
        if (page_.shown) on.put(corner, *page_.shown, {.area = own});
    }

  private:
    draw::xps_page ask(draw::size pixels) const {
        const std::u16string path = GetFullPathNameW(source).value_or(source);
        const std::int64_t size = CreateFileW(path, GENERIC_READ, win::share_all, OPEN_EXISTING).size();
        const win::opened_allowance opened(static_cast<std::uint64_t>(std::max<std::int64_t>(size, 0)));
        return draw::ask_for_xps_page(win::native_path(path), page, pixels);
    }

    draw::xps_page page_;  // number and size of the page, and its picture once it is painted
    draw::size drawn_;     // the size for which the page was drawn, or could not be
};

}  // namespace

control_class xps_document_control() {
    return class_of<xps_document>(u"Orvant.XPSDocument", u"{7A542A8C-78D3-4384-BF67-B0A549FC6133}");
}

}  // namespace embed

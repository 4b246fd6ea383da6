// The graph control, which the Gridlet engine paints as its fields say.
#include "controls/graphs.h"
#include "controls/controls.h"
#include "gridletgraph.h"
#include "gridlets/gridlets.h"
#include "gui/controls/button/button.h"
#include "objmgr/backing.h"
#include "objmgr/sessionwindows.h"
#include "systemtypes/drawing.h"
#include "values/convert.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

using namespace system_type;

// Reads the fields of an object that a graph refers to, such as an axis or the look of its texts. All values
// of a null object are empty.
class graph_part {
  public:
    graph_part(COB_THIS* session, OB_OBJECT* object) : session_(session), object_(object) {}

    bool is_there() const { return object_ != nullptr; }
    graph_part part(std::uint32_t field) const {
        return {session_, object_ ? ob_get_inst_field(session_, object_, field) : nullptr};
    }
    std::u16string text(std::uint32_t field) const {
        const auto* text =
            object_ ? static_cast<const char16_t*>(ob_get_ptr_field(session_, object_, field)) : nullptr;
        return text ? text : u"";
    }
    std::int32_t number(std::uint32_t field) const {
        value_record value{};
        return read(field, value) ? ot_get_long_value(session_, &value) : 0;
    }
    double real(std::uint32_t field) const {
        value_record value{};
        return read(field, value) ? ot_get_double_value(session_, &value) : 0;
    }

  private:
    bool read(std::uint32_t field, value_record& value) const {
        if (!object_) return false;
        ob_get_field(session_, object_, field, &value);
        return !value.is_null();
    }

    COB_THIS* session_;
    OB_OBJECT* object_;
};

::gridlet::graph::look look_of(const graph_part& attributes) {
    using field = grdispattr::field;
    if (!attributes.is_there()) return {};
    draw::font_request request{attributes.text(field::facename)};
    request.weight = attributes.number(field::fontweight);
    request.italic = attributes.number(field::italic) != 0;
    request.underlined = attributes.number(field::underline) != 0;
    request.char_set = static_cast<std::uint8_t>(attributes.number(field::fontcharacterset));
    return {windows::find_font(request, attributes.number(field::textsize)),
            colour_of_script(attributes.number(field::textcolor))};
}

::gridlet::graph::axis axis_of(const graph_part& axis) {
    using field = graxis::field;
    const graph_part labels = axis.part(field::labelattributes);
    return {.title = axis.text(field::title),
            .format = labels.text(grdispattr::field::format),
            .lowest = axis.real(field::minimum),
            .highest = axis.real(field::maximum),
            .interval = axis.real(field::interval),
            .title_look = look_of(axis.part(field::titleattributes)),
            .labels = look_of(labels)};
}

::gridlet::graph describe(const FN_CTLDATA& control) {
    using field = graph::field;
    const visible_fields fields(control);
    const graph_part object(control.session, control.object);
    ::gridlet::graph made;
    const std::int32_t kind = fields.number(attribute::graphtype), place = fields.number(attribute::legend);
    const bool is_known = kind > 0 && kind <= static_cast<int>(::gridlet::graph_kind::columns_with_line);
    made.kind = is_known ? static_cast<::gridlet::graph_kind>(kind) : ::gridlet::graph_kind::none;
    made.title = fields.text(attribute::title);
    constexpr std::int32_t usual_size = -9;
    const gui::look look = gui::look_of(control.window);
    made.text = {windows::find_font({}, usual_size), look.text};
    if (!look.see_through) made.ground = look.background;
    made.title_look = look_of(object.part(field::titleattributes));
    made.category_axis = axis_of(object.part(field::categoryaxis));
    made.amount_axis = axis_of(object.part(field::valueaxis));
    const bool has_legend = place > 0 && place <= static_cast<int>(::gridlet::legend_place::below);
    made.legend = has_legend ? static_cast<::gridlet::legend_place>(place) : ::gridlet::legend_place::none;
    if (has_legend) made.legend_title = object.part(field::seriesaxis).text(graxis::field::title);
    made.legend_look = look_of(object.part(field::legendattributes));
    return made;
}

struct shown_graph {
    std::shared_ptr<const ::gridlet::graph> description;
};

const struct : control_family {
    void made(FN_CTLDATA& control) const override {
        const bool has_frame = visible_fields(control).is_true(attribute::focusrectangle);
        ::gridlet::external_functions* const engine = gridlets::load_engine();
        if (!engine)
            return gui::button::draw_as(control.window, gui::button::image{.focus_frame = has_frame});
        const auto shown = std::make_shared<const ::gridlet::graph>(describe(control));
        control.attached.get<shown_graph>().description = shown;
        const auto paint = [engine, shown](draw::painter& on, const draw::rectangle& area) {
            engine->paint_graph(on, area, *shown);
        };
        gui::button::draw_as(control.window, gui::button::drawing{paint, has_frame});
    }
    void assigned(FN_CTLDATA& control, attribute) const override { made(control); }
} graph_family;

// When a script changes an axis or the look of a text, all graphs read their parts again.
const struct : object_backing {
    void assigned(COB_THIS* session, OB_OBJECT*, std::uint32_t) const override {
        if (!windows_of(session)) return;
        windows_of(session)->controls.for_each([](FN_CTLDATA& each) {
            if (each.class_id() == graph::id) each.family.assigned(each, attribute::none_);
        });
    }
} parts_of_graphs;

}  // namespace

namespace backing {

const object_backing& graph_parts() { return parts_of_graphs; }

}  // namespace backing

const control_family& graphs() { return graph_family; }

const void* GR_GetPGraph(COB_THIS* session, OB_OBJECT* control) {
    const FN_CTLDATA* const record = app::record_of(session, control);
    const auto* const shown = record ? record->attached.find<shown_graph>() : nullptr;
    return shown ? shown->description.get() : nullptr;
}

std::uint32_t GR_IsGraphTypeScatter(COB_THIS* session, OB_OBJECT* control) {
    const FN_CTLDATA* const record = app::record_of(session, control);
    return record && visible_fields(*record).number(attribute::graphtype) ==
                         static_cast<std::int32_t>(::gridlet::graph_kind::scatter);
}

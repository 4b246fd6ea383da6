// Graphs and animations, whose pictures come from elsewhere. Without one a graph shows its frame, and an
// animation its ground.
#include "controls.h"
#include "gui/controls/button.h"

namespace {

const struct : control_family {
    void made(FN_CTLDATA& graph) const override {
        gui::button::image frame;
        frame.focus_frame = visible_fields(graph).is_true(attribute::focusrectangle);
        gui::button::draw_as(graph.window, frame);
    }
    void assigned(FN_CTLDATA& graph, attribute changed) const override {
        if (changed == attribute::focusrectangle) made(graph);
    }
} graph_family;

const struct : control_family {
    void made(FN_CTLDATA& animation) const override {
        gui::button::draw_as(animation.window, gui::button::label{});
    }
} animation_family;

}  // namespace

const control_family& graphs() { return graph_family; }
const control_family& animations() { return animation_family; }

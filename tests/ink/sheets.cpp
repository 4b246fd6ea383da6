/*
 * Edits a sheet of strokes by erasing, selecting, moving and removing, and checks how single
 * strokes are classed as gestures or taps and how pens look when painted. Strokes are addressed by
 * their index in the sheet, and erasing or removing shifts the later indices. Size checks that
 * guard an index therefore use ASSERT, which ends the test before a bad access.
 */
#include "ink/sheet.h"

#include <gtest/gtest.h>

#include "ink/gestures.h"
#include "ink/paint.h"
#include "pictures.h"
#include "strokes.h"

namespace {

using namespace ink;
using tests::line;

TEST(InkSheets, AnEraserTakesStrokesOrWhatItTouches) {
    const stroke across = line({{0, 1000}, {2000, 1000}, {4000, 1000}}),
                 apart = line({{0, 3000}, {4000, 3000}});
    sheet all;
    all.add(across);
    all.add(apart);
    EXPECT_TRUE(all.erase({5000, 0}, {5000, 4000}, 212, eraser::touched).empty());
    // A quick eraser reports few points: its path crosses the stroke between two points of each.
    EXPECT_EQ(all.erase({1000, 0}, {1000, 2000}, 147, eraser::touched), across.bounds());
    ASSERT_EQ(all.strokes().size(), 3U);
    EXPECT_EQ(all.strokes()[0], line({{0, 1000}, {900, 1000}}));
    EXPECT_EQ(all.strokes()[1], line({{1100, 1000}, {2000, 1000}, {4000, 1000}}));
    // In this mode a touch at one spot removes the whole piece, though its path has no length.
    all.erase({3000, 1000}, {3000, 1000}, 100, eraser::strokes);
    ASSERT_EQ(all.strokes().size(), 2U);
    EXPECT_EQ(all.strokes()[1], apart);
    // The eraser follows the stroke from end to end, so no piece is left.
    all.erase({0, 3000}, {4000, 3000}, 100, eraser::touched);
    EXPECT_EQ(all.strokes().size(), 1U);
}

TEST(InkSheets, AStrokeGrowsWhileItIsDrawn) {
    stroke drawn({{100, 100}}, {}, 5000);
    drawn.add({900, 100}, 8);
    const draw::rectangle changed = drawn.add({900, 600}, 16);
    EXPECT_EQ(drawn, stroke({{100, 100}, {900, 100}, {900, 600}}, {}, 5000, 16));
    // Only the newest segment is reported as changed, not the stroke so far.
    EXPECT_EQ(changed, line({{900, 100}, {900, 600}}).bounds());
}

TEST(InkSheets, SelectedStrokesMoveAndGo) {
    sheet all;
    for (int x = 0; x < 5; ++x) all.add(line({{x * 1000, 0}, {x * 1000, 1000}}));
    // The strokes at x 1000 and 2000 reach down to 1000 but the loop ends at 700, so a stroke can
    // be selected without lying wholly inside.
    const std::vector<point> loop{{500, -100}, {2500, -100}, {2500, 700}, {500, 700}};
    all.select_inside(loop);
    EXPECT_EQ(std::vector(all.selected().begin(), all.selected().end()), (std::vector<std::size_t>{1, 2}));
    all.move_selected(0, 5000);
    EXPECT_EQ(all.strokes()[2], line({{2000, 5000}, {2000, 6000}}));
    all.remove_selected();
    EXPECT_EQ(all.strokes().size(), 3U);
    // Strokes at x 0, 3000 and 4000 are left, so index 1 is the one at 3000, exactly 50 away. The
    // later try at 3500 hits nothing and clears the selection.
    all.select_at({3050, 500}, 50);
    ASSERT_EQ(all.selected().size(), 1U);
    EXPECT_EQ(all.selected()[0], 1U);
    all.select_at({3500, 500}, 50);
    EXPECT_TRUE(all.selected().empty());
}

TEST(InkGestures, AreStraightPartsWithDirections) {
    // Y grows downwards. A sideways part of 3000 after 1000 up or down counts as far, one about as
    // long as the upright part doesn't. Short, slanting, returning and merely upright strokes are
    // no gesture.
    const std::vector<std::pair<stroke, gesture>> cases{
        {line({{3000, 0}, {1500, 100}, {0, 50}}), gesture::left},
        {line({{0, 0}, {3000, 400}}), gesture::right},
        {line({{0, 0}, {1000, 0}}), gesture::none},
        {line({{0, 0}, {0, 3000}}), gesture::none},
        {line({{0, 0}, {2000, 2000}}), gesture::none},
        {line({{0, 2000}, {50, 0}, {2000, 0}}), gesture::up_right},
        {line({{0, 1000}, {0, 0}, {3000, 0}}), gesture::up_far_right},
        {line({{0, 0}, {0, 2000}, {-2000, 2100}}), gesture::down_left},
        {line({{0, 0}, {0, 1000}, {-3000, 1000}}), gesture::down_far_left},
        {line({{0, 0}, {3000, 0}, {0, 10}}), gesture::none},
        {line({{0, 0}, {0, 2000}, {2000, 2000}}), gesture::none},
    };
    for (std::size_t i = 0; i < cases.size(); ++i)
        EXPECT_EQ(gesture_of(cases[i].first), cases[i].second) << i;
}

TEST(InkGestures, TapsAreShortAndOfOnePlace) {
    const auto touch = [](std::int64_t time, int duration, int length = 20) {
        return stroke({{100, 100}, {100 + length, 100}}, {}, time, duration);
    };
    // The results depend on the touches before, so their order matters. A start 500 after the last
    // tap makes a double tap, 700 after is too late; the last two touches fail for being too long
    // in time and in distance.
    taps all;
    EXPECT_EQ(all.next(touch(1000, 100)), tap::once);
    EXPECT_EQ(all.next(touch(1500, 100)), tap::twice);
    EXPECT_EQ(all.next(touch(1700, 100)), tap::once);  // the third tap begins a new count
    EXPECT_EQ(all.next(touch(2400, 100)), tap::once);
    EXPECT_EQ(all.next(touch(2600, 400)), tap::none);
    EXPECT_EQ(all.next(touch(3100, 100, 300)), tap::none);
}

// A zigzag of three periods: the height climbs in steps of 40 to 400 at x = 10 and is back at 0 at
// x = 20. With presses, pressure grows from 0 to the most along the stroke.
stroke wave(int y, const pen& with, bool presses) {
    std::vector<point> points;
    for (int x = 0; x <= 60; ++x)
        points.push_back({300 + x * 80, y + (x % 20 < 10 ? x % 10 : 10 - x % 10) * 40,
                          presses ? x * most_pressure / 60 : usual_pressure});
    return {points, with};
}

TEST(InkPainting, ShowsPensAndPressure) {
    const std::vector<stroke> ink{
        wave(300, {}, false),
        wave(900, {{0, 60, 200}, 200}, true),
        wave(1500, {{200, 0, 0}, 60, 400, pen_tip::rectangular}, false),
        wave(2200, {{255, 200, 0}, 400, 1, pen_tip::round, 128}, true),
        wave(2200, {}, true),
        wave(2900, {{0, 120, 0}, 106, 1, pen_tip::round, 0, false}, false),
        line({{5400, 400}}, {{0, 0, 0}, 200}),
        line({{5400, 1000}}, {{0, 0, 0}, 200, 100, pen_tip::rectangular}),
    };
    draw::picture sheet({220, 140}, draw::white);
    {
        // The block ends the painter before the picture is compared.
        draw::painter on(sheet);
        paint(on, ink);
    }
    tests::expect_picture(sheet, "ink_pens");
}

}  // namespace

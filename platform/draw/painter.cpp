#include "draw/painter.h"

#include <atomic>
#include <cmath>
#include <utility>

#include "draw/painterstate.h"
#include "draw/pixels.h"

namespace draw {

namespace {

constexpr double degree = 3.14159265358979323846 / 180;

// Painters of this thread that have got a number for scripts.
thread_local std::vector<std::pair<std::uint32_t, painter*>> numbered;

}  // namespace

painter::painter(std::unique_ptr<state> made) : state_(std::move(made)) {}

painter::painter(const canvas& on) : state_(std::make_unique<state>()) {
    layer base;
    base.pixels = on.pixels;
    base.stride = on.stride ? on.stride : on.width;
    base.area = {0, 0, on.pixels ? std::max(on.width, 0) : 0, std::max(on.height, 0)};
    state::level first;
    first.scale_x = first.scale_y = on.scale > 0 ? on.scale : 1;
    first.x = -on.origin.x * first.scale_x;
    first.y = -on.origin.y * first.scale_y;
    first.clip = base.area;
    state_->layers.push_back(std::move(base));
    state_->levels.push_back(std::move(first));
}

painter::painter(picture& on)
    : painter(canvas{on.pixels().data(), on.area().width, on.area().height, on.area().width}) {}

painter::~painter() {
    std::erase_if(numbered, [this](const auto& entry) { return entry.second == this; });
}

std::uint32_t painter::number() const {
    static std::atomic<std::uint32_t> last;
    if (!state_->number) {
        while (!state_->number) state_->number = ++last;
        numbered.emplace_back(state_->number, const_cast<painter*>(this));
    }
    return state_->number;
}

painter* painter::of_number(std::uint32_t number) {
    for (const auto& [own, found] : numbered)
        if (own == number) return found;
    return nullptr;
}

painter::scope::~scope() {
    if (painter_) painter_->state_->leave();
}

painter::scope painter::clip(const rectangle& area) { return clip(region(area)); }

painter::scope painter::clip(const region& area) {
    state& s = *state_;
    s.enter();
    if (s.by_cairo()) {
        cairo_t* const c = s.context();
        for (const rectangle& part : area.parts())
            CAIRO(rectangle)(c, part.left, part.top, part.width(), part.height());
        CAIRO(clip)(c);
        return scope(this);
    }
    region parts;
    for (const rectangle& part : area.parts())
        s.visible(s.device(part), [&](const rectangle& seen) { parts.add(seen); });
    s.levels.back().clip = parts.bounds();
    s.levels.back().parts =
        parts.parts().size() > 1 ? std::make_shared<const region>(std::move(parts)) : nullptr;
    return scope(this);
}

painter::scope painter::move_origin(point by) {
    state& s = *state_;
    s.enter();
    if (s.by_cairo()) {
        CAIRO(translate)(s.context(), by.x, by.y);
    } else {
        s.levels.back().x += by.x * s.now().scale_x;
        s.levels.back().y += by.y * s.now().scale_y;
    }
    return scope(this);
}

painter::scope painter::scale(double x, double y) {
    state& s = *state_;
    s.enter();
    if (x > 0 && y > 0) {
        if (s.by_cairo()) CAIRO(scale)(s.context(), x, y);
        s.levels.back().scale_x *= x;
        s.levels.back().scale_y *= y;
        if (s.paper) s.levels.back().dot /= y;
    }
    return scope(this);
}

painter::scope painter::turn(double degrees) {
    state& s = *state_;
    if (!s.by_cairo()) {
        cairo_t* const c = s.context();
        cairo_matrix_t axes;
        CAIRO(matrix_init)(&axes, s.now().scale_x, 0, 0, s.now().scale_y, s.now().x, s.now().y);
        CAIRO(set_matrix)(c, &axes);
        s.enter();
        s.levels.back().by_cairo = true;
        CAIRO(save)(c);
    } else {
        s.enter();
    }
    CAIRO(rotate)(s.context(), degrees * degree);
    return scope(this);
}

painter::scope painter::fade(int transparency) {
    state& s = *state_;
    s.enter();
    if (transparency <= 0) return scope(this);
    s.levels.back().faded = (100 - std::min(transparency, 100)) * 255 / 100;
    if (s.by_cairo())
        CAIRO(push_group)(s.context());
    else
        s.begin_layer();
    return scope(this);
}

rectangle painter::clipped() const {
    state& s = *state_;
    if (s.by_cairo()) {
        double left, top, right, bottom;
        CAIRO(clip_extents)(s.context(), &left, &top, &right, &bottom);
        return {static_cast<int>(std::floor(left)), static_cast<int>(std::floor(top)),
                static_cast<int>(std::ceil(right)), static_cast<int>(std::ceil(bottom))};
    }
    const state::level& now = s.now();
    if (now.clip.empty()) return {};
    const auto low = [](int at, double from, double scale) {
        return static_cast<int>(std::floor((at - from) / scale + 1e-6));
    };
    const auto high = [](int at, double from, double scale) {
        return static_cast<int>(std::ceil((at - from) / scale - 1e-6));
    };
    return {low(now.clip.left, now.x, now.scale_x), low(now.clip.top, now.y, now.scale_y),
            high(now.clip.right, now.x, now.scale_x), high(now.clip.bottom, now.y, now.scale_y)};
}

bool painter::is_paper() const { return state_->paper; }
double painter::pixels_per_unit() const { return state_->now().scale_y; }

void painter::fill(const rectangle& area, const brush& with) {
    if (area.empty() || !with.fills()) return;
    state& s = *state_;
    if (!s.by_cairo()) return s.fill_device(s.device(area), s.source_of(with));
    cairo_t* const c = s.context();
    s.set_source(c, with);
    CAIRO(rectangle)(c, area.left, area.top, area.width(), area.height());
    CAIRO(fill)(c);
}

void painter::invert(const rectangle& area) {
    if (area.empty()) return;
    state& s = *state_;
    if (s.by_cairo()) {
        cairo_t* const c = s.context();
        CAIRO(save)(c);
        CAIRO(set_operator)(c, CAIRO_OPERATOR_DIFFERENCE);
        CAIRO(set_source_rgba)(c, 1, 1, 1, 1);
        CAIRO(rectangle)(c, area.left, area.top, area.width(), area.height());
        CAIRO(fill)(c);
        CAIRO(restore)(c);
        return;
    }
    s.visible(s.device(area), [&](const rectangle& part) {
        for (int y = part.top; y < part.bottom; ++y) {
            std::uint32_t* const row = s.target().row(y);
            for (int x = part.left; x < part.right; ++x) {
                // Inverts a premultiplied pixel: each colour becomes alpha minus its value.
                const std::uint32_t alpha = row[x] >> 24;
                row[x] = (alpha << 24 | alpha << 16 | alpha << 8 | alpha) - (row[x] & 0xFFFFFF);
            }
        }
    });
}

}  // namespace draw

// Work on an object inside of its window. The object may crash in any call, and any call may end its window.
#include "automation/outsidecall.h"
#include "embed/controlobject.h"
#include "ole/control.h"

namespace ole {

template <class Call>
[[nodiscard]] static bool guarded(Call&& call) {
    return automation::call_outside(rt_get_current_this(), std::forward<Call>(call));
}

// False for an object that is shown as an icon: there, verbs show its properties.
bool control::can_be_worked_on() const {
    return object_ && object_->in_place() && !shows_icon() && site_->offers_work();
}

outcome control::work_by(int verb) {
    switch (verb) {
        case embed::verb_primary:
        case embed::verb_show:
        case embed::verb_activate:
        case embed::verb_activate_in_place: return begin_work();
        case embed::verb_hide: return end_work();
        default: return outcome::no_place_for_verb;
    }
}

outcome control::begin_work() {
    const auto self = shared_from_this();
    const auto object = object_;
    if (!work_) {
        const auto place = site_->open_work(*this);
        if (object_ != object || !place) return outcome::no_place_for_verb;
        keep_changes();  // later changes are then those of the user
        work_ = place;
        if (const auto receiver = work_receiver_) receiver(true);
        if (!guarded([&] { object->in_place()->work_begins(*place); })) {
            drop_work();
            return outcome::verb_not_run;
        }
    }
    if (work_) SetFocus(site_->window());
    return outcome::ok;
}

outcome control::enter() {
    if (!object_) return outcome::no_object;
    return can_be_worked_on() ? begin_work() : select(true);
}

void control::drop_work() {
    if (!work_) return;
    const auto object = object_;
    const auto work = std::exchange(work_, nullptr);
    (void)guarded([&] { object->in_place()->work_ends(); });  // the work ends even after a crash
    work->end();
    if (const auto receiver = work_receiver_) receiver(false);
}

// An object that crashes can't refuse. One that is asking the user is not asked again meanwhile.
outcome control::end_work() {
    if (!work_) return outcome::ok;
    if (asks_to_end_) return outcome::still_at_work;
    const auto self = shared_from_this();
    const auto object = object_;
    const auto work = work_;
    bool is_refused = false;
    asks_to_end_ = true;
    const bool has_answered = guarded([&] { is_refused = !object->in_place()->may_end_work(); });
    asks_to_end_ = false;
    if (work_ != work) return outcome::ok;
    if (has_answered && is_refused) return outcome::still_at_work;
    drop_work();
    if (object_ != object) return outcome::ok;
    site_->repaint();
    if (keep_changes()) site_->tell(notice::data_change);
    return outcome::ok;
}

void control::window_activated(bool is_active) {
    const auto object = object_;
    if (work_)
        (void)guarded([&] { object->in_place()->window_activated(is_active); });  // crashes are ignored
}

void control::place_tools(embed::tool_border at, const draw::rectangle& inside) {
    if (const auto work = work_) work->place_tools(at, inside);
}

bool control::takes_key(const MSG& key) {
    const auto work = work_;
    return work && work->takes_key(key);
}

void control::run_command(std::uint16_t number) {
    const auto self = shared_from_this();
    const auto object = object_;
    if (work_) (void)guarded([&] { object->in_place()->command(number); });  // crashes are ignored
}

bool control::is_work_at(draw::point place) const {
    if (!work_) return true;
    const HWND window = site_->window();
    POINT at{place.x, place.y};
    RECT inside{};
    MapWindowPoints(GetParent(window), window, &at, 1);
    GetClientRect(window, &inside);
    return at.x >= 0 && at.y >= 0 && at.x < inside.right && at.y < inside.bottom;
}

outcome control::select(bool is_selected) {
    if (!object_) return outcome::no_object;
    if (!is_selected) return end_work();
    SetFocus(site_->window());
    return outcome::ok;
}

}  // namespace ole

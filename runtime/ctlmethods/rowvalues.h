// The data that scripts attach to the rows of a list view or the items of a tree view. The control stores a
// number with each row; the values are here until the row or the control is destroyed.
#pragma once

#include <unordered_map>

#include "controls/controls.h"
#include "engine/routineexec.h"
#include "objmgr/objects.h"

namespace ctlmethods {

class row_values {
  public:
    ~row_values() {
        for (auto& [number, each] : values_) rtDataFree(session_, &each);
    }

    // Copies the value from a field of a script's object. Returns its number, a new one if `number` is 0.
    std::intptr_t take(COB_THIS* session, std::intptr_t number, OB_OBJECT* from, std::uint32_t field) {
        session_ = session;
        if (!number) number = ++last_;
        value_record value{}, copy{};
        ob_get_field(session, from, field, &value);
        rtDataCopy(session, &copy, &value, 1);
        if (const auto [place, is_new] = values_.try_emplace(number, copy); !is_new) {
            value_record old = std::exchange(place->second, copy);
            rtDataFree(session, &old);  // may run a destructor
        }
        return number;
    }
    // Copies a value to a field of a script's object; null when the number has no value.
    void give(COB_THIS* session, std::intptr_t number, OB_OBJECT* to, std::uint32_t field) const {
        value_record value{0, value_word::inline32 | value_flag::null, type_any};
        if (const auto found = values_.find(number); found != values_.end())
            rtDataCopy(session, &value, &found->second, 1);
        ob_set_field(session, to, field, &value);
    }
    void remove(std::intptr_t number) {
        auto taken = values_.extract(number);
        if (taken) rtDataFree(session_, &taken.mapped());
    }
    void clear() {
        const auto old = std::exchange(values_, {});
        for (auto [number, each] : old) rtDataFree(session_, &each);
    }

  private:
    COB_THIS* session_ = nullptr;
    std::unordered_map<std::intptr_t, value_record> values_;
    std::intptr_t last_ = 0;
};

}  // namespace ctlmethods

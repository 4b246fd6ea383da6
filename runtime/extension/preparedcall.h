// A call that an extension prepares: arguments and result are values of its own. It can be made any number of
// times, each time with copies of what goes by value.
#pragma once

#include <deque>

#include "extensionsession.h"
#include "objmgr/nativecalls.h"

namespace extension {

class prepared_argument {
  public:
    // The group is the one that the type id belongs to.
    prepared_argument(COV_Session& session, const value_record& begins, std::uint16_t group_id,
                      pass_mode mode);
    prepared_argument(const prepared_argument&) = delete;
    ~prepared_argument();

    value& shown() { return mode_ == pass_reference ? reference_ : variable.shown; }

    owned_value variable;

  private:
    COB_THIS* session_;
    value_record packet_{};
    value reference_;
    pass_mode mode_;
};

class prepared_call final : public IOV_Arguments {
  public:
    // Without a routine there are no arguments yet, and a result of any type.
    prepared_call(COV_Session& session, const ob_called_routine& routine);
    prepared_call(const prepared_call&) = delete;

    std::uint16_t GetCount() override { return static_cast<std::uint16_t>(arguments_.size()); }
    IOV_Value* GetAt(std::int16_t index) override {
        return index >= 0 && index < GetCount() ? &arguments_[static_cast<std::size_t>(index)].shown()
                                                : nullptr;
    }
    value& add(const value_record& begins) {
        return arguments_.emplace_back(session_, begins, no_index, pass_value).shown();
    }
    void drop_last() { arguments_.pop_back(); }
    OVCallInfo info();
    void mark();

  private:
    void add(const ob_group* group, const ob_prototype_argument& parameter);

    COV_Session& session_;
    std::deque<prepared_argument> arguments_;
    owned_value result_;
};

}  // namespace extension

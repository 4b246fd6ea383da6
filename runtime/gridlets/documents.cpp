// Documents in Gridlets. They are held like those in controls, but are only seen in their own program.
#include "embed/heldobject.h"
#include "engine/errornumbers.h"
#include "gui/dialogs.h"
#include "host.h"
#include "shr/format.h"
#include "win/module.h"

namespace gridlets {

namespace {

class held_document final : public gridlet::shown_document {
  public:
    held_document(embed::folder place, embed::stored_form form, std::unique_ptr<embed::held_object> object)
        : place_(std::move(place)), form_(form), object_(std::move(object)) {}

    bool run(std::int32_t verb) override { return (result_ = object_->run(verb)) == S_OK; }
    void tell_why(HWND asked_by) override {
        if (result_ != OLEOBJ_E_NOVERBS) return;
        const std::u16string type = object_->short_type_name();
        gui::ask(asked_by, shr::format(win::find_string(error::no_program_for_type).data(), type.c_str()),
                 object_->name(), MB_OK | MB_ICONASTERISK);
    }

    std::optional<std::string> take_saved() override {
        return object_->take_back() ? embed::write_stored(*place_, form_) : std::nullopt;
    }

  private:
    embed::folder place_;
    embed::stored_form form_;
    std::unique_ptr<embed::held_object> object_;
    HRESULT result_ = S_OK;
};

}  // namespace

std::unique_ptr<gridlet::shown_document> session_host::read_document(std::string_view stored) {
    embed::stored_form form{};
    const embed::folder place = embed::read_stored(stored, form);
    // Nothing is to be called when the user saves, since documents are fetched when rows are written.
    auto object = place ? embed::object_in(place, [] {}) : nullptr;
    return object ? std::make_unique<held_document>(place, form, std::move(object)) : nullptr;
}

}  // namespace gridlets

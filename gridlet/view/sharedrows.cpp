#include "sharedrows.h"

#include "gridlet/operations/object.h"
#include "gui/window.h"
#include "richtext.h"

namespace gridlet {

namespace {

std::vector<HWND>& documents() {
    static thread_local std::vector<HWND> all;
    return all;
}

class shared_rows final : public rich_text::rows {
  public:
    explicit shared_rows(std::shared_ptr<object> of) : of_(std::move(of)) {}

    std::int32_t count() override { return of_->has_ended() ? 0 : of_->row_count(); }
    std::int32_t current() override { return of_->current_row(); }
    bool go_to(std::int32_t row) override {
        const bool is_there = row >= 1 && row <= count() && of_->scroll_to_row(row) == row;
        if (is_there) documents_look_again();
        return is_there;
    }
    std::optional<std::u16string> text(std::int32_t row, std::u16string_view column) override {
        const std::int32_t number = of_->column_number(column);
        std::u16string text;
        if (!number || row < 1 || row > count()) return std::nullopt;
        if (of_->get_text_of(row, {number}, buffer::main, false, true, text) < 0) text.clear();  // null item
        return text;
    }
    bool has_changed() override {
        const auto now = std::pair(of_->looks().now(), of_->current_row());
        return std::exchange(seen_, now) != now;
    }
    void tell(HWND control) override {
        if (!std::ranges::count(documents(), control)) documents().push_back(control);
    }
    std::uint32_t id(std::int32_t row) override {
        if (row < 1 || row > count()) return 0;
        const gridlet::rows& all = of_->shown_rows();
        return all.id_of(all.at(buffer::main, static_cast<std::size_t>(row) - 1));
    }

  private:
    const std::shared_ptr<object> of_;
    std::pair<looks::version, std::int32_t> seen_;
};

}  // namespace

bool has_documents() { return !documents().empty(); }

void documents_look_again() {
    std::erase_if(documents(), [](HWND each) { return !IsWindow(each); });
    const std::vector<HWND> all = documents();
    for (const HWND each : all) SendMessageW(each, rich_text::message::rows_may_differ, 0, 0);
}

std::shared_ptr<rich_text::rows> object::share_rows() {
    return std::make_shared<shared_rows>(find_gridlet(number_));
}

}  // namespace gridlet

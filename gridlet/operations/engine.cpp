// The functions that the runtime calls in this library. Gridlets of all sessions are kept by their numbers.
#include <mutex>
#include <unordered_map>

#include "gridlet/database/copier.h"
#include "gridlet/graph/graph.h"
#include "gridlet/view/viewcontrol.h"
#include "object.h"

namespace gridlet {

namespace {

// Accepts every function that an expression calls, and collects the names.
class naming_host final : public host {
  public:
    std::vector<std::u16string> names;

    std::int32_t notify(number, event, std::span<const value>) override { return 0; }
    bool hears(number, event) const override { return false; }
    bool has_failed() const override { return false; }
    const function* find_function(std::u16string_view name, std::span<const type>, bool) override {
        static constexpr function any{type::text};
        names.emplace_back(name).append(u".fun");
        return &any;
    }
    bool call(const function&, std::span<const value>, value&) override { return false; }
    bool read_entry(std::u16string_view, std::u16string&) override { return false; }
    std::shared_ptr<const draw::picture> find_picture(std::u16string_view) override { return nullptr; }
    bool choose_printer(number, bool, gui::printer_choice&, std::u16string&) override { return false; }
    rich_text::engine* rich_text() override { return nullptr; }
    std::unique_ptr<shown_document> read_document(std::string_view) override { return nullptr; }
};

class engine final : public external_functions {
  public:
    number create(host& session) override {
        const std::lock_guard guard(lock_);
        // Numbers are not used again before all others were, so that a script with the number of a destroyed
        // Gridlet does not find another one.
        do last_ = last_ == INT32_MAX ? 1 : last_ + 1;
        while (all_.contains(last_));
        all_.emplace(last_, std::make_shared<object>(last_, session));
        return last_;
    }

    void destroy(number gridlet) override {
        std::shared_ptr<object> ended;  // destroyed without the lock, since it destroys its children
        {
            const std::lock_guard guard(lock_);
            const auto found = all_.find(gridlet);
            if (found == all_.end()) return;
            ended = std::move(found->second);
            all_.erase(found);
        }
        ended->end();
    }

    std::shared_ptr<semantic_functions> find(number gridlet) override {
        views_look_again();
        const std::shared_ptr<object> found = find_object(gridlet);
        if (found) found->follow_transaction();
        return found;
    }

    std::shared_ptr<object> find_object(number gridlet) {
        const std::lock_guard guard(lock_);
        const auto found = all_.find(gridlet);
        return found == all_.end() ? nullptr : found->second;
    }

    void session_ends(host& session) override {
        std::vector<std::shared_ptr<object>> ended;
        {
            const std::lock_guard guard(lock_);
            std::erase_if(all_, [&](auto& each) {
                if (&each.second->host() != &session) return false;
                ended.push_back(std::move(each.second));
                return true;
            });
        }
        for (const auto& each : ended) each->end();
    }

    void connection_ends(host& session, const shr::db::connection& ended) override {
        const std::lock_guard guard(lock_);
        for (const auto& [number, each] : all_)
            if (&each->host() == &session) each->connection_ends(ended);
    }

    std::int32_t copy_rows(const copy_task& task, copy_mistake& mistake) override {
        quillon::report mistakes;
        const definition given = read(task.definition, mistakes);
        const std::shared_ptr<object> refused = find_object(task.refused);
        if (!mistakes.is_empty() || given.table.empty() || given.select.empty()) {
            mistake.text =
                mistakes.is_empty() ? u"The definition names no select or no table" : text_of(mistakes);
            return answer::failed;
        }
        mistake.text = u"There is no Gridlet for the rows that are refused";
        if (!refused ||
            (task.from && !refused->define(copier::definition_of_refused(given), mistake.text, {})))
            return answer::failed;
        return refused->take_refused([&](rows& taken) {
            copier copying(given, *task.to, taken, task.tell);
            return task.from ? copying.copy(*task.from, task.arguments, mistake) : copying.repair(mistake);
        });
    }

    std::vector<mistake> check(std::u16string_view text) override {
        quillon::report mistakes;
        const definition given = read(text, mistakes);
        if (mistakes.is_empty()) check_expressions(given, nullptr, mistakes);
        if (mistakes.is_empty()) check_looks(given, mistakes);
        std::vector<mistake> all;
        for (const quillon::reported& each : mistakes.all())
            all.push_back({each.line, static_cast<std::uint32_t>(each.number), each.text});
        return all;
    }

    std::vector<std::u16string> names_in(std::u16string_view text) override {
        quillon::report mistakes;
        naming_host found;
        const definition given = read(text, mistakes);
        check_expressions(given, &found, mistakes);
        for (const element& each : given.elements) {
            if (const std::u16string_view child = each[property::child]; !child.empty())
                found.names.emplace_back(child).append(u".gto");
            if (const std::u16string_view file = each[property::file]; !file.empty())
                found.names.emplace_back(file);
        }
        return std::move(found.names);
    }

    std::u16string definition_from_select(shr::db::connection& over, std::u16string_view select,
                                          std::u16string_view style, std::u16string& mistake) override {
        return gridlet::definition_from_select(over, select, style, mistake);
    }

    void paint_graph(draw::painter& on, const draw::rectangle& area, const graph& shown) override {
        paint(on, area, shown);
    }

  private:
    std::mutex lock_;
    std::unordered_map<number, std::shared_ptr<object>> all_;
    number last_ = 0;
};

engine& the_engine() {
    static engine all;
    return all;
}

}  // namespace

std::shared_ptr<object> find_gridlet(number wanted) { return the_engine().find_object(wanted); }
number make_gridlet(host& session) { return the_engine().create(session); }
void end_gridlet(number ended) { the_engine().destroy(ended); }

}  // namespace gridlet

gridlet::external_functions* gridlet_engine() {
    gridlet::register_view();
    return &gridlet::the_engine();
}

/*
 * Follows downloads from their first event to their end, and tells the page that began them.
 * `begun` adds an entry under the engine's guid and asks the extension for its own id and the file
 * name; until that answer comes, `went_on` stores counts and state, but `tell` passes nothing on.
 * An entry goes once it has ended and its start has been told. Refused downloads have a list of
 * their own, so that their later events reach no page.
 */
#include "downloads.h"

#include <algorithm>
#include <filesystem>

#include "program.h"
#include "win/utf8.h"

namespace browser {

void downloads::begun(const std::shared_ptr<remote_page>& page, const json& what) {
    const std::string name = what.at("guid").get<std::string>(), address = what.at("url").get<std::string>();
    one& made = all_[name];
    made.page = page;
    made.number = ++last_;
    page->told().set_running(made.number, true);
    // Dumping the address as JSON quotes and escapes it, so it stays one argument of the script.
    program_.call_extension("find(" + json(address).dump() + ")", [this, name, what](const json& found) {
        // Looked up again by name, since `end` may have emptied the table before the answer comes.
        const auto which = all_.find(name);
        if (which == all_.end()) return;
        const bool is_known = found.is_array() && found.size() == 2;
        if (is_known) which->second.id = found[0].get<std::int64_t>();
        which->second.page->told().tell(download_started{
            which->second.number, win::from_utf8(is_known ? found[1].get<std::string>()
                                                          : what.value("suggestedFilename", std::string()))});
        // Set first, since `tell` is silent without it. The call then passes on what came
        // meanwhile: a small file that is already complete is told as done here, and then
        // forgotten.
        which->second.is_told = true;
        tell(which->second, true);
        forget_ended();
    });
}

void downloads::refuse(const json& what) {
    // Noted before the download is cancelled, so that events arriving in between are known as
    // refused.
    refused_.insert(what.at("guid").get<std::string>());
    program_.call({}, "Browser.cancelDownload", {{"guid", what.at("guid")}}, {});
}

// Deletes a refused file: a small one may be complete before the engine cancels it.
void downloads::refused_went_on(const std::string& name, const json& what) {
    const std::string state = what.at("state").get<std::string>();
    if (state == "inProgress") return;
    refused_.erase(name);
    std::error_code missing;
    if (state == "completed") std::filesystem::remove(what.at("filePath").get<std::string>(), missing);
}

void downloads::went_on(const json& what) {
    const std::string name = what.at("guid").get<std::string>();
    if (refused_.contains(name)) return refused_went_on(name, what);
    const auto found = all_.find(name);
    if (found == all_.end()) return;
    one& which = found->second;
    const std::string state = what.at("state").get<std::string>();
    which.received = static_cast<std::int64_t>(what.at("receivedBytes").get<double>());
    which.total = static_cast<std::int64_t>(what.at("totalBytes").get<double>());
    // While the download is in progress its state is kept, so a late count doesn't turn a paused
    // one into a running one.
    if (state != "inProgress") {
        which.state = state == "completed" ? download_state::done : download_state::ended_early;
        which.page->told().set_running(which.number, false);
    }
    tell(which, state != "inProgress");
    forget_ended();
}

// Tells the progress of a download that has begun, four times a second at the most.
void downloads::tell(one& which, bool at_once) {
    constexpr auto between = std::chrono::milliseconds(250);
    const clock::time_point now = clock::now();
    const std::chrono::duration<double> passed = now - which.told_at;
    if (!which.is_told || (!at_once && now - which.told_at < between)) return;
    // Bytes since the last report, divided by the seconds since then: 500000 more after 0.25
    // seconds make 2000000.
    const double speed =
        passed.count() > 0 ? static_cast<double>(which.received - which.told) / passed.count() : 0;
    which.page->told().tell(download_progress{which.number, which.received, which.total,
                                              static_cast<std::int64_t>(speed), which.state});
    which.told = which.received;
    which.told_at = now;
}

void downloads::forget_ended() {
    std::erase_if(all_, [](const auto& each) {
        return each.second.is_told && each.second.state >= download_state::done;
    });
}

void downloads::change(int number, const char* how) {
    const auto found =
        std::ranges::find_if(all_, [number](const auto& each) { return each.second.number == number; });
    if (found == all_.end()) return;
    program_.call_extension(
        "change(" + std::to_string(found->second.id) + ",'" + how + "')",
        [this, name = found->first, is_pause = std::string_view(how) == "pause"](const json& is_changed) {
            // The download may have ended while the extension worked, and a late answer must not
            // set it running again.
            const auto changed = all_.find(name);
            if (is_changed != true || changed == all_.end() || changed->second.state >= download_state::done)
                return;
            changed->second.state = is_pause ? download_state::paused : download_state::running;
            tell(changed->second, true);
        });
}

bool downloads::any_runs() const {
    return std::ranges::any_of(all_,
                               [](const auto& each) { return each.second.state == download_state::running; });
}

// Downloads whose start was never told get no last report, as `tell` stays silent for them.
// `last_` goes on counting, so numbers are not used twice.
void downloads::end() {
    for (auto& [name, each] : all_) {
        each.state = download_state::ended_early;
        each.page->told().set_running(each.number, false);
        tell(each, true);
    }
    all_.clear();
    refused_.clear();
}

}  // namespace browser

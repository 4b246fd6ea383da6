// A document that is being edited, with what is selected in it, and all changes since it was made or read.
//
// Only `replace` changes a story. Whatever calls it can be taken back, without knowing of that.
#pragma once

#include <optional>
#include <span>

#include "contents.h"
#include "gui/controls/edit/texthistory.h"

namespace rich_text {

// Paragraphs from `from` on: so many have gone, so many are new.
struct change {
    band in = band::body;
    std::size_t from = 0, removed = 0, added = 0;
};

class document {
  public:
    explicit document(const text_format& usual = {});
    document(const document&) = delete;
    document& operator=(const document&) = delete;

    const contents& all() const { return contents_; }
    const story& of(band which) const { return contents_.of(which); }
    const page_setup& page() const { return contents_.page; }
    // For the next document, which says itself whether its first page differs.
    page_setup paper() const {
        page_setup same = contents_.page;
        same.first_differs = false;
        return same;
    }
    void set_page(const page_setup& page);  // can't be taken back

    // The format of texts that bring none, and of a document without text.
    const text_format& usual() const { return usual_; }
    void set_usual(const text_format& format) { usual_ = format; }

    // Everything is replaced, and nothing can be taken back.
    void assign(contents given);

    // Paragraphs [from, to) go; at least one has to be in the band afterwards. The selection moves along with
    // the paragraphs that it stands in.
    void replace(band in, std::size_t from, std::size_t to, std::span<const paragraph_pointer> by);
    void replace(band in, std::size_t paragraph, const paragraph_pointer& by) {
        replace(in, paragraph, paragraph + 1, std::span(&by, 1));
    }

    const selection& selected() const { return selected_[place_of(edited_)]; }
    void select(const selection& wanted);         // the nearest places that there are
    void edit(band wanted) { edited_ = wanted; }  // what was selected there is so again

    // All changes while there is one are taken back at once. Steps within a step are part of it. Who selects
    // something as a part of the change does so before the step ends.
    class step {
      public:
        explicit step(document& of, gui::text_step kind = gui::text_step::alone);
        ~step();
        step(const step&) = delete;
        step& operator=(const step&) = delete;

      private:
        document& of_;
    };

    bool can_undo() const { return history_.can_go_back(); }
    bool can_redo() const { return history_.can_go_forth(); }
    // False when there is none. What was selected then is so again.
    bool undo();
    bool redo();
    void forget_steps() { history_.clear(); }
    void end_typing() { history_.pause(); }  // letters that are typed next become a step of their own
    void set_undo_depth(std::size_t steps) { history_.set_depth(steps); }  // 0: as many as fit into a limit

    // Called after each change, one by one, and with `page` when that is another one.
    std::function<void(const change&)> changed;
    std::function<void()> page_changed;

  private:
    struct replacement {
        band in;
        std::size_t from;
        story removed, added;
    };
    struct replacements {
        std::vector<replacement> all;

        void add(replacement made);
        bool join(const replacements& next);
        std::size_t units() const;  // of all that it keeps
    };
    using history = gui::text_history<replacements, selection>;
    static std::size_t place_of(band which) { return static_cast<std::size_t>(which); }
    void forget_selected();
    void exchange(band in, std::size_t from, const story& removed, std::span<const paragraph_pointer> added);

    contents contents_;
    text_format usual_;
    std::array<selection, all_bands.size()> selected_;  // in each of them
    band edited_ = band::body;
    history history_{20'000'000};
    int open_ = 0;  // steps that there are now, one in another
    std::optional<history::step> current_;
};

}  // namespace rich_text

// A document that is being edited, with its selection and undo history.
//
// All changes of stories go through `replace`, so all of them can be undone.
#pragma once

#include <optional>
#include <span>

#include "contents.h"
#include "gui/controls/edit/texthistory.h"

namespace rich_text {

// From paragraph `from` on, `removed` paragraphs were replaced by `added` new ones.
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
    // The page setup for the next document, except `first_differs`, which each document sets itself.
    page_setup paper() const {
        page_setup same = contents_.page;
        same.first_differs = false;
        return same;
    }
    void set_page(const page_setup& page);  // can't be undone

    // The format of texts without a format of their own, and of an empty document.
    const text_format& usual() const { return usual_; }
    void set_usual(const text_format& format) { usual_ = format; }

    // Replaces everything, and clears the undo history.
    void assign(contents given);

    // Replaces paragraphs [from, to); at least one must be left in the band. The selection moves along with
    // its paragraphs.
    void replace(band in, std::size_t from, std::size_t to, std::span<const paragraph_pointer> by);
    void replace(band in, std::size_t paragraph, const paragraph_pointer& by) {
        replace(in, paragraph, paragraph + 1, std::span(&by, 1));
    }

    const selection& selected() const { return selected_[place_of(edited_)]; }
    void select(const selection& wanted);         // takes the nearest existing places
    void edit(band wanted) { edited_ = wanted; }  // restores the selection of that band

    // All changes during the life of a `step` are undone together. Steps within a step are part of it. A
    // selection that belongs to the change must be set before the step ends.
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
    // Return false when there is nothing to undo or redo, or while a `step` exists. Restore the selection,
    // too.
    bool undo();
    bool redo();
    void forget_steps() { history_.clear(); }
    void end_typing() { history_.pause(); }  // the next typed letters begin a new step
    void set_undo_depth(std::size_t steps) { history_.set_depth(steps); }  // 0: limited by memory only

    // Called after each single change.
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
        std::size_t units() const;  // the size of the kept texts
    };
    using history = gui::text_history<replacements, selection>;
    static std::size_t place_of(band which) { return static_cast<std::size_t>(which); }
    void forget_selected();
    void exchange(band in, std::size_t from, const story& removed, std::span<const paragraph_pointer> added);

    contents contents_;
    text_format usual_;
    std::array<selection, all_bands.size()> selected_;  // one for each band
    band edited_ = band::body;
    history history_{20'000'000};
    int open_ = 0;  // the number of nested steps
    std::optional<history::step> current_;
};

}  // namespace rich_text

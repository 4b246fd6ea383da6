#include "objmgr/groupsource.h"
#include "objmgr/sourcetexts.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "types/typeslots.h"

namespace {

constexpr std::u16string_view blanks = u" \t";

// Reads the first line of a function's script: up to its closing parenthesis, and the classes that it throws.
class declaration_line {
  public:
    explicit declaration_line(std::u16string_view script) : script_(script) {}

    std::u16string_view read() {
        place_ = script_.find(u')');
        if (place_ == script_.npos) return {};
        std::size_t end = ++place_;
        skip_blanks();
        if (take_throws()) {
            do {
                skip_blanks();
                if (!take_name()) break;
                end = place_;
                skip_blanks();
            } while (take(u','));
        }
        return script_.substr(0, end);
    }

  private:
    char16_t unit() const { return place_ < script_.size() ? script_[place_] : u'\0'; }
    bool take(char16_t wanted) {
        if (unit() != wanted) return false;
        ++place_;
        return true;
    }
    void skip_blanks() { place_ = std::min(script_.find_first_not_of(blanks, place_), script_.size()); }

    bool take_throws() {
        constexpr std::u16string_view word = u"throws";
        if (!shr::same_name(script_.substr(place_, word.size()), word)) return false;
        place_ += word.size();
        return true;
    }

    static bool begins_name(char16_t unit) {
        return (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z') || unit == u'_' ||
               unit == u'#' || unit == u'%' || unit == u'$' || unit == u'\1' || (unit >= 128 && unit <= 255);
    }
    bool take_part() {
        if (!begins_name(unit())) return false;
        do ++place_;
        while (begins_name(unit()) || (unit() >= u'0' && unit() <= u'9') || unit() == u'-');
        return true;
    }
    // A nested class has the name of its outer class before its own: outer`nested.
    bool take_name() {
        if (!take_part()) return false;
        std::size_t end = place_;
        if (take(u'`') && !take_part()) place_ = end;
        return true;
    }

    std::u16string_view script_;
    std::size_t place_ = 0;
};

}  // namespace

void objmgr::write_forward_prototypes(COB_THIS* session, ob_group* group, ob_class_entry& record) {
    std::u16string text;
    objmgr::for_each_own_routine(record, [&text](const ob_prototype& prototype, const ob_routine* routine) {
        if (prototype.is_event() || !routine || routine->header->state != 1 || !routine->source) return true;
        std::u16string_view line = declaration_line(routine->source).read();
        if (line.empty()) return true;
        if (text.empty()) text = u"forward prototypes\r\n";
        text.append(line).append(u"\r\n");
        return true;
    });
    char16_t* copy = nullptr;
    if (!text.empty()) {
        text += u"end prototypes\r\n";
        copy = shr_heap_strdup(session->heap, text.c_str(), group->subpool);
    }
    if (record.third_text) shr_heap_free(session->heap, record.third_text);
    record.third_text = copy;
    record.third_text_length = copy ? static_cast<std::uint32_t>(text.size()) + 1 : 0;
    objmgr::set_flag(record.header->flags, ob_type_header::third_text, copy);
}

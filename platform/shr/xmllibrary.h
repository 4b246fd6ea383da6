// The library that reads XML. Every version of it has the functions that are used here.
#pragma once

#include <string_view>

#include "win/latelibrary.h"

namespace shr::xml {

inline const win::late_library& library() {
    static const win::late_library it("libxml2.so.2");
    return it;
}
#define XML(function) LATE_FUNCTION(shr::xml::library(), function)

// The parsers compare each attribute of an element with all others, and can't be stopped while they do. So
// they get a document in pieces, through `read`, and no more of it when an element has too many.
class text_in_pieces {
  public:
    // `room` is `maxatts` of the parser, which has as many `entries` for an attribute: 2 for HTML, 5 for XML.
    // XML has room for namespaces, too, with 2 entries each.
    text_in_pieces(std::string_view text, const int& room, int entries, const int* namespaces = nullptr)
        : rest_(text), room_(room), namespaces_(namespaces), most_(entries * most_attributes) {}

    static int read(void* self, char* to, int length);
    bool is_refused() const { return is_refused_; }
    bool has_more() const { return !rest_.empty(); }

  private:
    static constexpr int most_attributes = 16'000;  // 10,000 fit, since their room is doubled

    std::string_view rest_;
    const int& room_;
    const int* namespaces_;
    int most_;
    bool is_refused_ = false;
};

// How an element of HTML begins: `startElement` of the parser, which ends when the allowance does.
void begin_html_element(void* parser, const unsigned char* name, const unsigned char** attributes);

// The same for XML that a parser takes as a whole, such as an entity. In any encoding that has ASCII in it.
// What is compared is drawn from the allowance.
bool has_too_many_attributes(std::string_view xml);

// The values that a grammar lets an attribute have are compared with each other, too.
bool has_too_long_choice(std::string_view xml);

}  // namespace shr::xml

// libxml2. Every version of it has the functions that are used here.
#pragma once

#include <string_view>

#include "win/latelibrary.h"

namespace shr::xml {

inline const win::late_library& library() {
    static const win::late_library it("libxml2.so.2");
    return it;
}
#define XML(function) LATE_FUNCTION(shr::xml::library(), function)

// The parsers compare each attribute of an element with all others, and can't be stopped meanwhile. So they
// get a document in pieces, through `read`, and no more of it when an element has too many.
class text_in_pieces {
  public:
    // `room` is the parser's `maxatts`, the number of entries that it has reserved for attributes. Each
    // attribute takes `entries` of them: 2 in HTML, 5 in XML. `namespaces` is the same for the namespaces of
    // XML, with 2 entries each.
    text_in_pieces(std::string_view text, const int& room, int entries, const int* namespaces = nullptr)
        : rest_(text), room_(room), namespaces_(namespaces), most_(entries * most_attributes) {}

    static int read(void* self, char* to, int length);
    bool is_refused() const { return is_refused_; }
    bool has_more() const { return !rest_.empty(); }

  private:
    // The parser doubles its room when it is full, so this leaves enough for 10,000 attributes.
    static constexpr int most_attributes = 16'000;

    std::string_view rest_;
    const int& room_;
    const int* namespaces_;
    int most_;
    bool is_refused_ = false;
};

// Handles the beginning of an HTML element, as `startElement` of a parser. Stops the parser when the
// allowance (win/allowance.h) is used up.
void begin_html_element(void* parser, const unsigned char* name, const unsigned char** attributes);

// Whether an element has too many attributes, in XML that a parser takes as a whole, such as an entity. Works
// for any encoding that has ASCII in it. The comparisons count against the allowance.
bool has_too_many_attributes(std::string_view xml);

// Whether a grammar lists too many values for an attribute, which are compared with each other, too.
bool has_too_long_choice(std::string_view xml);

}  // namespace shr::xml

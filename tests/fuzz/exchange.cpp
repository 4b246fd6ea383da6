// Rows that come from outside. The first byte chooses the form: a state, changes, text, XML, JSON or a
// workbook.
#include "gridlet/exchange/json.h"
#include "gridlet/exchange/state.h"
#include "gridlet/exchange/text.h"
#include "gridlet/exchange/workbook.h"
#include "gridlet/exchange/xml.h"
#include "win/utf8.h"

namespace {

constexpr std::u16string_view definition =
    u"long id key\nstring{20} name\ndecimal{2} amount\ndatetime since\ndouble weight\nboolean paid\n";

// The order of the members matters: reading the definition needs mistakes, and rows needs the
// types of the finished definition.
struct receiver {
    quillon::report mistakes;
    gridlet::definition of = gridlet::read(definition, mistakes);
    gridlet::rows rows{types_of(of)};
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (!size) return 0;
    receiver to;
    // The first byte only selects, so an input of one byte gives an empty span.
    const std::span bytes(data + 1, size - 1);
    const std::string_view raw(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    std::u16string mistake;
    // The remainder maps every byte to one of six forms: 8 gives 2, which is text, and a remainder
    // of 5 goes to the workbook. The workbook takes the raw bytes, while text, XML and JSON are
    // first turned into UTF-16.
    switch (*data % 6) {
        case 0: (void)gridlet::take_rows(to.of, to.rows, std::as_bytes(bytes)); break;
        case 1: (void)gridlet::take_changes(to.of, to.rows, std::as_bytes(bytes)); break;
        case 2: (void)gridlet::read_text(to.of, to.rows, win::from_utf8(raw), {}, {}, mistake); break;
        case 3: (void)gridlet::read_xml(to.of, to.rows, win::from_utf8(raw), {}, mistake); break;
        case 4: (void)gridlet::read_json(to.of, to.rows, win::from_utf8(raw), {}, true, mistake); break;
        default: (void)gridlet::read_workbook(to.of, to.rows, raw, {}, mistake); break;
    }
    return 0;
}

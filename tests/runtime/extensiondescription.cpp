/*
 * Checks the reader of extension descriptions, which turns text with classes, forward declarations
 * and global functions into a structure, or reports the first problem. `read` and the two
 * `written` functions turn that structure back into one string, so a row of a table needs just an
 * input and an expected text. When there is a problem, its message takes the place of the
 * declarations. The last test reads in another mode, which keeps each signature as raw text
 * instead of taking it apart.
 */
#include "../../runtime/extension/description.h"

#include "app/app.h"
#include "objmgr/status.h"
#include "objmgr/systemevents.h"
#include "win/utf8.h"

namespace {

using extension::passing;
using extension::reading;

std::string written(const extension::described_argument& argument) {
    std::string text = argument.mode == passing::by_reference ? "ref "
                       : argument.mode == passing::read_only  ? "readonly "
                                                              : "";
    text += win::to_utf8(argument.type) + " " + win::to_utf8(argument.name);
    // Missing bounds mean that the argument is no array. Bounds that are there but empty mean an
    // array without limits, which is written as "[ ]".
    if (!argument.bounds) return text;
    text += "[";
    // Both ends are written even if the description gave one: "3, 2 TO 5" becomes "1:3 2:5", as a
    // single number is the upper bound and the lower one is then 1.
    for (const auto& each : *argument.bounds)
        text += " " + std::to_string(each.lower) + ":" + std::to_string(each.upper);
    return text + " ]";
}

std::string written(const extension::described_method& method) {
    std::string text = method.is_event ? "event " : "";
    text += win::to_utf8(method.type) + " " + win::to_utf8(method.name) + "(";
    // Each argument ends with a semicolon, the last one too, so f(int X) comes out as "f(int x;)"
    // and an empty list as "()".
    for (const auto& each : method.arguments) text += written(each) + ";";
    text += ")";
    // `no_index` marks a method that isn't tied to a system event.
    if (method.system_event != no_index) text += " as " + std::to_string(method.system_event);
    return text + "\n";
}

// Returns the declarations that were read, or the problem.
std::string read(std::u16string_view text) {
    extension::description found = read_description(text, reading::whole);
    // A problem hides all that was read before it, so the rows with problems needn't list any
    // declarations.
    if (!found.problem.empty()) return win::to_utf8(found.problem);
    std::string all;
    for (const auto& each : found.classes) {
        // Forward is asked first, so a forward declaration of a visual class is written as
        // "forward" and the class itself as "visual".
        all += each.is_forward ? "forward " : each.is_visual() ? "visual " : "";
        all += win::to_utf8(each.name) + " < " + win::to_utf8(each.ancestor) + "\n";
        for (const auto& method : each.methods) all += written(method);
    }
    // Global functions come after all classes, wherever they stood in the text.
    for (const auto& each : found.functions) all += "global " + written(each);
    return all;
}

struct example {
    std::u16string text;
    std::string expected;
};

void expect_all(std::span<const example> examples) {
    // The rows have no names, so a failure shows the text that was read.
    for (const example& each : examples) EXPECT_EQ(read(each.text), each.expected) << win::to_utf8(each.text);
}

TEST(ExtensionDescription, ClassesMethodsAndArguments) {
    // Looked up instead of written as a number, so the test doesn't depend on the number that this
    // event has.
    std::string pressed = std::to_string(FN_SysEvtSrch(u"ovm_lbuttondown"));
    // Names come back in lower case and keywords may be in any case. A subroutine gets the type
    // void, and an event given with a system event gets the type long. A class may have several
    // functions of one name when their arguments differ, and an array may have eight dimensions.
    const example examples[] = {
        {u"", ""},
        {u"\n\nclass N_Ext from NonVisualObject\nend class\n\n\n", "n_ext < nonvisualobject\n"},
        {u"forward\nclass a from userobject\nend forward\nclass a from userobject\nend class",
         "forward a < userobject\nvisual a < userobject\n"},
        {u"class a from b\nfunction long f()\nFUNCTION long F(int X)\n\tsubroutine s ( ref long v[] "
         u",readonly blob b)\n"
         u"event long e(any a[3, 2 TO 5])\nevent Pressed OVM_lbuttondown\nend class",
         "a < b\nlong f()\nlong f(int x;)\nvoid s(ref long v[ ];readonly blob b;)\n"
         "event long e(any a[ 1:3 2:5 ];)\nevent long pressed() as " +
             pressed + "\n"},
        {u"globalfunctions\nfunction long f()\nend globalfunctions\nglobalfunctions\nfunction c_b g(c_b "
         u"größe)\n"
         u"end globalfunctions",
         "global long f()\nglobal c_b g(c_b größe;)\n"},
        {u"class a from b\nfunction long f(long x[1,2,3,4,5,6,7,8])\nend class",
         "a < b\nlong f(long x[ 1:1 1:2 1:3 1:4 1:5 1:6 1:7 1:8 ];)\n"},
    };
    expect_all(examples);
}

// Builds the message for a word in the wrong place. Problems of another kind, such as duplicates,
// have their own wording and are written out in the rows.
std::string expecting(int line, const std::string& found, const std::string& expected) {
    return "Command syntax error at line " + std::to_string(line) + ". Found '" + found + "', expected '" +
           expected + "'\n";
}

TEST(ExtensionDescription, FirstProblemIsTold) {
    const std::string opening = "<class or globalfunctions or forward>";
    const std::u16string word(41, u'w');
    // The messages are compared letter for letter, so "EOL" and "<EOL>" are different expectations
    // and must stay as they are.
    const example examples[] = {
        {u"\n\nend class", expecting(3, "end", opening)},
        {u"  \t", expecting(1, "<EOL>", opening)},
        {u"class " + word + u" from b", expecting(1, std::string(41, 'w'), "<word>")},
        {u"class a b", expecting(1, "b", "<from>")},
        {u"class a from", expecting(1, "<EOL>", "<super class>")},
        {u"class a from b c", expecting(1, "c", "<EOL>")},
        {u"class a from b\r\nend class", expecting(1, "b\r", "<super class>")},
        {u"forward x", expecting(1, "x", "EOL")},
        {u"forward\nclass a from b c", expecting(2, "c", "<newLine>")},
        {u"forward\nforward", expecting(2, "forward", "forward")},
        {u"forward\nfunction long f()", "Found function in line:2, Not in correct status"},
        {u"forward\nend class", expecting(2, "class", "forward")},
        {u"globalfunctions\nevent long f()", "Found event in line:2, Not in correct status"},
        {u"globalfunctions\nglobalfunctions", expecting(2, "globalfunctions", "globalfunctons")},
        {u"globalfunctions\nfunction long f()\nfunction int F(int a)",
         "Duplicate global function:f in line:3\n"},
    };
    expect_all(examples);
}

// The bound 4294967297 is 2 to the power of 32 plus 1; cut to 32 bits it would pass as 1, so it
// must be refused as a number. With nine dimensions the comma after the eighth is the problem.
// Events, unlike functions, are duplicates by name alone, whatever their arguments.
TEST(ExtensionDescription, FirstProblemInAClassIsTold) {
    const example examples[] = {
        {u"class c from d", expecting(2, "class", "class")},
        {u"end", expecting(2, "<EOL>", "forward or class or globalfunctions")},
        {u"end forward", expecting(2, "forward", "class")},
        {u"end class now", expecting(2, "now", "<new line>")},
        {u"type", expecting(2, "type", "<start of command>")},
        {u"function long f", expecting(2, "<EOL>", "<(>")},
        {u"function long (", expecting(2, "<(>", "<word>")},
        {u"function long f(", expecting(2, "<EOL>", "<word>")},
        {u"function long f(long a,)", expecting(2, "<)>", "<word>")},
        {u"function long f(long a b)", expecting(2, "b", "<,or)>")},
        {u"function long f() x", expecting(2, "x", "<EOL>")},
        {u"function long f(long a[b])", expecting(2, "b", "<number>")},
        {u"function long f(long a[1 to])", expecting(2, "<]>", "<number>")},
        {u"function long f(long a[4294967297])", expecting(2, "4294967297", "<number>")},
        {u"function long f(long a[5 to 2])", expecting(2, "2", "<greater number>")},
        {u"function long f(long a[1 2])", expecting(2, "2", "<]>")},
        {u"function long f(long a[1,2,3,4,5,6,7,8,9])", expecting(2, "<,>", "<]>")},
        {u"event press ovm_nothing", "Invalid event token name:ovm_nothing in line:2\n"},
        {u"event long e()\nevent int E(long a)", "Duplicate event:e in line:3\n"},
    };
    for (const example& each : examples)
        EXPECT_EQ(read(u"class a from b\n" + each.text), each.expected) << win::to_utf8(each.text);
}

// The compiler reads these signatures, so they may have types and clauses that a description doesn't know.
TEST(ExtensionDescription, SignaturesAreKeptAsWritten) {
    extension::description found = read_description(
        u"class a from b\nfunction Decimal F(Decimal{2} X) throws Trouble\nevent Pressed "
        u"ovm_lbuttondown\nend class\n"
        u"globalfunctions\nfunction long g(long a, ...)\nend globalfunctions",
        reading::signatures);
    // Neither `Decimal{2}`, `throws` nor the three dots are a problem in this mode.
    EXPECT_EQ(found.problem, u"");
    // The sizes are asserted, not just expected, because the next lines index into these lists.
    ASSERT_EQ(found.classes.size(), 1u);
    ASSERT_EQ(found.classes[0].methods.size(), 2u);
    // The signature starts right after the keyword, so it keeps the leading space as well as the
    // upper case letters.
    EXPECT_EQ(found.classes[0].methods[0].signature, u" Decimal F(Decimal{2} X) throws Trouble");
    EXPECT_EQ(found.classes[0].methods[1].signature, u" Pressed ovm_lbuttondown");
    ASSERT_EQ(found.functions.size(), 1u);
    EXPECT_EQ(found.functions[0].signature, u" long g(long a, ...)");
}

}  // namespace

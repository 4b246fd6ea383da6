// Each type, within structures and arrays, is copied in every way that scripts have. The copy must be
// complete and share nothing with the original.
#include "script.h"

namespace {

// One kind of value, held as pieces of script text. `name` ends up in file, type and routine
// names, so it has to be unique and fit for all of them. `item` is the value a copy must keep and
// `other` is what gets written over copies; the two must differ, or a write that reached the
// original through shared memory would go unnoticed.
struct type {
    const char *name, *declared, *item, *other;
};
// Several items lose something if they pass through a narrower type on the way. -9007199254740993
// is one beyond -2^53, so a double would turn it into -9007199254740992; -70000 doesn't fit 16
// bits, and 200 is negative as a signed byte. The rows declared `any` hold values of different
// types, and their `other` has another type than the item, so a write there changes the type too.
constexpr type types[] = {
    {"texts", "string", "\"a text of some length\"", "\"\""},
    {"longs", "long", "-70000", "0"},
    {"longlongs", "longlong", "-9007199254740993", "0"},
    {"bytes", "byte", "200", "0"},
    {"chars", "char", "'x'", "'y'"},
    {"words_for_true", "boolean", "true", "false"},
    {"doubles", "double", "1e300", "0"},
    {"decimals", "decimal", "-12345678901234567890.123456789012", "0"},
    {"prices", "decimal{2}", "12.5", "0"},
    {"dates", "date", "Date(2026, 12, 30)", "Date(1900, 1, 1)"},
    {"times", "time", "Time(\"23:59:59.999999\")", "Time(\"00:00:00\")"},
    {"moments", "datetime", "DateTime(\"2026-12-30 10:00:00.25\")", "DateTime(Date(1900, 1, 1))"},
    {"blobs", "blob", "Blob(\"some bytes, more than a number has\")", "Blob(\"\")"},
    {"sides", "alignment", "alignment.right", "alignment.left"},
    {"any_texts", "any", "\"a text of some length\"", "5"},
    {"any_numbers", "any", "-12345678901234567890.123456789012", "\"\""},
    {"any_dates", "any", "Date(2026, 12, 30)", "5"},
    {"any_blobs", "any", "Blob(\"some bytes, more than a number has\")", "5"},
};

// `inner` has a value of the type, arrays of it and a null; `outer` has the same of `inner`.
constexpr char inner[] = R"(global type inner_NAME from structure
    TYPE one, list[], two[2], none
end type
)";
// `anything` and `many` hold a structure and an array inside an `any`, so a copy has to go through
// the `any` as well. `owner` is the exception: it refers to an object, and a copy must still refer
// to that same object.
constexpr char outer[] = R"(global type outer_NAME from structure
    string name
    blob{16} key
    inner_NAME one, list[], two[2]
    any anything, many
    nonvisualobject owner
end type
)";
// `keep` and `give` take and return the array by value, so the field, the argument and the result
// are each a place where a copy is due.
constexpr char keeper[] = R"(global type keeper_NAME from nonvisualobject
    outer_NAME all[], last[2]
end type

public subroutine keep (outer_NAME given[])
    all = given
end subroutine
public function outer_NAME[] give ()
    return all
end function
)";

// `look_NAME` adds a complaint to `told` for each part that is not whole, and `spoil_NAME` then
// overwrites a copy at every depth before replacing its first item. Sharing shows up in a later
// look: if `copy = all` shared `list[3]`, spoiling `copy` would change `all[1]`, and the next look
// would add "argument: list; ". So each spoiling needs a look at `all`, or at a fresh copy of it,
// after it. Rounds two and three assign over variables that are already filled, and start from the
// array that `swap_NAME` put into `all`.
constexpr char calls[] = R"(
private function inner_NAME inner_of_NAME (TYPE item)
    inner_NAME made
    made.one = item
    made.list = {item, item}
    made.two[2] = item
    SetNull(made.none)
    return made
end function
private function outer_NAME outer_of_NAME (TYPE item)
    outer_NAME made
    made.name = "NAME"
    made.key = Blob("01234567")
    made.one = inner_of_NAME(item)
    made.list[3] = made.one
    made.two[2] = made.one
    made.anything = made.one
    made.many = made.list
    made.owner = this
    return made
end function
private function boolean is_inner_NAME (inner_NAME it)
    TYPE item
    item = ITEM
    if it.one <> item or UpperBound(it.list) <> 2 or it.two[2] <> item or not IsNull(it.none) then return false
    return it.list[1] = item and it.list[2] = item
end function
private subroutine look_NAME (string way, outer_NAME it, ref string told)
    inner_NAME held, many[]
    held = it.anything
    many = it.many
    if it.name <> "NAME" or it.key <> Blob("01234567") then told += way + ": name; "
    if not is_inner_NAME(it.one) then told += way + ": structure; "
    if not is_inner_NAME(it.list[3]) then told += way + ": list; "
    if not is_inner_NAME(it.two[2]) then told += way + ": array; "
    if not is_inner_NAME(held) or not is_inner_NAME(many[3]) then told += way + ": any; "
    if it.owner <> this then told += way + ": object; "
end subroutine
private subroutine spoil_NAME (ref outer_NAME all[])
    TYPE other
    other = OTHER
    all[1].one.one = other
    all[1].one.list[2] = other
    all[1].one.two[2] = other
    all[1].list[3].one = other
    all[1].list[3].list[1] = other
    all[1].two[2].one = other
    all[1].anything = 0
    all[1].many = 0
    all[1] = outer_of_NAME(other)
end subroutine
private subroutine take_NAME (outer_NAME given[], ref string told)
    look_NAME("argument", given[1], told)
    spoil_NAME(given)
end subroutine
private subroutine swap_NAME (ref outer_NAME a[], ref outer_NAME b[])
    outer_NAME c[]
    c = a
    a = b
    b = c
end subroutine
public function string try_NAME ()
    outer_NAME all[], copy[], fixed[2], other[2], single
    keeper_NAME keeper = create keeper_NAME
    any held, helds[]
    string told
    long round
    all[1] = outer_of_NAME(ITEM)
    for round = 1 to 3
        copy = all
        look_NAME("assigned", copy[1], told)
        spoil_NAME(copy)
        take_NAME(all, told)
        single = all[1]
        look_NAME("item", single, told)
        single.one.one = OTHER
        copy = {all[1], all[1]}
        look_NAME("literal", copy[2], told)
        spoil_NAME(copy)
        fixed[2] = all[1]
        other = fixed
        look_NAME("bounded", other[2], told)
        copy = fixed
        look_NAME("without bounds", copy[2], told)
        keeper.keep(all)
        look_NAME("field", keeper.all[1], told)
        copy = keeper.give()
        look_NAME("result", copy[1], told)
        spoil_NAME(copy)
        keeper.last = fixed
        look_NAME("bounded field", keeper.last[2], told)
        spoil_NAME(keeper.all)
        held = all
        copy = held
        look_NAME("any", copy[1], told)
        spoil_NAME(copy)
        helds[1] = all[1]
        helds[2] = held
        single = helds[1]
        look_NAME("list of any", single, told)
        copy = helds[2]
        look_NAME("list in a list of any", copy[1], told)
        swap_NAME(copy, all)
        look_NAME("swapped", all[1], told)
        look_NAME("swapped back", copy[1], told)
        spoil_NAME(copy)
        look_NAME("source", all[1], told)
    end for
    return told
end function
)";

// Fills in a template: for the row `longs`, `inner_NAME` becomes `inner_longs` and `TYPE one`
// becomes `long one`. The search respects case, so the field `name` stays as it is.
std::string about(const type& each, std::string text) {
    // The words are replaced one after another, and a later word is also found in text that an
    // earlier one put in. No value in the table may therefore contain a later placeholder in
    // capitals. Going on behind the inserted text keeps a value that contains its own word from
    // being replaced forever.
    for (const auto& [word, by] :
         {std::pair("NAME", each.name), {"TYPE", each.declared}, {"ITEM", each.item}, {"OTHER", each.other}})
        for (std::size_t at = 0; (at = text.find(word, at)) != text.npos; at += std::string_view(by).size())
            text.replace(at, std::string_view(word).size(), by);
    return text;
}

}  // namespace

// The 18 rows give 54 files of structures and keepers, plus one object whose routines use them
// all.
TEST(Copies, AreWholeAndTheirOwn) {
    const temporary_folder folder;
    const std::filesystem::path source = folder.path() / "copies";
    create_directory(source);
    std::string all = "global type copies from nonvisualobject\nend type\n";
    for (const type& each : types) {
        const std::string name = each.name;
        write_file(source / ("inner_" + name + ".srs"), about(each, inner));
        write_file(source / ("outer_" + name + ".srs"), about(each, outer));
        write_file(source / ("keeper_" + name + ".sru"), about(each, keeper));
        all += about(each, calls);
    }
    // This has to wait for the end of the loop, since every row adds its routines to the same
    // object.
    write_file(source / "copies.sru", all);
    const script_program program(source);
    ASSERT_TRUE(program);
    // One compiled program serves both loops, each with a run of its own. A result is told as its
    // type and then its value, so "string " alone means that `told` stayed empty.
    for (const which_loop loop : {which_loop::translated, which_loop::exact}) {
        script_run run(program, loop);
        ASSERT_TRUE(run);
        for (const type& each : types)
            EXPECT_EQ(run.call("try_" + std::string(each.name)), "string ")
                << each.name << (loop == which_loop::exact ? " in the exact loop" : "");
    }
}

// Compiles the samples in docs/, the pages for people who write programs. Each is compiled with the entries
// that its page shows; it may use names that only the reader's program has.
#include <algorithm>
#include <map>
#include <sstream>

#include "entryprogram.h"
#include "folders.h"

namespace {

namespace fs = std::filesystem;

struct sample {
    std::string page;
    int line;
    std::string text;
};

std::vector<sample> samples_of(const fs::path& page) {
    std::vector<sample> samples;
    std::istringstream lines(read_file(page));
    std::size_t indent = 0;
    bool is_open = false;
    int number = 0;
    for (std::string line; std::getline(lines, line);) {
        ++number;
        const std::size_t blanks = std::min(line.find_first_not_of(' '), line.size());
        if (line.empty()) {
            if (is_open) samples.back().text += '\n';
        } else if (blanks < 4) {
            is_open = false;
        } else {
            if (!is_open) samples.push_back({page.filename(), number, ""}), indent = blanks;
            is_open = true;
            samples.back().text += line.substr(std::min(blanks, indent)) + '\n';
        }
    }
    return samples;
}

std::string word_behind(const std::string& text, const std::string& head) {
    const std::size_t start = text.find(head) + head.size();
    return text.substr(start, text.find_first_of(" \n(", start) - start);
}

bool begins(const std::string& text, std::initializer_list<const char*> heads) {
    return std::ranges::any_of(heads, [&](const char* head) { return text.starts_with(head); });
}

// The lines of a sample that declare something, and those that belong into a script.
struct halves {
    std::string declarations, statements;
};

halves parted(const std::string& text) {
    halves all;
    std::string* half = &all.statements;
    std::istringstream lines(text);
    bool is_new = true;
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with("//")) continue;
        if (is_new && !line.empty() && line[0] != ' ')
            half = begins(line, {"global ", "shared ", "forward ", "type ", "event ", "on ", "public ",
                                 "private ", "protected "})
                       ? &all.declarations
                       : &all.statements;
        is_new = line.empty();
        if (line.find_first_not_of(' ') != line.npos &&
            !line.substr(line.find_first_not_of(' ')).starts_with("..."))
            *half += line + '\n';
    }
    return all;
}

struct entry {
    std::string file, text;
};

// Returns the entry that the sample is, or all entries that it may be a part of.
std::vector<entry> entries_of(const std::string& text) {
    if (begins(text, {"header ", "footer ", "summary ", "gridlet "}) ||
        text.find("retrieve\n") != text.npos || text.find("retrieve (") != text.npos)
        return {{"sample.zur", text}};
    auto [declarations, statements] = parted(text);
    if (!statements.empty()) {
        if (declarations.empty())
            return {{"sample.srf", "global subroutine sample ()\n" + statements + "end subroutine\n"}};
        declarations += "subroutine sample ()\n" + statements + "end subroutine\n";
    }
    for (const char* kind : {"global type ", "global function ", "global subroutine "})
        if (declarations.find(kind) != text.npos) {
            if (kind == std::string("global type "))
                return {{word_behind(declarations, kind) + ".sru", declarations}};
            const std::string head = declarations.substr(0, declarations.find(" ("));
            return {{head.substr(head.rfind(' ') + 1) + ".srf", declarations}};
        }
    if (const std::size_t place = declarations.find(" within "); place != text.npos) {
        const std::string outer = word_behind(declarations, " within ");
        return {{outer + ".srw", "global type " + outer + " from window\nend type\n" + declarations}};
    }
    std::vector<entry> all;
    for (const char* of : {"window", "commandbutton", "olecontrol", "gridlet", "listbox", "treeview",
                           "application", "datastore", "connection", "richtextedit", "nonvisualobject"})
        all.push_back(
            {"sample.sru", std::string("global type sample from ") + of + "\nend type\n" + declarations});
    return all;
}

using entries = std::map<std::string, std::string>;

std::string messages_for(const entry& tried, entries beside) {
    temporary_folder folder;
    const fs::path program = folder.path() / "program";
    fs::create_directory(program);
    write_file(program / "samples.sra", "global type samples from application\nend type\n");
    for (const auto& [file, text] : beside)
        if (fs::path(file).stem() != fs::path(tried.file).stem()) write_file(program / file, text);
    write_file(program / tried.file, tried.text);
    test_session session;
    compiler_context* context = ob_open_compiler(session);
    ob_compile_program(session, program.u16string().c_str(),
                       (folder.path() / "program.ovl").u16string().c_str());
    // Messages about names and results that only the reader's program has.
    constexpr std::uint32_t forgiven[] = {1117, 1201, 1203, 1239, 1301, 1316, 1401, 1503, 1602};
    std::string messages;
    bool has_others = false;
    for (const compiler_message* each = context->messages; each; each = each->next) {
        const std::string text = value_texts::narrow(each->text), of = value_texts::narrow(each->entry);
        if (of != tried.file && beside.erase(of))
            has_others = true;
        else if (!std::ranges::count(forgiven, each->number) && text.find("\"...\"") == text.npos)
            messages += std::to_string(each->line) + " " + text + "\n";
    }
    ob_close_compiler(session);
    // A mistake in another declaration keeps the compiler from the scripts of this one.
    return has_others ? messages_for(tried, std::move(beside)) : messages;
}

// How samples begin that are not written in Quillon: commands, other languages, lines of definitions.
constexpr const char* foreign[] = {"#include",      "apt ",    "import ", "orvant ", "mcs ",     "dotnet ",
                                   "gdbus ",        "g++ ",    "./run",   "build/",  "package ", "{\"",
                                   "[work]",        "CORBA::", "OVClass", "struct ", "calls  ",  "class ",
                                   "public class ", "string{", "1. "};

// How samples begin that can't compile alone: the page tells the rest in words, or another file has it.
constexpr const char* excerpts[] = {
    "event clicked                              // of a button \"Attach",
    "event closequery                                   // the window has the field",
    "event saveobject                           // it is about",
    "public function int internetdata",
    "public subroutine split",
    "long sizes[]  ",
    "global type lamp from userobject",
    "type ribbon from ribbonbar",
    "type street from address`street",
    "connection kitchen = create connection",
    "corbacurrent current",
    "header city 24",
    "summary 200",
    "global type color from enumeration"};

TEST(Samples, Compile) {
    for (const fs::directory_entry& page : fs::directory_iterator(source_folder("/docs"))) {
        if (page.path().filename() == "controls.md") continue;  // it lists members and has no samples
        const std::vector<sample> samples = samples_of(page);
        entries all;
        for (const sample& each : samples)
            if (each.text.starts_with("global "))
                for (const entry& own : entries_of(each.text)) all.emplace(own.file, own.text);
        for (const sample& each : samples) {
            const auto begins_so = [&](const char* head) { return each.text.starts_with(head); };
            if (std::ranges::any_of(foreign, begins_so) || std::ranges::any_of(excerpts, begins_so)) continue;
            std::string fewest(10000, '\n');
            for (const entry& tried : entries_of(each.text)) {
                const std::string messages = messages_for(tried, all);
                if (std::ranges::count(messages, '\n') < std::ranges::count(fewest, '\n')) fewest = messages;
            }
            EXPECT_EQ(fewest, "") << each.page << ':' << each.line << '\n' << each.text;
        }
    }
}

}  // namespace

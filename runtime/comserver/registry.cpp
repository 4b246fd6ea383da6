// The registry entries of Orvant itself.
#include <string>

#include "application.h"
#include "com/publishing.h"
#include "comserver.h"
#include "win/module.h"
#include "win/registry.h"

namespace {

// `@A` stands for the id of the class and `@T` for that of its type library; %1 and %2 for the folders.
constexpr struct {
    HKEY root;
    std::u16string_view key, name, text;
} rows[] = {{HKEY_CLASSES_ROOT, u"Orvant.Application", u"", u"Orvant Automation"},
            {HKEY_CLASSES_ROOT, u"Orvant.Application\\CLSID", u"", u"@A"},
            {HKEY_CLASSES_ROOT, u"Orvant.Application\\CurVer", u"", u"Orvant.Application.19.0"},
            {HKEY_CLASSES_ROOT, u"Orvant.Application\\NotInsertable", u"", u""},
            {HKEY_CLASSES_ROOT, u"Orvant.Application.19.0", u"", u"Orvant 19.0 Automation"},
            {HKEY_CLASSES_ROOT, u"Orvant.Application.19.0\\CLSID", u"", u"@A"},
            {HKEY_CLASSES_ROOT, u"Orvant.Application.19.0\\NotInsertable", u"", u""},
            {HKEY_CLASSES_ROOT, u"CLSID\\@A", u"", u"Orvant Automation"},
            {HKEY_CLASSES_ROOT, u"CLSID\\@A\\ProgID", u"", u"Orvant.Application.19.0"},
            {HKEY_CLASSES_ROOT, u"CLSID\\@A\\VersionIndependentProgID", u"", u"Orvant.Application"},
            {HKEY_CLASSES_ROOT, u"CLSID\\@A\\InProcServer32", u"", u"%2\\vade190.dll"},
            {HKEY_CLASSES_ROOT, u"CLSID\\@A\\InProcServer32", u"ThreadingModel", u"Apartment"},
            {HKEY_CLASSES_ROOT, u"CLSID\\@A\\NotInsertable", u"", u""},
            {HKEY_CLASSES_ROOT, u"CLSID\\@A\\Programmable", u"", u""},
            {HKEY_CLASSES_ROOT, u"CLSID\\@A\\TypeLib", u"", u"@T"},
            {HKEY_CLASSES_ROOT, u"TYPELIB\\@T\\1.0", u"", u"Orvant Automation Type Library"},
            {HKEY_CLASSES_ROOT, u"TYPELIB\\@T\\1.0\\0\\Win32", u"", u"%2\\OVAEN190.TLB"},
            {HKEY_CLASSES_ROOT, u"TYPELIB\\@T\\1.0\\9\\Win32", u"", u"%2\\OVAEN190.TLB"},
            {HKEY_LOCAL_MACHINE, u"Software\\Microsoft\\Windows\\CurrentVersion\\App Paths\\OV190.EXE", u"",
             u"%1\\OV190.EXE"},
            {HKEY_CLASSES_ROOT, u".hvr", u"", u"Halvick.Report.19.0"},
            {HKEY_CLASSES_ROOT, u"Halvick.Report", u"", u"Halvick Report"},
            {HKEY_CLASSES_ROOT, u"Halvick.Report\\CurVer", u"", u"Halvick.Report.19.0"},
            {HKEY_CLASSES_ROOT, u"Halvick.Report.19.0", u"", u"Halvick Report"},
            {HKEY_CLASSES_ROOT, u"Halvick.Report.19.0\\Shell\\Open\\command", u"", u"\"%1\\LY190.EXE\" %%1"},
            {HKEY_LOCAL_MACHINE, u"Software\\Microsoft\\Windows\\CurrentVersion\\App Paths\\LY190.EXE", u"",
             u"%1\\LY190.EXE"}};
constexpr std::size_t first_of_reports = 19;

// Replaces a mark and the letter behind it by the letter's text. Before other letters, the mark is removed.
std::u16string expanded(std::u16string_view text, char16_t mark, std::u16string_view first_letter,
                        std::u16string_view first, std::u16string_view second_letter,
                        std::u16string_view second) {
    std::u16string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != mark || i + 1 == text.size()) {
            result += text[i];
            continue;
        }
        const std::u16string_view letter = text.substr(++i, 1);
        result += letter == first_letter ? first : letter == second_letter ? second : letter;
    }
    return result;
}

std::u16string with_ids(std::u16string_view text) {
    return expanded(text, u'@', u"A", com::text_of(CLSID_Application), u"T",
                    com::text_of(comserver::application_library));
}

std::u16string folder_of(const char16_t* given, HMODULE module) {
    constexpr std::size_t longest = 1023;
    std::u16string folder = given ? given : module ? win::module_path(module) : u"";
    if (!given) folder.resize(std::min(folder.find_last_of(u"\\/"), folder.size()));
    return folder.substr(0, longest);
}

}  // namespace

// A row whose key can't be made is left out.
std::int32_t OVROI_OLEUpdateRegistry(const char16_t* tools, const char16_t* runtime, HMODULE tools_module,
                                     HMODULE runtime_module, std::uint32_t for_reports) {
    if ((!tools && !tools_module) || (!runtime && !runtime_module)) return -1;
    const std::u16string first = folder_of(tools, tools_module), second = folder_of(runtime, runtime_module);
    const std::span all(rows);
    for (const auto& row : for_reports ? all.subspan(first_of_reports) : all.first(first_of_reports)) {
        const auto key = RegCreateKeyExW(row.root, with_ids(row.key));
        const std::u16string text = expanded(with_ids(row.text), u'%', u"1", first, u"2", second);
        if (key) (void)RegSetValueExW(*key, row.name, win::registry_value::of_text(text));
    }
    if (!for_reports) com::publish_classes();
    return 0;
}

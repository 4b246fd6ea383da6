/*
 * Fills in an engine_choice from the rich-text settings of the session's application object. The
 * kind is settled first, because the classes, the name and the control file follow from it.
 * Without a running application, the second control with version 1 is described.
 */
#include "enginechoice.h"

#include "objmgr/objects.h"
#include "systemtypes/base.h"

namespace {

enum engine_kind : std::uint32_t { own = 0, first_control = 1, second_control = 2 };

// Within a version, the classes differ only in their first word.
void name_classes(GUID (&classes)[5], bool is_newer) {
    constexpr std::uint32_t numbers[]{0x01, 0x09, 0x0D, 0x11, 0x08};
    constexpr GUID older{0xB89A2C00, 0x99DD, 0x11E6, {0xA5, 0xED, 0x00, 0x13, 0xD3, 0x50, 0x66, 0x7C}};
    constexpr GUID newer{0xCC801000, 0xC931, 0x11DE, {0xA4, 0xF8, 0x00, 0x13, 0xD3, 0x50, 0x66, 0x7C}};
    for (std::size_t i = 0; i < std::size(numbers); ++i) {
        classes[i] = is_newer ? newer : older;
        // For example, the newer base 0xCC801000 and the number 0x0D give 0xCC80100D.
        classes[i].Data1 += numbers[i];
    }
}

template <std::size_t size>
void write(char16_t (&to)[size], std::u16string_view text) {
    // At most size - 1 characters are copied, so the ending null always fits and a longer text is
    // cut.
    to[text.copy(to, size - 1)] = 0;
}

}  // namespace

void fnGetTextControlInfo(COB_THIS* session, rich_text::engine_choice* choice) {
    using system_type::application;
    if (!session || !choice) return;
    OB_OBJECT* const running = session->appl_object;
    std::int32_t kind = second_control, version = 0;
    if (running) {
        kind = ob_get_long_field(session, running, application::field::richtextkind);
        version = ob_get_long_field(session, running, application::field::richtextversion);
    }
    // So the second control always gets the newer classes; version 0 means the older ones only for
    // the first.
    if (kind == second_control && !version) version = 1;
    choice->kind = kind == own || kind == second_control ? static_cast<std::uint32_t>(kind) : first_control;
    GUID classes[5];
    name_classes(classes, version != 0);
    // For the own engine, the caller's classes and control file stay untouched.
    if (choice->kind != own) std::ranges::copy(classes, choice->classes);
    switch (choice->kind) {
        case own: write(choice->name, u"Rich text"); break;
        case first_control:
            write(choice->name, u"Text control, version 4");
            write(choice->control_file, u"tx4ole24.ocx");
            break;
        default:
            write(choice->name, u"Text control, version 15");
            write(choice->control_file, u"tp4ole15.ocx");
    }
    write(choice->package, u"packageExeFile");
}

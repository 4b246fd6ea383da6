// What development environments bring: a debugger of .NET and of components, and a source control. They only
// remember which calls they got.
#include "componentdebugger.h"
#include "outerdebugger.h"
#include "sourcecontrol.h"

#include <string>

#include "export.h"

namespace {

std::u16string all;

std::u16string last_part(std::u16string_view path) {
    return std::u16string(path.substr(path.rfind(u'/') + 1));
}

struct debugger final : outer_debugger {
    void application_starts(std::uint32_t process, const char16_t* folder) override {
        all += process && *folder == u'/' ? u"start; " : u"?";
    }
    void steps_in(const char16_t* assembly_file, const char16_t* class_name, const char16_t* method,
                  std::uint32_t argument_count) override {
        all += last_part(assembly_file) + u" " + class_name + u"." + method +
               static_cast<char16_t>(u'0' + argument_count) + u"; ";
    }
    void application_ends() override { all += u"end; "; }
};

struct control final : source_control {
    void saved(const char16_t* library, ob_typedef* types, std::uint32_t flag) override {
        all += types && flag == 1 ? last_part(library) + u" saved; " : u"?";
    }
    void second() override {}
    void third() override {}
    void fourth() override {}
    void fifth() override {}
    void sixth() override {}
    void release() override { all += u"released; "; }
};

}  // namespace

OV_EXPORT outer_debugger* GetExtenedDebugger(std::uintptr_t) {
    static debugger its;
    return &its;
}
OV_EXPORT source_control* CreateSourceControlInterface(std::uint32_t version) {
    static control its;
    return version == 4 ? &its : nullptr;
}
OV_EXPORT void DebugNotify(const char16_t* package, const char16_t* name, COB_THIS* session,
                           std::uint32_t instance) {
    all += std::u16string(package) + u"/" + name + (session && instance ? u" begins; " : u"?");
}
OV_EXPORT void DebugNotifyEvent(COB_THIS*, std::uint32_t, std::uint32_t is_over) {
    all += is_over ? u"over; " : u"ends; ";
}
OV_EXPORT const char16_t* what_was_told() { return all.c_str(); }

#include "memberlists.h"

#include "automation/outsidecall.h"
#include "automation/typenames.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/gui.h"
#include "shr/textview.h"

namespace automation {

namespace {

class name_box {
  public:
    name_box(HWND box, bool is_drop_down) : box_(box), is_drop_down_(is_drop_down) {
        SendMessageW(box_, is_drop_down ? CB_RESETCONTENT : LB_RESETCONTENT, 0, 0);
    }
    void add(const std::u16string& line) {
        SendMessageW(box_, is_drop_down_ ? CB_ADDSTRING : LB_ADDSTRING, 0,
                     reinterpret_cast<LPARAM>(line.c_str()));
    }
    void select_first() { SendMessageW(box_, is_drop_down_ ? CB_SETCURSEL : LB_SETCURSEL, 0, 0); }

  private:
    HWND box_;
    bool is_drop_down_;
};

struct function_deleter {
    ITypeInfo* info;
    void operator()(FUNCDESC* function) const { info->ReleaseFuncDesc(function); }
};
using owned_function = std::unique_ptr<FUNCDESC, function_deleter>;

std::vector<com::bstr> names_of(ITypeInfo& info, const FUNCDESC& function) {
    const auto count = static_cast<std::uint32_t>(std::max<int>(function.cParams, 0)) + 1;
    std::vector<BSTR> told(count);
    std::uint32_t found = 0;
    (void)info.GetNames(function.memid, told.data(), count, &found);  // without names the types stand alone
    std::vector<com::bstr> names(count);
    for (std::uint32_t i = 0; i < count; ++i) *names[i].receive() = told[i];
    return names;
}

// The line of a member, as in "Notify(string summary, REF long id)".
std::u16string line_for(ITypeInfo& info, const FUNCDESC& function) {
    constexpr std::size_t longest = 1000;
    const std::vector<com::bstr> names = names_of(info, function);
    std::u16string line(names[0].view());
    for (std::size_t i = 1; i < names.size(); ++i) {
        line += i == 1 ? u"(" : u", ";
        if (line.size() > longest) {
            line += u"...";
            break;
        }
        const ELEMDESC& parameter = function.lprgelemdescParam[i - 1];
        line += type_name(&info, parameter.tdesc, parameter.paramdesc.wParamFlags);
        if (!names[i].view().empty()) line.append(u" ").append(names[i].view());
    }
    return names.size() > 1 ? line + u")" : line;
}

bool is_asked(const FUNCDESC& function, std::uint32_t kind) {
    if (kind == 0) return function.invkind == INVOKE_FUNC;
    return kind != 2 || function.invkind == INVOKE_PROPERTYGET;
}

void add_functions(ITypeInfo& info, std::uint32_t kind, name_box& box) {
    FUNCDESC* function;
    for (std::uint32_t i = 0; SUCCEEDED(info.GetFuncDesc(i, &function)); ++i) {
        const owned_function owned(function, {&info});
        if (is_asked(*owned, kind)) box.add(line_for(info, *owned));
    }
}

void add_variables(ITypeInfo& info, name_box& box) {
    VARDESC* variable;
    for (std::uint32_t i = 0; SUCCEEDED(info.GetVarDesc(i, &variable)); ++i) {
        com::bstr name;
        const HRESULT named =
            info.GetDocumentation(variable->memid, name.receive(), nullptr, nullptr, nullptr);
        info.ReleaseVarDesc(variable);
        if (SUCCEEDED(named)) box.add(std::u16string(name.view()));
    }
}

}  // namespace

outcome list_members(dispatcher& of, const ole_members_request* request) {
    if (!of.is_connected()) return outcome::members_unavailable;
    if (!request) return outcome::no_record;
    if (!request->box) return outcome::no_list_box;
    const com::reference<IDispatch> asked(of.interface());
    (void)call_outside(nullptr, [&] {  // after a crash the list has what was told before
        com::reference<ITypeInfo> info;
        if (FAILED(asked->GetTypeInfo(0, LOCALE_SYSTEM_DEFAULT, info.receive())) || !info) return;
        name_box box(request->box, request->is_drop_down);
        add_functions(*info, request->kind, box);
        if (request->kind == 2 || request->kind == 7) add_variables(*info, box);
    });
    return outcome::ok;
}

// A name of the registry is left out when one in the list begins with it, as Shop.Order.1 does with
// Shop.Order. Names on D-Bus belong to different programs.
outcome list_class_names(HWND window, bool is_drop_down) {
    name_box box(window, is_drop_down);
    std::vector<std::u16string> registered;
    for (const com::class_entry& each : com::classes(com::class_kind::all)) {
        const std::u16string name = shr::folded(each.prog_id);
        const auto begins_so = [&](const std::u16string& other) { return other.starts_with(name); };
        if (name.empty() || (each.server != each.prog_id && std::ranges::any_of(registered, begins_so)))
            continue;
        box.add(each.prog_id);
        if (each.server != each.prog_id) registered.push_back(name);
    }
    box.select_first();
    return outcome::ok;
}

}  // namespace automation

// An extension with 8-bit texts. Two classes, one of which descends from the other.
#include <string>

#include "ovx.h"

namespace {

enum methods { code, back, ask };

class scribe final : public IOVX_ExtensionObjectA {
  public:
    OVStatus Invoke(IOV_SessionA* session, OVObject object, OVId method, OVCallInfo* call) override {
        IOV_Value* first = call->arguments->GetAt(0);
        switch (method) {
            case code: return call->result->SetLong(code_of(session->GetString(first->GetString())));
            case back: return call->result->SetString(bytes_of(first->GetLong()).c_str());
            case ask: return ask_script(session, object, *first, *call->result);
            default: return call->result->SetLong(method);
        }
    }
    void Destroy() override { delete this; }

  private:
    // Turns the bytes of a text into the digits of one number, and back.
    static std::int32_t code_of(const char* text) {
        std::int32_t all = 0;
        for (; *text; ++text) all = all << 8 | static_cast<unsigned char>(*text);
        return all;
    }
    static std::string bytes_of(std::int32_t code) {
        return code ? bytes_of(code >> 8) + static_cast<char>(code) : std::string();
    }

    // Sets the answer to that of the script, in parentheses.
    static OVStatus ask_script(IOV_SessionA* session, OVObject object, IOV_Value& question,
                               IOV_Value& answer) {
        OVClass its_class = session->GetClass(object);
        const OVId method = session->FindMatchingFunction(its_class, "Answer", ov_function, "string");
        OVCallInfo call;
        OVStatus status = session->InitCallInfo(its_class, method, &call);
        if (status != ov_ok) return status;
        call.arguments->GetAt(0)->SetString(session->GetString(question.GetString()));
        status = session->InvokeObjectFunction(object, method, &call);
        if (status == ov_ok)
            answer.SetString(("(" + std::string(session->GetString(call.result->GetString())) + ")").c_str());
        session->FreeCallInfo(&call);
        return status;
    }
};

}  // namespace

OV_EXPORT std::uint32_t OVX_GetVersion() { return 0xFFFF; }

OV_EXPORT const char* OVX_GetDescription() {
    return "class scribe from nonvisualobject\n"
           "function long code(string text)\n"
           "function string back(long code)\n"
           "function string ask(string question)\n"
           "end class\n"
           "class senior from scribe\n"
           "function long first()\n"
           "function long second()\n"
           "end class\n";
}

OV_EXPORT OVStatus OVX_CreateNonVisualObject(IOV_SessionA*, OVObject, const char* name,
                                             IOVX_ExtensionObjectA** made) {
    if (std::string_view(name) != "scribe" && std::string_view(name) != "senior") return ov_failed;
    *made = new scribe;
    return ov_ok;
}

// Proxies of extension classes, with a marshaler that writes down its calls.
#include "objmgr/extensionproxy.h"

#include <gtest/gtest.h>

#include <csignal>

#include "../runtime/testvalues.h"
#include "engine/routineexec.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "script.h"
#include "systemtypes/base.h"
#include "values/arguments.h"
#include "values/assign.h"

namespace {

class telling_marshaler final : public ob_marshaler {
  public:
    bool invoke(COB_THIS* session, const ob_marshaled_call& call) override {
        EXPECT_EQ(session->current_object, call.proxy);
        const std::u16string_view name = call.name;
        if (name == u"crash") std::raise(SIGSEGV);
        if (name == u"vanish") {
            EXPECT_EQ(call.proxy->destroy(0, 0), status::ok);
            log += "returns;";
        }
        if (name == u"change")
            ot_assign_ref_long(session, call.arguments[0].value.pointer<ot_refpak>(), 42, 0);
        std::string text = win::to_utf8(name) + "(";
        for (const expr_stack_slot& each : name == u"change" ? call.arguments.first(0) : call.arguments)
            text += (text.back() == '(' ? "" : ", ") + value_texts(session).text(each.value);
        if (call.is_posted) log += text + ");";
        value_record result = value_texts(session).make("string " + text + ")");
        ot_set_return_val(session, &result);
        return name != u"fail";
    }
    void destroy() override { log += "destroy;"; }

    std::string log;
};

class ExtensionProxies : public testing::Test {
  protected:
    OB_OBJECT_PROXY* give_proxy(script_run& run) {
        COB_THIS* session = run.session();
        std::uint16_t group_id;
        ob_class_hndl handle = ob_global_reference(session, u"worker", &group_id);
        OB_RUNTIME_CLASS* worker =
            ob_get_runtime_class(session, find_group(session, group_of(handle)), class_of(handle));
        OB_OBJECT* proxy = nullptr;
        EXPECT_EQ(OB_OBJECT_PROXY::create(session, worker, &proxy), status::ok);
        static_cast<OB_OBJECT_PROXY*>(proxy)->setNativeObject(&marshaler);
        ob_set_obinst_field(session, run.object(), ob_get_first_user_field(session, run.object()), proxy);
        marshaler.log.clear();
        return static_cast<OB_OBJECT_PROXY*>(proxy);
    }

    telling_marshaler marshaler;
    script_program program{"calls/proxied"};
};

TEST_F(ExtensionProxies, PassCallsToTheirMarshaler) {
    for (which_loop loop : {which_loop::translated, which_loop::exact}) {
        script_run run(program, loop);
        ASSERT_TRUE(run);
        give_proxy(run);
        run.run_tests();
        EXPECT_EQ(marshaler.log, "describe(long 2, string later, decimal 0.5);");
    }
}

TEST_F(ExtensionProxies, EndTheirMarshalerOnceAndNotUnderItsFeet) {
    {
        script_run run(program);
        give_proxy(run);
        run.call("drop");
        EXPECT_EQ(marshaler.log, "destroy;");

        give_proxy(run);
        run.call("vanish");
        EXPECT_EQ(marshaler.log, "returns;destroy;");
        EXPECT_EQ(run.call("has_proxy"), "boolean false");
        give_proxy(run);
    }
    EXPECT_EQ(marshaler.log, "destroy;");
}

TEST_F(ExtensionProxies, ServeNativeCallers) {
    script_run run(program);
    COB_THIS* session = run.session();
    OB_OBJECT_PROXY* proxy = give_proxy(run);
    const rt_call_target target{0, proxy, target_object, 0};
    auto slot_of = [&](const char16_t* name, value_record* arguments, std::uint32_t count) {
        std::uint16_t slot;
        EXPECT_TRUE(rtRoutineSearch(session, &target, name, arguments, count, 0, &slot));
        return slot;
    };
    value_texts texts(session);
    value_record arguments[] = {texts.make("long 1"), texts.make("string a"), texts.make("double 2")}, result;
    EXPECT_EQ(proxy->invokeStatic(nullptr, slot_of(u"describe", arguments, 3), 3, arguments, &result),
              status::ok);
    EXPECT_EQ(texts.text(result), "string describe(long 1, string a, double 2)");
    ot_free_out_node(session, &result);

    EXPECT_EQ(proxy->invokeStaticAsync(nullptr, slot_of(u"fail", nullptr, 0), 0, nullptr), status::fail);
    EXPECT_FALSE(session->pending_exception);

    value_record number = texts.make("long 1"), reference;
    rt_reference place{0, &number};
    ASSERT_TRUE(rtReferenceArgCreate(session, &reference, &place));
    EXPECT_EQ(proxy->invokeStaticAsync(nullptr, slot_of(u"change", &reference, 1), 1, &reference),
              status::fail);
    EXPECT_EQ(
        ob_get_long_field(session, session->pending_exception, system_type::runtimeerror::field::number), 73);
    EXPECT_EQ(number.as_long(), 1);
    EXPECT_EQ(session->expr_stack_top, session->expr_stack_base);
    rtReferenceArgFree(session, &reference);

    OB_OBJECT* other = proxy;
    EXPECT_EQ(proxy->clone(&other), status::not_supported);
    EXPECT_EQ(OB_OBJECT_PROXY::create(session, nullptr, &other), status::fail);
    EXPECT_EQ(proxy->getField(99, &number), status::fail);
    EXPECT_EQ(proxy->setField(0, &number), status::fail);
    EXPECT_EQ(number.as_long(), 1);
}

}  // namespace

#include "objmgr/properties.h"

#include "classbuilder.h"
#include "objmgr/editing.h"
#include "objmgr/openentry.h"

namespace {

std::string narrow(const char16_t* text) {
    return text ? std::string(text, text + std::char_traits<char16_t>::length(text)) : "-";
}

// Writes down the properties that it gets, and refuses those for which it has no room.
class noting_sink final : public OB_PROPERTY_SINK {
  public:
    explicit noting_sink(std::size_t room = 100) : room_(room) {}

    OVRESULT QueryInterface(const OVIID&, void**) override { return status::no_interface; }
    std::uint32_t AddRef() override { return 1; }
    std::uint32_t Release() override { return 1; }
    ob_status reserved() override { return status::fail; }
    ob_status addProperty(OVIString* name, OVIString* value) override {
        if (room_-- == 0) return status::not_supported;
        const char16_t *name_text, *value_text;
        name->GetString(&name_text);
        value->GetString(&value_text);
        noted += narrow(name_text) + "=" + narrow(value_text) + " ";
        return status::ok;
    }

    std::string noted;

  private:
    std::size_t room_;
};

class Properties : public testing::Test {
  protected:
    Properties() {
        base = program.add(u"w_base.win", "class w_base < window\n");
        derived = program.add(u"w_derived.win", "class w_derived < w_base\n");
        base_id = base->id;
        derived_id = derived->id;
    }
    COB_THIS* session() const { return program.session(); }
    ob_class_id main_class(const ob_group* group) const { return class_of(program.handle(group)); }
    void save(const ob_group* group) {
        EXPECT_TRUE(ob_group_save(session(), group->id, program.library.path(), nullptr));
    }

    static void add(OB_PROPERTY_LIST& to, const char16_t* name, const char16_t* value) {
        EXPECT_EQ(to.addProperty(name, value), status::ok);
    }
    void fill() {
        add(ob_create_class_properties(session(), base, main_class(base))->properties, u"a", u"of base");
        ob_class_id id = main_class(derived);
        OB_PROPERTY_LIST& own = ob_create_class_properties(session(), derived, id)->properties;
        add(own, u"a", u"first");
        add(own, u"a", u"second");
        add(own, u"A", u"");
        add(ob_create_field_properties(session(), derived, id, 70000)->properties, u"a", u"field");
        add(ob_create_routine_properties(session(), derived, id, 3)->properties, u"a", u"routine");
        add(ob_create_routine_arg_properties(session(), derived, id, 3, 1)->properties, u"a", u"argument");
        add(ob_create_routine_arg_properties(session(), derived, id, 4, 1)->properties, u"b", u"argument");
    }

    // Loads the saved properties again, and returns what all functions say about them.
    std::string answers() {
        ob_restore_group(session(), derived_id);
        ob_restore_group(session(), base_id);
        ob_group* group = find_group(session(), derived_id);
        ob_class_hndl handle = program.handle(group);
        std::string all;
        for (const char16_t* name : {u"a", u"A", u"b"}) {
            all += narrow(ob_get_class_property(session(), handle, name)) + "|";
            all += narrow(ob_get_field_property(session(), handle, 70000, name)) + "|";
            all += narrow(ob_get_routine_property(session(), handle, 3, name)) + "|";
            all += narrow(ob_get_routine_arg_property(session(), handle, 3, 1, name)) + "\n";
        }
        noting_sink sink;
        EXPECT_EQ(ob_get_class_property_set(session(), handle, &sink), 0);
        EXPECT_EQ(ob_get_field_property_set(session(), handle, 70000, &sink), 0);
        EXPECT_EQ(ob_get_routine_property_set(session(), handle, 3, &sink), 0);
        EXPECT_EQ(ob_get_routine_arg_property_set(session(), handle, 3, 1, &sink), 0);
        EXPECT_EQ(ob_get_routine_arg_property_set(session(), handle, 5, 1, &sink), 0);
        return all + sink.noted;
    }

    class_program program;
    ob_group *base, *derived;
    std::uint16_t base_id, derived_id;
};

TEST_F(Properties, AreFoundWhereTheyWerePut) {
    fill();
    save(base);
    save(derived);
    EXPECT_EQ(answers(),
              "first|field|routine|argument\n"
              "|-|-|-\n"
              "-|-|-|-\n"
              "a=of base a=first a=second A= a=field a=routine a=argument ");

    ob_class_hndl handle = program.handle(find_group(session(), derived_id));
    noting_sink narrow_sink(2);
    EXPECT_EQ(ob_get_class_property_set(session(), handle, &narrow_sink), status::not_supported);
    EXPECT_EQ(narrow_sink.noted, "a=of base a=first ");
    EXPECT_EQ(ob_get_class_property_set(session(), handle, nullptr), status::fail);
    EXPECT_EQ(ob_get_class_property_set(session(), class_handle(derived_id, no_class), &narrow_sink),
              status::fail);
}

TEST_F(Properties, OfNoneAreLookedForOnce) {
    ob_restore_group(session(), derived_id);
    ob_class_hndl handle = program.handle(find_group(session(), derived_id));
    EXPECT_EQ(ob_get_class_property(session(), handle, u"a"), nullptr);
    program.library.put(u"w_derived.prp", "late");
    EXPECT_EQ(ob_get_class_property(session(), handle, u"a"), nullptr);
    save(find_group(session(), derived_id));
    EXPECT_EQ(program.library.names(), "w_base.win w_derived.win");
}

// Damaged properties can't be extended, and saving the group leaves them as they are.
TEST_F(Properties, ThatAreDamagedStayAsTheyAre) {
    fill();
    save(derived);
    std::vector<std::byte> entry = program.library.get(u"w_derived.prp");
    entry.pop_back();
    program.library.put(u"w_derived.prp", entry);
    EXPECT_EQ(answers(), "-|-|-|-\n-|-|-|-\n-|-|-|-\n");
    ob_group* group = find_group(session(), derived_id);
    EXPECT_EQ(ob_create_class_properties(session(), group, main_class(group)), nullptr);
    save(group);
    EXPECT_EQ(program.library.get(u"w_derived.prp"), entry);
}

TEST_F(Properties, AreReadFromAnyBytesWithoutHarm) {
    fill();
    save(derived);
    const std::vector<std::byte> entry = program.library.get(u"w_derived.prp");
    auto read = [&](std::vector<std::byte> bytes) {
        bytes.shrink_to_fit();  // so that the sanitizer notices reads past the end
        session()->entry->buffer = bytes.data();
        session()->entry->size = static_cast<std::uint32_t>(bytes.size());
        session()->entry->cursor = 0;
        ob_group_properties* properties = objmgr::read_group_properties(session(), derived);
        session()->entry->buffer = nullptr;
        if (!properties) return false;
        for (const auto& each : properties->classes) each->properties.find(u"none");
        ob_free_group_property_list(properties);
        return true;
    };
    for (std::size_t size = 0; size < entry.size(); ++size)
        ASSERT_FALSE(read({entry.begin(), entry.begin() + std::ptrdiff_t(size)})) << size;
    for (std::size_t place = 0; place < entry.size(); ++place)
        for (int wrong : {0x00, 0x7F, 0x80, 0xFF}) {
            std::vector<std::byte> damaged = entry;
            damaged[place] = std::byte(wrong);
            read(damaged);
        }
    EXPECT_TRUE(read(entry));
}

}  // namespace

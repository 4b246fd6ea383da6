// Routines for tests, written in p-code.
//
//     code_session session;
//     ob_routine* routine = session.assemble("long n, long sum",
//         "next: push_local_var n / push_const_long 0 / gt_long / jumpfalse done"
//         "      push_local_var_lv sum / push_local_var n / addassign_long 0 0"
//         "      push_local_var_lv n / decr_long 0 0 / jump next"
//         "done: push_local_var sum / store_return_val 1 / return");
//     EXPECT_EQ(session.run(routine, {10}).as_long(), 55);
//
// The first variables are the parameters. "[]" behind a type makes an unbounded array, and a class of the
// group is a type. Operands are numbers, or names of variables, labels, types and classes. A constant is
// written as its value, a number or a text in quotes, or as "@" and the offset of one that is in the pool.
// Slashes and line ends are blanks. Some words stand for several opcodes: "call f" calls a function of the
// same class; "system f.N" a system function with N arguments; "invoke C.m" a method of the object below the
// arguments; "get C.f" and "set C.f" use a field of the topmost object; "new C" makes an object. A label that
// is a number begins that line of the source.
#pragma once

#include <deque>
#include <map>

#include "../../runtime/engine/opcodes.h"
#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "shr/decimal.h"
#include "testobjects.h"

// Turns the text of a routine into 16-bit code words and hangs them on the routine's pcode.
// Variables must be known before code() runs, through variables() or use_variables(), because
// operands are looked up while the instructions are read. Labels may come later than their jumps
// and are filled in at the end. Constants go to the group's pool, and code and line table to its
// subpool; session, group and routine are only borrowed and must outlive the assembler.
class assembler {
  public:
    assembler(COB_THIS* session, ob_group* group, ob_class_id class_id, ob_routine* routine)
        : session_(session), group_(group), class_id_(class_id), routine_(routine) {}

    // Takes the names of the variables that the routine has already, to give it other code.
    void use_variables() {
        // A null entry ends the loop. The position i is the variable's number, which instructions
        // take as operand.
        for (ob_index i = 0; const ob_lookup_entry* entry = routine_->locals.entry(i); ++i) {
            std::u16string_view name = routine_->locals.name(*entry);
            names_[{name.begin(), name.end()}] = i;
        }
    }

    // Reads pairs of type and name, split at blanks, so a comma has to stand directly behind the
    // name. In "long n, long sum" the second word is "n," and loses its comma. The order of the
    // pairs matters, since run() fills the first variables with the arguments.
    void variables(const std::string& text) {
        std::string type, name;
        for (std::istringstream in(text); in >> type >> name;) {
            if (name.back() == ',') name.pop_back();
            bool array = type.size() > 2 && type.ends_with("[]");
            declare(array ? type.substr(0, type.size() - 2) : type, name, array);
        }
    }

    // Works in two steps: first it collects words, labels and places of jumps, then it writes the
    // label offsets into the jumps, so that a jump can go forward. An unknown label ends the
    // method before the routine gets its code.
    void code(const std::string& text) {
        std::vector<std::string> words = split(text);
        for (std::size_t i = 0; i < words.size(); ++i) {
            // Operands never get here, because add_instruction() reports how many words it used
            // and the loop skips them.
            if (words[i].back() == ':')
                add_label(words[i].substr(0, words[i].size() - 1));
            else
                i += add_instruction(words, i);
        }
        for (const auto& [at, label] : jumps_) {
            ASSERT_TRUE(labels_.count(label)) << label;
            code_[at] = labels_[label];
        }
        // Without a numeric label the routine's line table is left as it was.
        if (!lines_.empty()) {
            auto* table = static_cast<ob_pcode_line*>(
                shr_heap_alloc(objmgr::group_heap(), lines_.size() * sizeof(ob_pcode_line), group_->subpool));
            std::ranges::copy(lines_, table);
            routine_->pcode->table = table;
            routine_->pcode->table_count = static_cast<std::uint32_t>(lines_.size());
        }
        auto* block = static_cast<std::uint16_t*>(
            shr_heap_alloc(objmgr::group_heap(), (code_.size() + 1) * 2, group_->subpool));
        std::copy(code_.begin(), code_.end(), block);
        routine_->pcode->code = block;
        routine_->pcode->code_bytes = static_cast<std::uint32_t>(code_.size() * 2);
        // Takes the number of code words as stack depth, with 1000 as the upper limit, instead of
        // following what each instruction pushes and pops.
        routine_->pcode->stack_depth = static_cast<std::uint16_t>(std::min<std::size_t>(code_.size(), 1000));
    }

    // Lists the opcodes without their operands, including those that words such as "call" stand
    // for. It steps by the operand count in opcode_table, so each instruction must have been added
    // with exactly that many words.
    std::vector<std::uint16_t> opcodes() const {
        std::vector<std::uint16_t> all;
        for (std::size_t i = 0; i < code_.size(); i += 1 + opcode_table[code_[i]].words)
            all.push_back(code_[i]);
        return all;
    }

  private:
    static std::vector<std::string> split(const std::string& text) {
        std::vector<std::string> words;
        for (std::size_t i = 0; i < text.size();) {
            if (std::isspace(static_cast<unsigned char>(text[i])) || text[i] == '/') {
                ++i;
                continue;
            }
            // A quoted text stays one word and keeps its quotes, by which constant() recognises
            // it; blanks and slashes inside do not split it. It needs a closing quote and cannot
            // contain one. Other words end at a blank, a line feed or a slash.
            std::size_t end = text[i] == '"' ? text.find('"', i + 1) + 1 : text.find_first_of(" \n/", i);
            if (end == text.npos) end = text.size();
            words.push_back(text.substr(i, end - i));
            i = end;
        }
        return words;
    }

    void add_label(const std::string& name) {
        labels_[name] = place();
        if (std::isdigit(static_cast<unsigned char>(name[0])))
            lines_.push_back({static_cast<std::uint16_t>(std::stoi(name)), place()});
    }
    // Offsets count bytes, two for each word, and have to fit in 16 bits, so the code must stay
    // below 65536 bytes.
    std::uint16_t place() const { return static_cast<std::uint16_t>(code_.size() * 2); }

    static opcode number_of(const std::string& name) {
        // Built once from opcodes.def, where each OPCODE line becomes a pair of its name as text
        // and its constant. An unknown name fails the test but yields op_noop, so the rest is
        // still assembled.
        static const std::map<std::string, opcode> numbers = {
#define OPCODE(number, name, words, taken, effect, family) {#name, op_##name},
#include "../../runtime/engine/opcodes.def"
#undef OPCODE
        };
        auto found = numbers.find(name);
        EXPECT_NE(found, numbers.end()) << name;
        return found == numbers.end() ? op_noop : found->second;
    }

    // A member written as CLASS.NAME, or as NAME for the routine's own class.
    struct member {
        ob_class_id class_id;
        ob_class_entry* record;
        std::u16string name;

        // The symbol found by name holds the position in the prototypes, which need not be the
        // order of the names. The reference points into the class record.
        const ob_prototype& prototype(COB_THIS* session) const {
            ob_index module = ob_looksym_reference(session, &record->prototype_names, name.c_str());
            EXPECT_NE(module, no_index) << std::string(name.begin(), name.end());
            return record->prototypes[record->prototype_names.entry(module)->value.as_uint()];
        }
    };
    member find_member(const std::string& text) {
        // For "C.m" the class is "C" and the name starts behind the dot. Without a dot, npos + 1
        // wraps to 0, so the whole text is the name and the class is the routine's own.
        std::size_t dot = text.find('.');
        ob_class_id class_id = dot == text.npos ? class_id_ : type_of(text.substr(0, dot));
        // A copy, because the lookup takes the address of the group pointer and could change it.
        ob_group* group = group_;
        return {class_id,
                ob_get_class_entry(session_, &group, class_id),
                {text.begin() + static_cast<std::ptrdiff_t>(dot + 1), text.end()}};
    }

    // The code must have pushed the arguments already. The count comes from the prototype and is
    // used twice, once for the call and once to pop the arguments afterwards.
    void add_call(const std::string& name) {
        const member called = find_member(name);
        const ob_prototype& callee = called.prototype(session_);
        auto count = static_cast<std::uint16_t>(callee.argument_count());
        code_.insert(code_.end(), {op_push_func_class, callee.module_index, class_id_, op_class_call,
                                   callee.slot, count, 0, op_pop_n_times, count});
    }
    void add_system_call(const std::string& text) {
        constexpr ob_class_id system_functions = 16597;
        std::size_t dot = text.find('.');
        std::u16string name(text.begin(), text.begin() + static_cast<std::ptrdiff_t>(dot));
        auto count = static_cast<std::uint16_t>(std::stoul(text.substr(dot + 1)));
        ob_group* group = session_->system_typedef_group;
        const ob_class_entry* record = ob_get_class_entry(session_, &group, system_functions);
        // Compares name and argument count together, since functions can share a name: "system
        // f.2" takes the first f with two arguments. If none fits, the test fails and no code is
        // added.
        for (std::uint32_t i = 0; i < record->ext->prototype_count; ++i) {
            const ob_prototype& each = record->prototypes[i];
            if (each.argument_count() != count || group->types->name_pool->text(each.name) != name) continue;
            code_.insert(code_.end(), {op_push_func_class, 0, system_functions, op_class_call, each.slot,
                                       count, 0, op_pop_n_times, count});
            return;
        }
        ADD_FAILURE() << text;
    }
    // The class before the dot only serves to find the prototype; the pool item holds the slot,
    // no_class and the offset of the bare method name. The object lies below the arguments and is
    // popped with them, so two arguments make three pops.
    void add_method_call(const std::string& name) {
        const member called = find_member(name);
        const ob_prototype& callee = called.prototype(session_);
        auto count = static_cast<std::uint16_t>(callee.argument_count());
        code_.push_back(op_dotfunccall);
        add_wide(add_item(callee.slot, no_class, add_text(name.substr(name.find('.') + 1))));
        code_.insert(code_.end(), {count, 0, op_pop_n_times, static_cast<std::uint16_t>(count + 1)});
    }
    // Adds the field's name to the pool first, because the item behind the opcode needs its
    // offset. That offset is split into a low and a high half, followed by the field's index. What
    // happens to the field is up to the instruction that add_macro() adds next.
    void add_field(const std::string& name) {
        member field = find_member(name);
        std::uint16_t type, index = no_index;
        ob_type_field_search(session_, group_, field.class_id, field.name.c_str(), &type, &index);
        EXPECT_NE(index, no_index) << name;
        code_.push_back(op_push_const_ref);
        std::uint32_t text = add_text(name.substr(name.find('.') + 1));
        add_wide(add_item(static_cast<std::uint16_t>(text), static_cast<std::uint16_t>(text >> 16), index));
    }
    // Packs three numbers into an 8-byte record without gaps and returns where it lies in the
    // pool.
    std::uint32_t add_item(std::uint16_t first, std::uint16_t second, std::uint32_t third) {
        struct {
            std::uint16_t first, second;
            std::uint32_t third;
        } item{first, second, third};
        return add(item);
    }
    // Returns false, with nothing added, if the name is not one of these words; add_instruction()
    // then looks it up as an opcode.
    bool add_macro(const std::string& name, const std::string& operand) {
        if (name == "call") {
            add_call(operand);
        } else if (name == "system") {
            add_system_call(operand);
        } else if (name == "invoke") {
            add_method_call(operand);
        } else if (name == "get" || name == "get_double") {
            add_field(operand);
            code_.insert(code_.end(), {name == "get" ? op_dot : op_dot_double, 0});
        } else if (name == "set") {
            add_field(operand);
            code_.insert(code_.end(), {op_dot_lv, 2});
        } else if (name == "new") {
            code_.push_back(op_create_ext_obj);
            add_wide(add_item(0xFFFF, 0, type_of(operand)));
        } else {
            return false;
        }
        return true;
    }

    // Adds an instruction, and returns how many words behind the opcode's name belong to it.
    std::size_t add_instruction(const std::vector<std::string>& words, std::size_t first) {
        // These words take exactly one operand, so the caller skips one word.
        if (first + 1 < words.size() && add_macro(words[first], words[first + 1])) return 1;
        opcode number = number_of(words[first]);
        code_.push_back(number);
        std::size_t used = 0;
        // Each letter of the operand string stands for one code word. A wide operand has two
        // letters but only one word of text, so the extra ++kind skips its second letter, and used
        // counts words of text, not of code.
        for (const char* kind = opcode_details[number].operands; *kind; ++kind) {
            std::string word = first + used + 1 < words.size() ? words[first + used + 1] : "";
            EXPECT_FALSE(word.empty()) << words[first];
            ++used;
            switch (*kind) {
                // Notes the place before the word is pushed. The fall through then adds a
                // placeholder at that place, which code() overwrites with the label's offset.
                case 'j': jumps_.emplace_back(code_.size(), word); [[fallthrough]];
                case 'v': code_.push_back(word_of(word)); break;
                case 'c': add_wide(constant(number, word)), ++kind; break;
                case 'w': add_wide(number_in(number, word)), ++kind; break;
                default: code_.push_back(word_of(word));
            }
        }
        return used;
    }

    // The low half comes first: 0x00012345 becomes 0x2345 and then 0x0001.
    void add_wide(std::uint32_t value) {
        code_.push_back(static_cast<std::uint16_t>(value));
        code_.push_back(static_cast<std::uint16_t>(value >> 16));
    }

    static std::uint32_t number_in(opcode number, const std::string& word) {
        // A float travels as its bit pattern, so 1.0 becomes 0x3F800000. Other numbers are read
        // with 64 bits and cut to 32, so both -1 and 4294967295 give 0xFFFFFFFF.
        if (number == op_push_const_float) return std::bit_cast<std::uint32_t>(std::stof(word));
        return static_cast<std::uint32_t>(std::stoll(word));
    }

    // Variables come first, so one hides a type of the same name. Numbers may be written in
    // hexadecimal, as 0x10 for 16, and -1 becomes 65535. A word that is none of these gives 0,
    // which is what a jump's label normally leaves as placeholder.
    std::uint16_t word_of(const std::string& word) {
        if (names_.count(word)) return names_[word];
        if (std::isdigit(static_cast<unsigned char>(word[0])) || word[0] == '-')
            return static_cast<std::uint16_t>(std::stol(word, nullptr, 0));
        std::uint16_t type = type_of(word);
        return type == no_index ? 0 : type;
    }

    // Returns the constant's offset in the group's pool.
    std::uint32_t constant(opcode number, const std::string& word) {
        if (word[0] == '"') {
            std::uint32_t text = add_text(word.substr(1, word.size() - 2));
            // These opcodes refer to a record with the text's offset, others to the text itself.
            bool names = number == op_push_const_ref || number == op_create;
            return names ? add(named_item{text, 0, 0}) : text;
        }
        // The number is used as it stands; unlike the constants added here, it does not get
        // group_pool_reference.
        if (word[0] == '@') return static_cast<std::uint32_t>(std::stoul(word.substr(1)));
        // The opcode, not the look of the word, decides the form: "1" is stored as a double, a
        // decimal or a 64-bit integer, depending on the instruction that reads it.
        if (number == op_push_const_double) return add(std::stod(word));
        if (number == op_push_const_dec) {
            shr_dec decimal;
            std::u16string text(word.begin(), word.end());
            shr_dec_from_string(&decimal, text.c_str());
            return add(decimal);
        }
        if (number == op_push_const_longlong) return add(std::int64_t{std::stoll(word)});
        // A record with a 16-bit number, and no name.
        return add(named_item{no_offset, word_of(word), 0});
    }
    struct named_item {
        std::uint32_t name;
        std::uint16_t index, spare;
    };
    // Stores the raw bytes of the value, so T must be a plain type without pointers or padding.
    template <typename T>
    std::uint32_t add(const T& value) {
        return group_pool_reference |
               ob_add_const_data(session_, group_->pool, &value, conpool_value64, 1, sizeof value);
    }
    // Widens the text character by character, so it should be plain ASCII. The size includes the
    // closing zero: "abc" takes 3 * 2 + 2 = 8 bytes.
    std::uint32_t add_text(const std::string& text) {
        std::u16string wide(text.begin(), text.end());
        return group_pool_reference | ob_add_const_data(session_, group_->pool, wide.c_str(), conpool_text, 1,
                                                        static_cast<std::uint32_t>(wide.size() * 2 + 2));
    }

    std::uint16_t type_of(const std::string& name) {
        std::u16string wide(name.begin(), name.end());
        // Simple types are tried before the group's classes. no_index means that the name is
        // neither, and callers have to check for it.
        std::uint16_t simple = ot_type_srch(wide.c_str());
        if (simple != no_index) return simple;
        std::uint32_t status;
        ob_class_id class_id = ob_get_local_class(session_, group_, wide.c_str(), 2, &status);
        return class_id == no_class ? no_index : class_id;
    }

    void declare(const std::string& type_name, const std::string& name, bool array) {
        std::u16string wide(name.begin(), name.end());
        std::uint16_t type = type_of(type_name);
        ASSERT_NE(type, no_index) << type_name;
        // The handle has the type in its upper 16 bits and the group's id in the lower ones.
        std::uint16_t flags = ot_flags_for_type(session_, std::uint32_t{type} << 16 | group_->id);
        // For a class the flags are set here instead: a single object variable starts as null, an
        // array does not.
        if (is_class_type(type)) flags = value_word::heap | (array ? 0 : value_flag::null);
        std::uint32_t error = 0;
        ob_arraydef unbounded{};
        ob_index index =
            array ? ob_array_declare(session_, &routine_->locals, wide.c_str(), flags | value_flag::array, 0,
                                     type, &unbounded, &error)
                  : ob_var_declare(session_, &routine_->locals, wide.c_str(), flags, 0, type, &error);
        // A failed check leaves only this method, so variables() goes on with the next pair.
        ASSERT_NE(index, no_index) << name;
        names_[name] = index;
    }

    COB_THIS* session_;
    ob_group* group_;
    ob_class_id class_id_;
    ob_routine* routine_;
    std::vector<std::uint16_t> code_;
    // The numbers differ in kind: names_ holds variable numbers, labels_ holds byte offsets in the
    // code.
    std::map<std::string, std::uint16_t> names_, labels_;
    std::vector<ob_pcode_line> lines_;
    // Each jump's operand as an index into code_, counted in words, with the label it goes to.
    std::vector<std::pair<std::size_t, std::string>> jumps_;
};

// A session that runs assembled routines, which belong to the class "node" of its group.
class code_session : public object_session {
  public:
    ob_routine* assemble(const std::string& variables, const std::string& code) {
        ob_group* holder = group;
        ob_class_entry* record = ob_get_class_entry(session, &holder, node);
        std::uint16_t id = ob_add_routine(session, record->routines, 0, 0, group->subpool);
        std::uint32_t inherited;
        ob_routine* routine = ob_fetch_routine(record, id, &inherited);
        assembler assembly(session, group, node, routine);
        // Must come before the code, which refers to the variables by name.
        assembly.variables(variables);
        assembly.code(code);
        // Returns a copy, since the routine moves when another one is added.
        return &routines_.emplace_back(*routine);
    }

    // The result stays in the session's last return record until the next call.
    value_record run(ob_routine* routine, std::initializer_list<std::int32_t> arguments = {},
                     OB_OBJECT* object = nullptr) {
        ob_group* holder = group;
        ob_class_entry* record = ob_get_class_entry(session, &holder, node);
        // The group is switched for the time of the run and put back at the end. The steps between
        // are undone in reverse order: the routine is popped before the object's instance is
        // unset.
        ob_group* outer = std::exchange(session->current_group, group);
        ob_set_curr_rtinst_and_return(session, object);
        ob_push_routine(session, routine, 0, group->id, node, 0, 1,
                        static_cast<std::uint32_t>(arguments.size()));
        std::uint32_t index = 0;
        // Works only after the routine was pushed, since that supplies the instance whose
        // variables are filled. The arguments go in as 32-bit patterns, so -1 is stored as
        // 0xFFFFFFFF, and there must not be more of them than the routine has variables.
        for (std::int32_t argument : arguments)
            session->current_routine_instance->variable(index++)->bits = static_cast<std::uint32_t>(argument);
        status = rt_execute_pcode(session, record, routine->pcode);
        ob_pop_routine(session);
        ob_unset_curr_rtinst_and_return(session);
        session->current_group = outer;
        // Without a return record the result is an empty value, so a test that expects a failure
        // should look at status.
        return session->last_return_record ? session->last_return_record->value : value_record{};
    }
    // The outcome of the latest run(), which itself returns only the value.
    ob_status status = status::ok;

  private:
    // A deque, because adding at its end leaves the earlier elements in place, so pointers from
    // assemble() stay valid as long as the session object.
    std::deque<ob_routine> routines_;
};

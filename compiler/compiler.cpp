#include "compiler.h"

#include "keepsources.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "script.h"
#include "syntax/blocks.h"
#include "syntax/parser.h"
#include "values/dynamiccalls.h"

using namespace quillon;

namespace {

// What the compiler keeps between entries.
struct own_context : compiler_context {
    explicit own_context(COB_THIS* of_session) : compiler_context{} { session = of_session; }
    ~own_context() { forget_namespaces(); }
    own_context(const own_context&) = delete;
    own_context& operator=(const own_context&) = delete;

    name_table names;
    std::deque<compiler_message> all;
    arena texts;

    void add(const char16_t* entry, std::uint32_t number, std::uint32_t line, std::u16string_view text) {
        all.push_back({nullptr, number, line, entry ? texts.keep(std::u16string_view(entry)).data() : u"",
                       texts.keep(text).data()});
        if (all.size() > 1) all[all.size() - 2].next = &all.back();
        messages = &all.front();
    }

    // Lets the object manager search the namespaces that the entry uses for types, and save the entry in its
    // own namespace.
    void enter_namespaces(const source_entry& entry) {
        forget_namespaces();
        if (entry.own_namespace) current_namespace = entry.own_namespace->c_str();
        if (!entry.used_namespaces.empty()) namespaces = shr_list_create(session->heap, 0);
        for (const name* each : entry.used_namespaces)
            if (namespaces) shr_list_append(namespaces, const_cast<char16_t*>(each->c_str()));
    }
    void forget_namespaces() {
        current_namespace = nullptr;
        if (namespaces) shr_list_destroy(std::exchange(namespaces, nullptr));
    }
};

thread_local compiler_context* current_context = nullptr;

class current_scope {
  public:
    explicit current_scope(compiler_context* context)
        : outer_(std::exchange(current_context, context)),
          outer_of_session_(std::exchange(context->session->compiler, context)),
          session_(context->session) {}
    ~current_scope() {
        current_context = outer_;
        session_->compiler = outer_of_session_;
    }
    current_scope(const current_scope&) = delete;
    current_scope& operator=(const current_scope&) = delete;

  private:
    compiler_context* outer_;
    compiler_context* outer_of_session_;
    COB_THIS* session_;
};

std::uint32_t lines_of(std::u16string_view text) {
    return static_cast<std::uint32_t>(std::count(text.begin(), text.end(), u'\n'));
}

class entry_compilation {
  public:
    entry_compilation(own_context& context, ob_group* group)
        : context_(context), unit_{context.session, group, context.names, memory_, errors_} {}

    bool run(const char16_t* const* texts, const std::uint32_t* kinds, std::uint32_t count,
             std::uint32_t pass) {
        bool with_scripts = pass != compile_declarations;
        std::uint32_t line = 1;
        for (std::uint32_t i = 0; i < count; ++i) {
            if (!texts[i]) continue;
            std::u16string_view text = texts[i];
            std::uint32_t first_line = context_.blocks ? context_.blocks[i].first_line : line;
            line += lines_of(text);
            std::size_t told = errors_.all().size();
            parser(text, first_line, context_.names, memory_, errors_)
                .parse_block(entry_, static_cast<source_block_kind>(kinds[i]), with_scripts);
            bool is_script = kinds[i] == source_event || kinds[i] == source_function;
            declarations_are_sound_ = declarations_are_sound_ && (is_script || errors_.all().size() == told);
        }
        context_.enter_namespaces(entry_);
        if (entry_.own_namespace) unit_.namespaces.push_back(entry_.own_namespace);
        unit_.namespaces.insert(unit_.namespaces.end(), entry_.used_namespaces.begin(),
                                entry_.used_namespaces.end());
        if (!has_main_type()) return tell();
        std::size_t told = errors_.all().size();
        std::vector<declared_class> classes = declare(unit_, entry_);
        // Members whose types or constants are still unknown are no failure: a later pass declares them.
        if (!with_scripts) return tell() || has_all_types();
        // Wrong declarations would cause messages in many scripts.
        if (with_scripts && declarations_are_sound_ && errors_.all().size() == told)
            compile_scripts_of(classes);
        if (errors_.is_empty()) keep_sources(unit_, entry_, classes);
        return tell();
    }

  private:
    // Whether the entry has a type of its own name, by which others find it. The group's name loses its
    // namespace for that.
    bool has_main_type() {
        const name* wanted = context_.names.find(without_namespace(unit_.group->name()));
        if (std::u16string_view(unit_.group->name()).size() != wanted->text.size()) {
            std::uint32_t plain = keep_text(unit_, unit_.group->pool, wanted->text);
            if (plain != no_offset) unit_.group->name_offset = plain;
        }
        auto is_main = [&](const type_declaration& each) { return each.word == wanted && !each.outer; };
        if (std::any_of(entry_.types.begin(), entry_.types.end(), is_main)) return true;
        errors_.add(entry_.types.empty() ? 1 : entry_.types.front().line,
                    is_name(wanted->text) ? message::main_type_missing : message::file_without_name,
                    {wanted->text});
        return false;
    }

    bool has_all_types() const {
        return std::all_of(entry_.types.begin(), entry_.types.end(), [this](const type_declaration& each) {
            return ob_type_reference(context_.session, unit_.group, each.word->c_str()) != no_class;
        });
    }

    void compile_scripts_of(std::vector<declared_class>& classes) {
        for (declared_class& each : classes) {
            name_scope scope(unit_, each.id);
            const routine head{.line = each.source->line};
            declared_script none{&head, {}, {}};
            if (!script_compiler(unit_, each, none, scope).declare_cursors()) continue;
            for (declared_script& script : each.scripts)
                if (script.source->has_body) script_compiler(unit_, each, script, scope).run();
        }
    }

    bool tell() {
        std::vector<reported> all = errors_.all();
        std::stable_sort(all.begin(), all.end(),
                         [](const reported& a, const reported& b) { return a.line < b.line; });
        // Messages name the source, not the compiled entry.
        char16_t* entry = ob_get_source_entry_name(context_.session, unit_.group->entry_name);
        for (const reported& each : all)
            context_.add(without_namespace(entry), static_cast<std::uint32_t>(each.number), each.line,
                         each.text);
        ob_free_memory(context_.session, entry);
        return all.empty();
    }

    own_context& context_;
    arena memory_;
    report errors_;
    source_entry entry_;
    unit unit_;
    bool declarations_are_sound_ = true;
};

// Evaluates an expression as if it stood in the running routine.
class evaluation {
  public:
    evaluation(own_context& context, ob_group* group, ob_class_id class_id)
        : session_(context.session),
          unit_{session_, group, context.names, memory_, errors_},
          scope_(unit_, class_id) {
        ob_group* holder = group;
        owner_.source = &type_;
        owner_.id = class_id;
        owner_.record = ob_get_class_entry(session_, &holder, class_id);
        holder = group;
        owner_.system_class = ob_get_ancestor_system_class(session_, &holder, class_id);
        script_.source = &routine_;
    }

    bool run(name_table& names, std::u16string_view text, value_record* result) {
        expression* value = parser(text, 1, names, memory_, errors_).parse_condition();
        const ob_routine_instance* running = session_->current_routine_instance;
        ob_pcode_blk* block = ob_init_pcode_blk(session_, 0, 0, session_->record_subpool);
        bool is_sound = owner_.record && block && errors_.is_empty() &&
                        script_compiler(unit_, owner_, script_, scope_)
                            .evaluate(value, running ? running->locals : nullptr, block);
        bool has_value = is_sound && ot_eval_expr(session_, unit_.group, owner_.record, block, result);
        if (block) ob_del_pcode_blk(session_, block);
        return has_value;
    }
    const report& errors() const { return errors_; }

  private:
    COB_THIS* session_;
    arena memory_;
    report errors_;
    unit unit_;
    type_declaration type_;
    routine routine_;
    declared_class owner_{};
    declared_script script_{};
    name_scope scope_;
};

}  // namespace

compiler_context* cm_create_context(COB_THIS* session) { return new own_context(session); }
void cm_free_context(compiler_context* context) { delete static_cast<own_context*>(context); }
compiler_context* cm_get_curr_this() { return current_context; }

std::uint32_t cm_src_block_compile(compiler_context* context, std::uint16_t group_id,
                                   const char16_t* const* texts, const std::uint32_t* kinds,
                                   std::uint32_t count, std::uint32_t pass) {
    if (!context) return 0;
    ob_group* group = find_group(context->session, group_id);
    if (!group) return 0;
    current_scope scope(context);
    return entry_compilation(static_cast<own_context&>(*context), group).run(texts, kinds, count, pass);
}

void _cm_compiler_error(compiler_context* context, std::uint32_t number, const char16_t* text) {
    if (!context) return;
    static_cast<own_context*>(context)->add(nullptr, number, 0,
                                            text_of(static_cast<message>(number), {text ? text : u""}));
}

void cm_add_message(compiler_context* context, const char16_t* entry, std::uint32_t line,
                    std::uint32_t number, const char16_t* text) {
    static_cast<own_context*>(context)->add(entry, number, line, text);
}

void cm_free_error_list(compiler_context* context) {
    if (!context) return;
    static_cast<own_context*>(context)->all.clear();
    context->messages = nullptr;
}

std::uint32_t cm_is_word_reserved(const compiler_context*, const char16_t* word) {
    static thread_local name_table names;
    return names.find(word)->is_reserved;
}

std::uint32_t cm_same_declarations(const char16_t* source, const char16_t* other) {
    return outline_of(source) == outline_of(other);
}

const char16_t* cm_namespace_of(compiler_context* context, const char16_t* source) {
    arena memory;
    report ignored;
    source_entry entry;
    parser(source, 1, static_cast<own_context*>(context)->names, memory, ignored)
        .parse_block(entry, source_namespaces, false);
    return entry.own_namespace ? entry.own_namespace->c_str() : nullptr;
}

source_scanner* scn_init(shr_trace_context*, shr_heap*) { return new source_scanner{}; }
void scn_free(source_scanner* scanner) {
    if (scanner) delete[] scanner->blocks;
    delete scanner;
}

std::uint32_t scn_source(source_scanner* scanner, source_reader read) {
    std::u16string text;
    while (char16_t unit = read()) text += unit;
    std::vector<ob_source_block> found = find_blocks(text);
    delete[] std::exchange(scanner->blocks, new ob_source_block[found.size()]);
    std::copy(found.begin(), found.end(), scanner->blocks);
    scanner->block_count = static_cast<std::uint32_t>(found.size());
    return !found.empty();
}

std::uint32_t cm_evaluate_expression(compiler_context* context, const char16_t* expression,
                                     value_record* result) {
    if (!context) return 0;
    auto& own = static_cast<own_context&>(*context);
    COB_THIS* session = context->session;
    ob_group* group = find_group(session, group_of(session->running_class_handle));
    if (!group) return 0;
    current_scope scope(context);
    evaluation running(own, group, class_of(session->running_class_handle));
    bool has_value = running.run(own.names, expression, result);
    for (const reported& each : running.errors().all())
        own.add(nullptr, static_cast<std::uint32_t>(each.number), 0, each.text);
    return has_value;
}

// A document is first parsed by itself, which tells whether it is well-formed and which grammar it names.
// Only for a document type is it parsed again.
//
// libxml2 has one loader of outside files for the whole process. Ours serves the threads that are checking a
// document, and passes the calls of all others to the former loader.
#include "shr/xml.h"

#include <libxml/parser.h>
#include <libxml/parserInternals.h>
#include <libxml/uri.h>
#include <libxml/xmlschemas.h>

#include <cstdio>
#include <iterator>
#include <map>
#include <memory>
#include <optional>
#include <sstream>
#include <vector>

#include "shr/schemawork.h"
#include "shr/xmllibrary.h"
#include "win/allowance.h"
#include "win/error.h"
#include "win/file.h"
#include "win/path.h"
#include "win/utf8.h"

namespace shr::xml {

namespace {

template <typename T>
using owner = std::unique_ptr<T, void (*)(T*)>;

const xmlChar* chars(const char* text) { return reinterpret_cast<const xmlChar*>(text); }

std::string uri_of(std::u16string_view path) {
    std::string uri;
    for (unsigned char each : win::native_path(path)) {
        char escaped[4];
        std::snprintf(escaped, sizeof escaped, each == '/' ? "%c" : "%%%02X", each);
        uri += escaped;
    }
    return uri;
}

// Returns nothing when the address is no file of this machine.
std::optional<std::u16string> path_of(const char* address) {
    const owner<xmlURI> uri(XML(xmlParseURI)(address), XML(xmlFreeURI));
    if (!uri) return win::from_utf8(address);
    const auto is = [](const char* part, std::string_view wanted) {
        return !part || !*part || part == wanted;
    };
    if (!is(uri->scheme, "file") || !is(uri->server, "localhost") || !uri->path) return std::nullopt;
    return win::from_utf8(uri->path);
}

std::optional<std::string> read_file(std::u16string_view path) {
    if (!win::is_plain_file(path)) return SetLastError(ERROR_FILE_NOT_FOUND), std::nullopt;
    win::file file = CreateFileW(path, GENERIC_READ, win::share_all, OPEN_EXISTING);
    if (file.size() > INT32_MAX) return SetLastError(ERROR_NOT_ENOUGH_MEMORY), std::nullopt;
    return file ? file.read_rest() : std::nullopt;
}

constexpr char of_instances[] = "http://www.w3.org/2001/XMLSchema-instance", location[] = "schemaLocation",
               plain_location[] = "noNamespaceSchemaLocation";

bool names_schema(xmlNode* element) {
    const auto has = [&](const char* name) {
        return XML(xmlHasNsProp)(element, chars(name), chars(of_instances));
    };
    return has(location) || has(plain_location);
}
bool names_schema_within(const xmlNode* element) {
    for (xmlNode* child = element->children; child; child = child->next)
        if (child->type == XML_ELEMENT_NODE && (names_schema(child) || names_schema_within(child)))
            return true;
    return false;
}

// Makes a schema that includes all schemas which the element names.
owner<xmlDoc> schema_around(xmlNode* element) {
    owner<xmlDoc> made(XML(xmlNewDoc)(chars("1.0")), XML(xmlFreeDoc));
    made->URL = XML(xmlStrdup)(element->doc->URL);
    xmlNode* const schema = XML(xmlNewNode)(nullptr, chars("schema"));
    XML(xmlDocSetRootElement)(made.get(), schema);
    schema->ns = XML(xmlNewNs)(schema, chars("http://www.w3.org/2001/XMLSchema"), nullptr);
    const auto words = [&](const char* name) {
        const owner<xmlChar> value(XML(xmlGetNsProp)(element, chars(name), chars(of_instances)),
                                   [](xmlChar* text) { (*XML(xmlFree))(text); });
        std::istringstream text(value ? reinterpret_cast<const char*>(value.get()) : "");
        return std::vector<std::string>(std::istream_iterator<std::string>(text), {});
    };
    const auto add = [&](const char* kind, const std::string& file) {
        xmlNode* const part = XML(xmlNewChild)(schema, schema->ns, chars(kind), nullptr);
        XML(xmlNewProp)(part, chars("schemaLocation"), chars(file.c_str()));
        return part;
    };
    for (const std::string& file : words(plain_location)) add("include", file);
    const std::vector<std::string> pairs = words(location);
    for (std::size_t i = 0; i + 1 < pairs.size(); i += 2)
        XML(xmlNewProp)(add("import", pairs[i + 1]), chars("namespace"), chars(pairs[i].c_str()));
    return made;
}

class checker {
  public:
    checker(std::string_view bytes, std::u16string_view path, const options& how)
        : bytes_(bytes), path_(path), how_(how) {
        static const bool is_installed = [] {
            XML(xmlInitParser)();
            other_loader_ = XML(xmlGetExternalEntityLoader)();
            XML(xmlSetExternalEntityLoader)(load);
            return true;
        }();
        (void)is_installed;
        current_ = this;
        XML(xmlSetStructuredErrorFunc)(this, note_error);
    }
    ~checker() {
        XML(xmlSetStructuredErrorFunc)(nullptr, nullptr);
        current_ = nullptr;
    }
    checker(const checker&) = delete;
    checker& operator=(const checker&) = delete;

    verdict check() {
        const win::opened_allowance opened(bytes_.size());
        if (has_too_long_choice(bytes_)) return note(too_long_grammar), mistake_;
        if (parse(0) && (how_.scheme == validation::never || validate()) && !has_missed_file_) return {};
        if (is_refused_) return mistake_;
        // An entity could carry another file into the message, and so to the author of the document.
        if (has_own_entities_ && has_read_file_)
            return {verdict::bad, u"The document is not valid.", std::u16string(path_)};
        note(u"The document can't be parsed.");
        return mistake_;
    }

  private:
    // The library can't be stopped while it compares attributes, or while it makes an automaton of a grammar.
    // So a document that would take it long is refused before.
    static void limit(xmlParserCtxt& parser) {
        parser.sax->startElementNs = begin_element;
        parser.sax->entityDecl = declare_entity;
        parser.sax->elementDecl = declare_element;
        parser.sax->attributeDecl = declare_attribute;
        parser.sax->getEntity = find_entity;
        parser.sax->getParameterEntity = find_parameter_entity;
    }

    static void refuse(void* parser, std::u16string_view reason) {
        current_->is_refused_ = true;
        current_->mistake_ = {};
        current_->note(reason);
        XML(xmlStopParser)(static_cast<xmlParserCtxt*>(parser));
    }

    // One entity may stand in many attributes, and one declaration adds attributes to many elements.
    static void begin_element(void* parser, const xmlChar* name, const xmlChar* prefix, const xmlChar* uri,
                              int namespaces, const xmlChar** spaces, int attributes, int defaulted,
                              const xmlChar** values) {
        constexpr int most = 10'000;
        if (attributes > most || namespaces > most) return refuse(parser, too_many_attributes);
        // Each name is compared with all namespaces that are open, of which each has two entries, and with
        // the other attributes, which a grammar may give to every element.
        const std::int64_t open = static_cast<xmlParserCtxt*>(parser)->nsNr / 2,
                           names = attributes + namespaces;
        const auto declared = current_->declared_.find(reinterpret_cast<const char*>(name));
        const std::int64_t others = declared == current_->declared_.end() ? 0 : declared->second.attributes;
        if (!win::allow_work(open * (1 + names) + names * names + others))
            return refuse(parser, u"The document has too many attributes and namespaces.");
        std::int64_t length = 0;
        for (int each = 0; each < attributes; ++each) length += values[each * 5 + 4] - values[each * 5 + 3];
        if (!win::allow_memory(length)) return refuse(parser, u"The attributes are too long.");
        XML(xmlSAX2StartElementNs)
        (parser, name, prefix, uri, namespaces, spaces, attributes, defaulted, values);
    }

    static void declare_entity(void* parser, const xmlChar* name, int type, const xmlChar* public_id,
                               const xmlChar* system_id, xmlChar* content) {
        const auto* const text = reinterpret_cast<const char*>(content);
        if (text && has_too_many_attributes(text)) return refuse(parser, too_many_attributes);
        if (text && has_too_long_choice(text)) return refuse(parser, too_long_grammar);
        XML(xmlSAX2EntityDecl)(parser, name, type, public_id, system_id, content);
    }

    // An entity is joined to the text before it, whose letters the library counts each time.
    static xmlEntity* find_entity(void* parser, const xmlChar* name) {
        constexpr int letters_for_unit = 100;
        const xmlNode* const open = static_cast<xmlParserCtxt*>(parser)->node;
        const xmlNode* const before = open ? open->last : nullptr;
        if (before && before->type == XML_TEXT_NODE &&
            !win::allow_work(XML(xmlStrlen)(before->content) / letters_for_unit))
            refuse(parser, u"A text has too many entities.");
        return XML(xmlSAX2GetEntity)(parser, name);
    }

    // An entity with declarations may stand in a grammar a thousand times.
    static xmlEntity* find_parameter_entity(void* parser, const xmlChar* name) {
        constexpr std::int64_t work_for_letter = 5;
        xmlEntity* const found = XML(xmlSAX2GetParameterEntity)(parser, name);
        if (found && !win::allow_work(found->length * work_for_letter)) refuse(parser, too_long_grammar);
        return found;
    }

    // The validation goes through all attributes that are declared for an element, and compares each ID with
    // those before it. It gets to see two IDs, so that it reports the second one as a mistake, but no more.
    static void declare_attribute(void* parser, const xmlChar* element, const xmlChar* name, int type,
                                  int use, const xmlChar* usual, xmlEnumeration* choice) {
        const std::string_view whole = reinterpret_cast<const char*>(element);
        declared& its = current_->declared_[std::string(whole.substr(whole.rfind(':') + 1))];
        if (!win::allow_work(++its.attributes)) refuse(parser, too_long_grammar);
        const int most_ids = current_->is_validating_ ? 2 : 1;
        if (type == XML_ATTRIBUTE_ID && ++its.ids > most_ids) return;
        XML(xmlSAX2AttributeDecl)(parser, element, name, type, use, usual, choice);
    }

    // The number of steps in the automaton is the square of the number of optional parts.
    static void declare_element(void* parser, const xmlChar* name, int type, xmlElementContent* content) {
        constexpr std::int64_t most = 500;
        const auto [parts, optional] = count_parts(content);
        if (optional > most || !win::allow_work(parts * parts + optional * optional * optional))
            return refuse(parser, too_long_grammar);
        XML(xmlSAX2ElementDecl)(parser, name, type, content);
    }

    struct counted {
        std::int64_t parts = 0, optional = 0;
    };
    static counted count_parts(const xmlElementContent* of) {
        counted all;
        // The parts of a list are linked through c2.
        for (; of; of = of->c2) {
            ++all.parts;
            all.optional += of->ocur == XML_ELEMENT_CONTENT_OPT || of->ocur == XML_ELEMENT_CONTENT_MULT;
            if (!of->c1) continue;
            const counted first = count_parts(of->c1);
            all.parts += first.parts;
            all.optional += first.optional;
        }
        return all;
    }

    bool parse(int flags) {
        document_.reset();
        declared_.clear();
        const owner<xmlParserCtxt> parser(XML(xmlNewParserCtxt)(), XML(xmlFreeParserCtxt));
        if (!parser) return false;
        limit(*parser);
        flags |= XML_PARSE_NONET | XML_PARSE_NOENT | XML_PARSE_BIG_LINES |
                 (path_.empty() ? XML_PARSE_IGNORE_ENC : 0);
        text_in_pieces text(bytes_, parser->maxatts, 5, &parser->nsMax);
        document_.reset(XML(xmlCtxtReadIO)(parser.get(), text.read, nullptr, &text,
                                           path_.empty() ? nullptr : uri_of(path_).c_str(), nullptr, flags));
        if (text.is_refused()) refuse(parser.get(), too_many_attributes);
        if (is_refused_) return false;
        // libxml2 takes a zero character behind the root for the end.
        if (document_ && parser->input && (text.has_more() || parser->input->cur < parser->input->end)) {
            note(u"Extra content at the end of the document", nullptr, parser->input->line,
                 parser->input->col);
            return false;
        }
        return document_ && (parser->nsWellFormed || !how_.checks_namespaces) &&
               (parser->valid || !(flags & XML_PARSE_DTDVALID));
    }

    bool validate() {
        const xmlDtd* type = document_->intSubset;
        has_own_entities_ = type && (type->entities || type->pentities);
        is_validating_ = true;
        mistake_ = {};
        if (how_.uses_schemas && names_schema(XML(xmlDocGetRootElement)(document_.get()))) {
            if (type && !parse(XML_PARSE_DTDLOAD | XML_PARSE_DTDATTR)) return false;
            // libxml2 leaves out a broken schema, and then finds every document valid. So fits() checks
            // mistake_, too.
            return fits(nullptr) || (has_many_keys_ && fits_known_schema());
        }
        if (type) return parse(XML_PARSE_DTDLOAD | XML_PARSE_DTDVALID);
        if (how_.scheme == validation::always) note(u"The document names no grammar to validate it with.");
        return how_.scheme != validation::always;
    }

    // Null stands for the schemas that the document names.
    bool fits(xmlSchema* schema) {
        const owner<xmlSchemaValidCtxt> validator(XML(xmlSchemaNewValidCtxt)(schema),
                                                  XML(xmlSchemaFreeValidCtxt));
        return validator && XML(xmlSchemaValidateDoc)(validator.get(), document_.get()) == 0 &&
               mistake_.kind == verdict::good;
    }

    // libxml2 compares each key with all others, unless it knows the schema before it begins.
    bool fits_known_schema() {
        xmlNode* const root = XML(xmlDocGetRootElement)(document_.get());
        if (names_schema_within(root)) return false;
        mistake_ = {};
        has_missed_file_ = false;
        knows_schema_ = true;
        const owner<xmlDoc> text = schema_around(root);
        const owner<xmlSchemaParserCtxt> parser(XML(xmlSchemaNewDocParserCtxt)(text.get()),
                                                XML(xmlSchemaFreeParserCtxt));
        const owner<xmlSchema> schema(XML(xmlSchemaParse)(parser.get()), XML(xmlSchemaFree));
        return schema && fits(schema.get());
    }

    // Only the first mistake is kept.
    void note(std::u16string_view message, const char* file = nullptr, int line = 0, int column = 0) {
        if (mistake_.kind != verdict::good) return;
        mistake_ = {verdict::bad, std::u16string(message), std::u16string(path_), line, column};
        if (file) mistake_.location = path_of(file).value_or(u"");
    }

    static void note_error(void* self, xmlError* error) {
        auto& that = *static_cast<checker*>(self);
        if (that.is_silent_) return;
        const bool counts = error->domain == XML_FROM_NAMESPACE
                                ? that.how_.checks_namespaces
                                : error->level == XML_ERR_FATAL || that.is_validating_;
        if (!counts || error->level == XML_ERR_WARNING || !error->message) return;
        const std::string_view message = error->message;
        that.note(win::from_utf8(message.substr(0, message.find_last_not_of('\n') + 1)), error->file,
                  error->line, error->int2);
    }

    // Decides whether libxml2 may use a file. A schema is first parsed here, with all its entities, to
    // estimate the work that it makes. Mistakes in other files are not reported.
    bool may_use(std::string_view file, const char* address) {
        if (has_too_many_attributes(file)) return note(too_many_attributes), false;
        if (has_too_long_choice(file)) return note(too_long_grammar), false;
        if (std::exchange(is_silent_, true)) return true;
        const owner<xmlParserCtxt> parser(XML(xmlNewParserCtxt)(), XML(xmlFreeParserCtxt));
        limit(*parser);
        const owner<xmlDoc> read(
            XML(xmlCtxtReadMemory)(parser.get(), file.data(), static_cast<int>(file.size()), address, nullptr,
                                   XML_PARSE_NONET | XML_PARSE_NOENT),
            XML(xmlFreeDoc));
        is_silent_ = false;
        const xmlNode* const schema = XML(xmlDocGetRootElement)(read.get());
        if (!schema || std::string_view("schema") != reinterpret_cast<const char*>(schema->name))
            return !is_refused_;
        const std::int64_t types = work_of_schema(schema),
                           keys = work_of_keys(schema, XML(xmlDocGetRootElement)(document_.get()),
                                               win::work_left(), !knows_schema_);
        if (!win::allow_work(types)) return note(too_long_grammar), false;
        has_many_keys_ = !win::allow_work(keys);
        return !has_many_keys_ || (note(u"The document has too many keys to compare."), false);
    }

    // Until the document is validated, outside entities are empty.
    std::optional<std::string> fetch(const char* address) {
        if (!is_validating_) return "";
        const std::optional<std::u16string> path = how_.may_read_files ? path_of(address) : std::nullopt;
        std::optional<std::string> bytes = path ? read_file(*path) : std::nullopt;
        if (bytes) win::add_to_allowance(bytes->size());
        if (bytes && !may_use(*bytes, address)) bytes.reset();
        (bytes ? has_read_file_ : has_missed_file_) = true;
        if (!bytes) note(u"\"" + path.value_or(win::from_utf8(address)) + u"\" can't be read.");
        return bytes;
    }

    static xmlParserInput* load(const char* address, const char* public_id, xmlParserCtxt* parser) {
        if (!current_) return other_loader_(address, public_id, parser);
        const std::optional<std::string> bytes = current_->fetch(address ? address : "");
        if (!bytes || !parser) return nullptr;
        limit(*parser);  // `parser` may also be one for schemas
        // Files declare their own encoding; the declaration of the text itself has been read before.
        parser->options &= ~XML_PARSE_IGNORE_ENC;
        xmlParserInputBuffer* buffer = XML(xmlParserInputBufferCreateMem)(
            bytes->data(), static_cast<int>(bytes->size()), XML_CHAR_ENCODING_NONE);
        xmlParserInput* input =
            buffer ? XML(xmlNewIOInputStream)(parser, buffer, XML_CHAR_ENCODING_NONE) : nullptr;
        if (input) input->filename = reinterpret_cast<const char*>(XML(xmlStrdup)(chars(address)));
        return input;
    }

    static constexpr std::u16string_view too_many_attributes = u"An element has too many attributes.";
    static constexpr std::u16string_view too_long_grammar = u"The grammar of an element is too long.";
    static inline thread_local checker* current_ = nullptr;
    static inline xmlExternalEntityLoader other_loader_ = nullptr;

    std::string_view bytes_;
    std::u16string_view path_;  // empty for a text
    options how_;
    struct declared {
        std::int64_t attributes = 0;
        int ids = 0;
    };
    std::map<std::string, declared, std::less<>> declared_;  // by the element's name
    owner<xmlDoc> document_{nullptr, XML(xmlFreeDoc)};
    verdict mistake_;
    bool is_silent_ = false, is_refused_ = false, is_validating_ = false, has_own_entities_ = false,
         has_read_file_ = false, has_missed_file_ = false, has_many_keys_ = false, knows_schema_ = false;
};

}  // namespace

verdict check_file(std::u16string_view path, const options& how) {
    if (!library()) return {verdict::no_parser};
    const std::optional<std::string> bytes =
        how.may_read_files ? read_file(path) : (SetLastError(ERROR_ACCESS_DENIED), std::nullopt);
    if (!bytes) return {verdict::bad, win::error_text(GetLastError()), std::u16string(path)};
    return checker(*bytes, path, how).check();
}

verdict check_text(std::u16string_view text, const options& how) {
    if (!library()) return {verdict::no_parser};
    return checker(win::to_utf8(text), {}, how).check();
}

}  // namespace shr::xml

#include "mailrecords.h"

#include "sysfunc/objectfields.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/services.h"
#include "values/assign.h"

namespace services {

namespace {

using shr::mail::recipient_class;
using sysfunc::object_fields;
using message_field = system_type::mailmessage::field;
using recipient_field = system_type::mailrecipient::field;
using attachment_field = system_type::mailattachment::field;
using kind = system_type::mailrecipientkind::item;

struct kind_row {
    std::int16_t kind;
    recipient_class of_layer;
};
constexpr kind_row kinds[]{{kind::mailto, recipient_class::to},
                           {kind::mailcc, recipient_class::copy},
                           {kind::mailbcc, recipient_class::blind_copy},
                           {kind::mailoriginator, recipient_class::originator}};

// Returns the structures in an array field, in their order.
std::vector<OB_OBJECT*> structures_in(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    std::uint32_t count = 0;
    ob_array* const array = ob_get_array_field(session, object, field, &count);
    std::vector<OB_OBJECT*> found;
    for (std::uint32_t i = 0; i < count; ++i)
        if (const value_record* item = array_item(array, i); holds_object(*item) && !item->is_null())
            found.push_back(item->pointer<OB_OBJECT>());
    return found;
}

// Fills an array field with new structures, one for each value.
template <class Value>
void put_structures(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, std::span<const Value> values,
                    void (*put)(COB_THIS*, OB_OBJECT*, const Value&)) {
    ob_array* const array =
        sysfunc::renew_items(session, object, field, static_cast<std::uint32_t>(values.size()));
    for (std::uint32_t i = 0; array && i < values.size(); ++i)
        if (const value_record* item = array_item(array, i); holds_object(*item) && !item->is_null())
            put(session, item->pointer<OB_OBJECT>(), values[i]);
}

void put_attachment(COB_THIS* session, OB_OBJECT* structure, const shr::mail::attachment& file) {
    const object_fields fields(session, structure);
    fields.set_text(attachment_field::pathname, file.path);
    fields.set_text(attachment_field::filename, file.name);
}

}  // namespace

shr::mail::recipient recipient_in(COB_THIS* session, OB_OBJECT* structure) {
    const object_fields fields(session, structure);
    const auto* const known =
        std::ranges::find(kinds, fields.int_number(recipient_field::kind), &kind_row::kind);
    return {known == std::end(kinds) ? recipient_class::to : known->of_layer,
            std::u16string(fields.text(recipient_field::name)),
            std::u16string(fields.text(recipient_field::address)),
            std::string(fields.blob(recipient_field::entryid))};
}

void put_recipient(COB_THIS* session, OB_OBJECT* structure, const shr::mail::recipient& recipient) {
    const object_fields fields(session, structure);
    const auto* const known = std::ranges::find(kinds, recipient.kind, &kind_row::of_layer);
    ob_set_int_field(session, structure, recipient_field::kind, known->kind);
    fields.set_text(recipient_field::name, recipient.name);
    fields.set_text(recipient_field::address, recipient.address);
    fields.set_blob(recipient_field::entryid, recipient.contact);
}

shr::mail::message message_in(COB_THIS* session, OB_OBJECT* structure) {
    const object_fields fields(session, structure);
    shr::mail::message made;
    made.wants_receipt = fields.int_number(message_field::receiptrequested) != 0;
    made.subject = fields.text(message_field::subject);
    made.text = fields.text(message_field::notetext);
    made.type = fields.text(message_field::messagetype);
    made.conversation = fields.text(message_field::conversationid);
    for (OB_OBJECT* each : structures_in(session, structure, message_field::recipients))
        made.recipients.push_back(recipient_in(session, each));
    for (OB_OBJECT* each : structures_in(session, structure, message_field::attachments)) {
        const object_fields file(session, each);
        made.files.push_back({std::u16string(file.text(attachment_field::pathname)),
                              std::u16string(file.text(attachment_field::filename))});
    }
    return made;
}

void put_recipients(COB_THIS* session, OB_OBJECT* message, std::span<const shr::mail::recipient> recipients) {
    put_structures(session, message, message_field::recipients, recipients, put_recipient);
}

void put_message(COB_THIS* session, OB_OBJECT* structure, const shr::mail::message& message) {
    const object_fields fields(session, structure);
    const std::pair<std::uint32_t, bool> marks[]{{message_field::receiptrequested, message.wants_receipt},
                                                 {message_field::sent, message.is_sent},
                                                 {message_field::unread, message.is_unread}};
    for (const auto& [field, is_set] : marks) ob_set_int_field(session, structure, field, is_set);
    fields.set_text(message_field::subject, message.subject);
    fields.set_text(message_field::notetext, message.text);
    fields.set_text(message_field::messagetype, message.type);
    fields.set_text(message_field::datereceived, message.date);
    fields.set_text(message_field::conversationid, message.conversation);
    std::vector<shr::mail::recipient> people{message.originator};
    people.insert(people.end(), message.recipients.begin(), message.recipients.end());
    put_recipients(session, structure, people);
    put_structures(session, structure, message_field::attachments, std::span(message.files), put_attachment);
}

void set_texts(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
               std::span<const std::u16string> texts) {
    ob_array* const array =
        sysfunc::renew_items(session, object, field, static_cast<std::uint32_t>(texts.size()));
    for (std::uint32_t i = 0; array && i < texts.size(); ++i) {
        value_record text{reinterpret_cast<std::uint64_t>(sysfunc::copy_text(session, texts[i])),
                          value_word::heap, type_string};
        ot_set_lvalue(session, no_index, array_item(array, i), &text, 0);
    }
}

}  // namespace services

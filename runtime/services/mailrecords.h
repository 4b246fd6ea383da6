// Converts the structures in which scripts hold messages, recipients and attachments to those of shr/mail.h,
// and back.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "objmgr/objects.h"
#include "shr/mail.h"

namespace services {

shr::mail::message message_in(COB_THIS* session, OB_OBJECT* structure);
shr::mail::recipient recipient_in(COB_THIS* session, OB_OBJECT* structure);

// The originator becomes the first recipient.
void put_message(COB_THIS* session, OB_OBJECT* structure, const shr::mail::message& message);
void put_recipients(COB_THIS* session, OB_OBJECT* message, std::span<const shr::mail::recipient> recipients);
void put_recipient(COB_THIS* session, OB_OBJECT* structure, const shr::mail::recipient& recipient);

// Fills a field that is an array of texts.
void set_texts(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
               std::span<const std::u16string> texts);

}  // namespace services

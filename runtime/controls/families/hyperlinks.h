// Texts and pictures that are hyperlinks, with their attribute `hyperlinkaddress`.
#pragma once

#include "app/records/controldata.h"

// Must get each message to the link. Shows the address in the help line while the pointer is over the link,
// and tells screen readers that it is one.
void tell_address(FN_CTLDATA& link, std::uint32_t message, WPARAM wparam);
// Opens the address after a click, when the event `clicked` has run.
void open_address(FN_CTLDATA& link);

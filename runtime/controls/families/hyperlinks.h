// What texts and pictures that are hyperlinks do with their attribute `hyperlinkaddress`.
#pragma once

#include "app/records/controldata.h"

// For each message to the link: the help line shows the address while the pointer is over it, and screen
// readers are told what it is.
void tell_address(FN_CTLDATA& link, std::uint32_t message, WPARAM wparam);
// After a click, once the script has run.
void open_address(FN_CTLDATA& link);

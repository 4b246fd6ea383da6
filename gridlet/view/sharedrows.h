// Documents that show the rows of Gridlets in their fields (richtext.h).
#pragma once

namespace gridlet {

// Whether this thread has such documents.
bool has_documents();
void documents_look_again();

}  // namespace gridlet

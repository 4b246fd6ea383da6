// Documents that show rows of Gridlets in their fields (richtext.h).
#pragma once

namespace gridlet {

// Whether this thread has any such documents. They look again after rows, items or the current row may have
// changed.
bool has_documents();
void documents_look_again();

}  // namespace gridlet

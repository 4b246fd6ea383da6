// Functions that always return the same, as the system has no such feature. Scripts can't control the input
// method of the desktop. Gridlets can't read web services, are no HTML forms and give hosts no result sets.
#include "sysfunc/arguments.h"
#include "systemtypes/ole.h"

#define OV_ALWAYS(name, result) \
    OV_EXPORT std::uint32_t name(COB_THIS* session, std::uint32_t) { return sysfunc::result; }

OV_ALWAYS(fnIMEGetMode, give_int(session, -1))
OV_ALWAYS(fnIMESetMode, give_int(session, -1))
OV_ALWAYS(fnIMEGetCompositionText, give_text(session, {}))
OV_ALWAYS(fnSetIMEModeProp, give_int(session, 0))
OV_ALWAYS(fnGetIMEModeProp, give_int(session, -1))

// Scripts can't set texts or pictures in the panes of a status bar. They lay controls on them instead.
OV_ALWAYS(fnStatusBarGetPaneText, give_long(session, -1))
OV_ALWAYS(fnStatusBarSetPaneText, give_long(session, -1))
OV_ALWAYS(fnStatusBarGetPanePicture, give_long(session, -1))
OV_ALWAYS(fnStatusBarSetPanePicture, give_long(session, -1))

// User objects of foreign libraries aren't supported.
OV_ALWAYS(fnVBXAddItem, give_int(session, -1))
OV_ALWAYS(fnVBXInsertItem, give_int(session, -1))
OV_ALWAYS(fnVBXDeleteItem, give_int(session, -1))
OV_ALWAYS(fnEventParmDouble, give_int(session, -1))
OV_ALWAYS(fnEventParmString, give_int(session, -1))

// Views can't be bound to data sources.
OV_ALWAYS(fnLVDataSource, give_int(session, -1))
OV_ALWAYS(fnTVReexpandItem, give_int(session, -1))
OV_ALWAYS(fnTVDataSource1, give_int(session, -1))
OV_ALWAYS(fnTVDataSource2, give_int(session, -1))

OV_ALWAYS(fnSetWSObject, give_int(session, -1))
OV_ALWAYS(fngtSetHTMLAction, give_int(session, -1))
OV_ALWAYS(fnGenerateResultSet, give_int(session, -1))
OV_ALWAYS(fnGetAdoConnection, give_null(session, system_type::oleobject::id))
OV_ALWAYS(fnSetAdoConnection, give_boolean(session, false))

// Functions whose answer is always the same. The input method of the desktop works in every edit, and is not
// asked or led by scripts. There is no ink, so its controls fail and have nothing.
// Gridlets have no columns of ink or OLE objects, and no web services to read from.
#include "sysfunc/arguments.h"
#include "systemtypes.h"

namespace {

constexpr value_record item_0(std::uint16_t enumeration) {
    return {0, value_word::inline16 | value_flag::enumerated, enumeration};
}

}  // namespace

#define OV_ALWAYS(name, result) \
    OV_EXPORT std::uint32_t name(COB_THIS* session, std::uint32_t) { return sysfunc::result; }

OV_ALWAYS(fnIMEGetMode, give_int(session, -1))
OV_ALWAYS(fnIMESetMode, give_int(session, -1))
OV_ALWAYS(fnIMEGetCompositionText, give_text(session, {}))
OV_ALWAYS(fnSetIMEModeProp, give_int(session, 0))
OV_ALWAYS(fnGetIMEModeProp, give_int(session, -1))

OV_ALWAYS(fnInkEditClear, give_int(session, -1))
OV_ALWAYS(fnInkEditCopy, give_int(session, -1))
OV_ALWAYS(fnInkEditCut, give_int(session, -1))
OV_ALWAYS(fnInkEditPaste, give_int(session, -1))
OV_ALWAYS(fnInkEditRecognizeText, give_int(session, -1))
OV_ALWAYS(fnInkEditPosition, give_int(session, -1))
OV_ALWAYS(fnInkEditSelectedLength, give_int(session, -1))
OV_ALWAYS(fnInkEditSelectedText, give_text(session, {}))
OV_ALWAYS(fnInkEditReplaceText, give_int(session, -1))
OV_ALWAYS(fnInkEditSelectText, give_long(session, 0))
OV_ALWAYS(fnInkEditGetStatus, give(session, item_0(system_type::inkeditstatus::id)))
OV_ALWAYS(fnInkEditGetModified, give_boolean(session, false))
OV_EXPORT std::uint32_t fnInkEditSetModified(COB_THIS*, std::uint32_t) { return 1; }

OV_ALWAYS(fnInkPictureLoadInk, give_int(session, -1))
OV_ALWAYS(fnInkPictureLoadInkBlob, give_int(session, -1))
OV_ALWAYS(fnInkPictureLoadPicture, give_int(session, -1))
OV_ALWAYS(fnInkPictureLoadPictureBlob, give_int(session, -1))
OV_ALWAYS(fnInkPictureSave, give_int(session, -1))
OV_ALWAYS(fnInkPictureSaveBlob, give_int(session, -1))
OV_ALWAYS(fnInkPictureSaveInk, give_int(session, -1))
OV_ALWAYS(fnInkPictureSaveInkBlob, give_int(session, -1))
OV_ALWAYS(fnInkPictureResetInk, give_int(session, -1))
OV_ALWAYS(fnInkPictureResetPicture, give_int(session, -1))
OV_ALWAYS(fnInkPictureGetStatus, give(session, item_0(system_type::inkpicturestatus::id)))
OV_ALWAYS(fnInkPictureGetPictureFilename, give_text(session, {}))
OV_ALWAYS(fnInkPictureGetInkFilename, give_text(session, {}))

// Only the first pane of a status bar has a text, and none a picture.
OV_ALWAYS(fnStatusBarGetPaneText, give_long(session, -1))
OV_ALWAYS(fnStatusBarSetPaneText, give_long(session, -1))
OV_ALWAYS(fnStatusBarGetPanePicture, give_long(session, -1))
OV_ALWAYS(fnStatusBarSetPanePicture, give_long(session, -1))

// User objects of other libraries are not there.
OV_ALWAYS(fnVBXAddItem, give_int(session, -1))
OV_ALWAYS(fnVBXInsertItem, give_int(session, -1))
OV_ALWAYS(fnVBXDeleteItem, give_int(session, -1))
OV_ALWAYS(fnEventParmDouble, give_int(session, -1))
OV_ALWAYS(fnEventParmString, give_int(session, -1))

// Data sources of views are not bound to any method but these.
OV_ALWAYS(fnLVDataSource, give_int(session, -1))
OV_ALWAYS(fnTVReexpandItem, give_int(session, -1))
OV_ALWAYS(fnTVDataSource1, give_int(session, -1))
OV_ALWAYS(fnTVDataSource2, give_int(session, -1))

OV_ALWAYS(fnSetWSObject, give_int(session, -1))
OV_ALWAYS(fnResetInk, give_int(session, -1))
OV_ALWAYS(fnSaveInk, give_int(session, -1))
OV_ALWAYS(fnSaveInkBlob, give_int(session, -1))
OV_ALWAYS(fnSaveInkPicture, give_int(session, -1))
OV_ALWAYS(fngtOleActivate, give_int(session, -1))
OV_ALWAYS(fngtSetHTMLAction, give_int(session, -1))
OV_ALWAYS(fnGenerateResultSet, give_int(session, -1))
OV_ALWAYS(fngtSetCultureFormat, give_int(session, 0))
OV_ALWAYS(fnGetAdoConnection, give_null(session, system_type::oleobject::id))
OV_ALWAYS(fnSetAdoConnection, give_boolean(session, false))

global type document from window
    title = "Document"
    width = 1500, height = 900
    menuname = "m_document"
end type

type text from multilineedit within document
    x = 40, y = 40, width = 1200, height = 600
    text = "Dear customer,"
end type

global type tooled from form
    title = "Tooled"
    height = 3800
    menuname = "m_tools"
end type

global type pane from window
    title = "Pane"
    width = 900, height = 600
    menuname = "m_tools"
end type

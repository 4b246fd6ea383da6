global type listed from window
    title = "Listed"
    width = 900, height = 400
    menuname = "m_listed"
end type

global type victim from window
    title = "Victim"
    width = 1900, height = 1000
    menuname = "m_victim"
    long way
end type

public subroutine end_in (string what)
    m_victim menus = menuobject
    if IsValid(menus) then
        case what + String(way)
            when "opening1", "choosing2", "pointing3"
                Close(this)
            when "opening4", "choosing5"
                destroy menus
            when "pointing6"
                destroy menus.file
            when "choosing7"
                menuname = ""
            when "opening8"
                destroy menus.file.save
        end case
    end if
end subroutine

event open
    way = message.doubleparm
end event

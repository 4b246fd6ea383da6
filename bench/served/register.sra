global type register from application
end type

event open
    oleobject orvant
    orvant = create oleobject
    orvant.newobject("Orvant.Application")
    orvant.librarylist = "echo.ovd"
    orvant.generateregfile("{1D5A2C1E-6E0B-4B51-9A5C-0E6D3B7F2A10}", "echo", "Bench.Echo", 1, 0, "An echo", "echo.reg")
end event

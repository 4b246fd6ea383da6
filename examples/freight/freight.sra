// A delivery note. A class in C#, Delivery.cs, computes what it costs; docs/dotnet.md tells more.
//
//     mcs -target:library examples/freight/Delivery.cs
//     ./run examples/freight
global type freight from application
end type

event open
    dotnetassembly classes
    dotnetobject costs
    note it
    classes = create dotnetassembly
    costs = create dotnetobject
    if classes.LoadWithDotNetFramework("Delivery.dll") = 1 then classes.CreateInstance("Delivery", costs)
    if classes.errortext <> "" then
        MessageBox("Delivery", classes.errortext)
        message.longparm = 1
        return
    end if
    OpenWithParm(it, costs)
end event

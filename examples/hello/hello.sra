// Greets whom the command line names: ./run examples/hello Ada
global type hello from application
end type

event open
    string name = "world"
    if commandline <> "" then name = commandline
    MessageBox("Hello", "Hello, " + name + "!")
end event

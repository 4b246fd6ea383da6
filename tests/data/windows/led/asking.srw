global type asking from noting
    title = "Asking"
    windowtype = windowresponse
end type

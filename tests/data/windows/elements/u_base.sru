global type u_base from userobject
    width = 800, height = 300
end type

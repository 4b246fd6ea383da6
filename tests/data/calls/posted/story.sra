global type story from application
end type

global string so_far

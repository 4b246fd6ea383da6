// Its global variables are there for each object of its classes.
global type booking from application
end type

global type settings from application
end type

global constant decimal{2} vat = 0.19
global constant long pages = 3

global type ticker from timing
end type

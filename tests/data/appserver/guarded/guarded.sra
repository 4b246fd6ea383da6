global type guarded from common
end type

global type too_poor from invalid
    decimal{2} lacking
end type

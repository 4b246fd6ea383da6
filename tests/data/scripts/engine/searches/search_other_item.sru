global type search_other_item from search_item
    string remark
end type

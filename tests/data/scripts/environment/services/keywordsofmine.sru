global type keywordsofmine from service
end type

on keywordsofmine.create
    call super::create
    status = 7
end on

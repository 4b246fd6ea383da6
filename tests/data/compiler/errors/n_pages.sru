// A part of a part has no name of its own in its window.
global type n_pages from window
end type

event open
    list.Reset()                //! list stands in another part: write pages.first.list
    pages.first.list.Reset()
end event

type pages from tab within n_pages
end type

type first from userobject within pages
end type

type list from listbox within first
end type

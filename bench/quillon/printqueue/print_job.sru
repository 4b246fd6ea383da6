global type print_job from nonvisualobject
    string owner
    int pages
    boolean urgent
    long since
end type

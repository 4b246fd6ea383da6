global type form from window
    title = "Dates"
    width = 2900, height = 1900
    string wrong
    long changes, fields
end type

public subroutine is (string what, any got, any wanted)
    if String(got) = String(wanted) then return
    wrong = wrong + what + " gives " + String(got) + ", not " + String(wanted) + "; "
end subroutine

public subroutine calendars ()
    date first, last, nothing
    is("settoday", month.settoday(Date("2024-05-22")), 0)
    is("gettoday", month.gettoday(), Date("2024-05-22"))
    is("setselecteddate", month.setselecteddate(Date("2024-05-14")), 0)
    is("the event", changes, 1)
    is("the same day", month.setselecteddate(Date("2024-05-14")), 0)
    is("no further event", changes, 1)
    is("getselecteddate", month.getselecteddate(first), 0)
    is("the day", first, Date("2024-05-14"))
    is("getselectedrange of a day", month.getselectedrange(first, last), -1)
    is("setselectedrange", month.setselectedrange(Date("2024-05-18"), Date("2024-05-16")), 0)
    is("in order", month.getselectedrange(first, last), 0)
    is("start", first, Date("2024-05-16"))
    is("end", last, Date("2024-05-18"))
    is("getselecteddate of a range", month.getselecteddate(first), -1)
    is("too many days", month.setselectedrange(Date("2024-05-01"), Date("2024-05-31")), -1)
    SetNull(nothing)
    is("null", month.setselecteddate(nothing), -2)
    is("bold", month.setbolddate(Date("2024-05-09"), true), 0)
    is("bold", month.setbolddate(Date("2020-01-24"), true, bolddatemonthly), 0)
    is("bold", month.setbolddate(Date("2020-05-29"), true, bolddateyearly), 0)
    is("bold", month.setbolddate(Date("2020-06-28"), true, bolddateyearly), 0)
    is("no limits", month.getdatelimits(first, last), -1)
    is("setdatelimits", month.setdatelimits(Date("2024-12-31"), Date("2024-01-01")), 0)
    is("getdatelimits", month.getdatelimits(first, last), 0)
    is("the first", first, Date("2024-01-01"))
    is("beyond", month.setselecteddate(Date("2025-01-01")), -1)
    is("getdisplayrange", month.getdisplayrange(first, last, 1), 1)
    is("until", last, Date("2024-05-31"))
    is("months in part", month.getdisplayrange(first, last), 3)
    is("from", first, Date("2024-04-01"))
end subroutine

public subroutine pickers ()
    datetime moment, noon = DateTime(Date("2024-02-29"), Time("12:00:00"))
    date day
    time hour, no_time
    date no_day
    is("now", Abs(DaysAfter(Date(started.value), Today())) < 2, true)
    is("setvalue", picker.setvalue(DateTime(Date("2024-02-29"), Time("10:20:30"))), 1)
    is("its attribute", picker.value, DateTime(Date("2024-02-29"), Time("10:20:30")))
    is("its text", picker.gettext(), "2024-02-29")
    is("getvalue", picker.getvalue(moment), 1)
    is("the value", moment, picker.value)
    is("getvalue", picker.getvalue(day, hour), 1)
    is("day", day, Date("2024-02-29"))
    is("hour", hour, Time("10:20:30"))
    SetNull(no_time)
    SetNull(no_day)
    is("the day alone", picker.setvalue(Date("2024-03-01"), no_time), 1)
    is("getdate", picker.getdate(), Date("2024-03-01"))
    is("the time alone", picker.setvalue(no_day, Time("07:00:00")), 1)
    is("gettime", picker.gettime(), Time("07:00:00"))
    is("neither", picker.setvalue(no_day, no_time), -2)
    is("getcalendar", picker.getcalendar(), 0)
    is("settoday", picker.settoday(Date("2024-03-08")), 0)
    is("gettoday", picker.gettoday(), Date("2024-03-08"))

    picker.transparency = 150
    is("no more than all", picker.transparency, 100)
    picker.transparency = 0
    picker.calendarfontweight = 0
    is("the usual weight", picker.calendarfontweight, 400)

    picker.minimumdate = noon
    is("a whole day", picker.minimumdate, DateTime(Date("2024-02-29"), Time("00:00:00")))
    picker.maximumdate = DateTime(Date("2020-01-01"), Time("00:00:00"))
    is("a limit beyond the other", Date(picker.maximumdate), Date("2124-02-29"))
    is("before the first", picker.setvalue(DateTime(Date("2024-02-28"), Time("00:00:00"))), -2)
    is("it stays", picker.getdate(), Date("2024-03-01"))
    picker.value = DateTime(Date("2000-01-01"), Time("08:00:00"))
    is("the nearest day", picker.value, DateTime(Date("2024-02-29"), Time("08:00:00")))
    picker.format = datecustom
    picker.customformat = "dd.MM.yyyy HH:mm"
    is("its mask", picker.gettext(), "29.02.2024 08:00")
end subroutine

event open
    calendars()
    pickers()
    found.text = "Wrong:" + wrong
end event

type found from commandbutton within form
    x = 30, y = 1500, width = 2500
end type

type month from monthcalendar within form
    x = 30, y = 30
    maximumselectioncount = 7
end type

event datechanged
    changes++
    if changes = 1 then is("while it runs", this.setselecteddate(Date("2000-01-01")), 0)
end event

type picker from datepicker within form
    x = 1300, y = 30
    allowediting = true
end type

event valuechanged
    found.text = "Value " + String(dtm) + " " + String(this.value = dtm)
end event

event userstring
    if userstr = "leap" then dtm = DateTime(Date("2028-02-29"), Time("09:00:00"))
    if userstr = "never" then flag = 1
end event

type started from datepicker within form
    x = 1300, y = 160
    format = datelong
end type

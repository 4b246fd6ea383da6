global type form from window
    title = "Tellers"
    width = 2600, height = 1400
    string ran, failed
end type

event open
    told.text = level.object.Raise() + ";" + ran
    boolean quiet = level.object.Report()
    oleobject part = level.object.Part()
    part.Fail()
    string text
    blob picture
    int results = level.getdata(13, text)
    results = results * 10 + level.getdata("image/png", picture)
    results = results * 10 + level.setdata(13, "set")
    seen.text = String(quiet) + " " + failed + " " + String(results) + " " + text + " " + level.object.Text
    noted.text = String(Len(picture) > 0) + " " + String(level.Drag(dragbegin)) + " " + String(level.alignment = left)
    noted.text = noted.text + " " + level.object.Around("name") + " " + level.object.Around("visible") + " " + level.object.Manners()
    try
        level.object.Fail()
    catch (runtimeerror problem)
        seen.text = seen.text + " thrown " + level.object.Text
    end try
end event

type level from olecustomcontrol within form
    x = 40, y = 200, width = 1200, height = 200
    entryname = "Test.Teller"
    alignment = justify
end type

event externalexception
    failed = failed + description + ","
    action = exceptionsubstitutereturnvalue
    result = true
end event

@EVENTS@

type told from statictext within form
    x = 40, y = 500, width = 1200, height = 100
end type

type seen from statictext within form
    x = 40, y = 620, width = 1200, height = 100
end type

type noted from statictext within form
    x = 40, y = 740, width = 1200, height = 100
end type

global type form from window
    title = "Graphs"
    width = 2400, height = 1300
end type

type orders from graph within form
    x = 40, y = 40, width = 2000, height = 900
    title = "Orders by month"
    backcolor = 16777215
    legend = 2
end type

type change from commandbutton within form
    text = "Change"
    x = 40, y = 980
end type

// Both are read when they change.
event clicked
    orders.valueaxis = create graxis
    orders.valueaxis.title = "Amount"
    orders.valueaxis.maximum = 2.5
    orders.valueaxis.labelattributes = create grdispattr
    orders.valueaxis.labelattributes.format = "0.00 M"
    orders.valueaxis.labelattributes.textcolor = 255
    orders.categoryaxis = create graxis
    orders.categoryaxis.title = "Month"
    orders.seriesaxis = create graxis
    orders.seriesaxis.title = "Cities"
end event

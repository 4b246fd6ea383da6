global type helpdesk from application
end type

type ticket from structure
    long id
    date opened
    int priority
    string status
    long effort
end type

event open
    ticket tickets[]
    long i, next_id = 1, closed = 0, waited = 0, k, chosen
    date today
    today = Date("2026-01-01")
    for i = 1 to 40
        tickets[i] = new_ticket(next_id, today)
        next_id++
    end for
    for i = 1 to 150000
        if Mod(i, 20) = 0 then today = RelativeDate(today, 1)
        chosen = 0
        for k = 1 to UpperBound(tickets)
            if tickets[k].status = "open" then
                if chosen = 0 then
                    chosen = k
                elseif tickets[k].priority > tickets[chosen].priority then
                    chosen = k
                end if
            end if
        end for
        tickets[chosen].effort --
        if tickets[chosen].effort <= 0 then
            tickets[chosen].status = "closed"
            waited += DaysAfter(tickets[chosen].opened, today)
            closed++
            tickets[chosen] = new_ticket(next_id, today)
            next_id++
        end if
    end for
    MessageBox("", String(closed) + " " + String(waited) + " " + String(next_id))
end event

function ticket new_ticket (long id, date today)
    ticket t
    t.id = id
    t.opened = today
    t.priority = Mod(id * 7, 11)
    t.status = "open"
    t.effort = Mod(id, 5) + 1
    return t
end function

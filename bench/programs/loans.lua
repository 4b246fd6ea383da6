-- The desk of a library: books go out and come back, late ones cost money, and letters remind people.
local DAY = 86400
local open_loans, today = {}, os.time{year = 2025, month = 1, day = 2, hour = 12}
local fines, letter, letters, number = 0, nil, 0, 0
for day = 1, 6000 do
    today = today + DAY
    if os.date("!%w", today) ~= "0" then
        for i = 1, 8 do
            number = number + 1
            open_loans[#open_loans + 1] = {book = "Book " .. number * 7 % 500, reader = "Reader " .. number * 3 % 80, due = today + 14 * DAY, back = today + (number * 11 % 24 + 1) * DAY}
        end
        local still = {}
        for _, l in ipairs(open_loans) do
            if l.back <= today then
                local late = (today - l.due) // DAY
                if late > 0 then fines = fines + late * 0.25 end
            else
                if l.due == today then
                    letter = os.date("!%a, ", today) .. tonumber(os.date("!%d", today)) .. os.date("! %b %Y", today) .. ": dear " .. l.reader .. ", please bring back " .. l.book .. "\n"
                    letters = letters + #letter
                end
                still[#still + 1] = l
            end
        end
        open_loans = still
    end
end
io.write(letter, #open_loans, string.format(" are out, fines %.2f, letters %d\n", fines, letters))

-- Finds the open items that the payments of a bank statement are for, by the number in their text.
local function money(cents)
    local s = string.format("%d.%02d", cents // 100, cents % 100)
    local n
    repeat s, n = s:gsub("^(%d+)(%d%d%d)", "%1,%2") until n == 0
    return s
end
local items, words = {}, {"invoice ", "re. ", "order 12 / ", "thanks for no. ", "RE-"}
local list = {}
for i = 1, 2000 do
    local item = {amount = i * 7919 % 90000, rest = 0, settled = false}
    items[tostring(1000000 + i * 17)] = item
    list[i] = item
end
local exact, partial, over, lost, credit = 0, 0, 0, 0, 0
for i = 1, 250000 do
    local place = i * 13 % 2100 + 1
    local purpose = words[i % 5 + 1] .. 1000000 + place * 17 .. " of " .. i % 28 + 1 .. "/11"
    local paid = place * 7919 % 90000
    if i % 4 == 0 then paid = (paid + 1) // 2 end
    local item = items[purpose:match("%d%d%d%d%d%d%d") or ""]
    if not item then
        lost = lost + 1
        credit = credit + paid
    elseif item.amount == paid then
        exact = exact + 1
        item.settled = true
    elseif item.amount > paid then
        partial = partial + 1
        item.rest = item.rest + item.amount - paid
    else
        over = over + 1
    end
end
local rest, settled = 0, 0
for _, item in ipairs(list) do
    rest = rest + item.rest
    if item.settled then settled = settled + 1 end
end
print("exact " .. exact .. " partial " .. partial .. " over " .. over .. " lost " .. lost)
print("settled " .. settled .. " rest " .. money(rest) .. " credit " .. money(credit))

-- Keeps the marks of pupils, works out means and ranks, and draws how the marks are spread.
local pupils, letters, text = {}, 0, nil
for i = 1, 120 do
    local marks = {}
    for j = 1, 8 do marks[j] = (i * 31 + j * j * 7) % 6 + 1 end
    pupils[i] = {name = string.format("Pupil %03d", i), marks = marks}
end
for round = 1, 900 do
    local spread = {0, 0, 0, 0, 0, 0}
    for i, p in ipairs(pupils) do
        p.marks[round % 8 + 1] = i * round % 6 + 1
        local sum = 0
        for _, mark in ipairs(p.marks) do
            sum = sum + mark
            spread[mark] = spread[mark] + 1
        end
        p.mean = sum / 8
    end
    for i = 2, #pupils do
        local held, j = pupils[i], i - 1
        while j > 0 do
            local p = pupils[j]
            if p.mean < held.mean or (p.mean == held.mean and p.name <= held.name) then break end
            pupils[j + 1] = p
            j = j - 1
        end
        pupils[j + 1] = held
    end
    local t = {}
    for j = 1, 6 do t[j] = j .. " " .. ("#"):rep(spread[j] // 5) .. " " .. spread[j] .. "\n" end
    for i = 1, 10 do t[#t + 1] = string.format("%02d. %s %.3f\n", i, pupils[i].name, pupils[i].mean) end
    text = table.concat(t)
    letters = letters + #text
end
io.write(text, letters, "\n")

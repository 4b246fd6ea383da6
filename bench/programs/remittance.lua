-- Amounts in cents.
local function money(cents)
  local s = string.format("%d.%02d", cents // 100, cents % 100)
  local n
  repeat s, n = s:gsub("^(%d+)(%d%d%d)", "%1,%2") until n == 0
  return s
end
local function reference(purpose)
  local run = 0
  for i = 1, #purpose do
    local letter = purpose:sub(i, i)
    if letter >= "0" and letter <= "9" then
      run = run + 1
      if run == 7 then return purpose:sub(i - 6, i) end
    else
      run = 0
    end
  end
  return ""
end
local function find(items, number)
  local low, high = 1, #items
  while low <= high do
    local middle = (low + high) // 2
    if items[middle].number == number then return middle end
    if items[middle].number < number then low = middle + 1 else high = middle - 1 end
  end
  return 0
end
local items, words = {}, {"invoice ", "re. ", "order 12 / ", "thanks for no. ", "RE-"}
for i = 1, 2000 do
  items[i] = {number = tostring(1000000 + i * 17), amount = i * 7919 % 90000, rest = 0, settled = false}
end
local exact, partial, over, lost, credit = 0, 0, 0, 0, 0
for i = 1, 250000 do
  local place = i * 13 % 2100 + 1
  local purpose = words[i % 5 + 1] .. 1000000 + place * 17 .. " of " .. i % 28 + 1 .. "/11"
  local paid = place * 7919 % 90000
  if i % 4 == 0 then paid = (paid + 1) // 2 end
  place = find(items, reference(purpose))
  if place == 0 then
    lost = lost + 1
    credit = credit + paid
  elseif items[place].amount == paid then
    exact = exact + 1
    items[place].settled = true
  elseif items[place].amount > paid then
    partial = partial + 1
    items[place].rest = items[place].rest + items[place].amount - paid
  else
    over = over + 1
  end
end
local rest, settled = 0, 0
for i = 1, #items do
  rest = rest + items[i].rest
  if items[i].settled then settled = settled + 1 end
end
print("exact " .. exact .. " partial " .. partial .. " over " .. over .. " lost " .. lost)
print("settled " .. settled .. " rest " .. money(rest) .. " credit " .. money(credit))

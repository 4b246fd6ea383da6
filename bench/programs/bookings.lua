local function read_booking(i)
  local made = {kind = "", amount = 0, day = 0}
  local which = i % 4
  if which == 0 then made.kind = "rent"
  elseif which == 1 then made.kind = "sale"
  elseif which == 2 then made.kind = "wage"
  else made.kind = "other" end
  made.amount = i * 37 % 1000
  made.day = i % 365 + 1
  return made
end
local sums, total = {}, 0
for i = 1, 12 do sums[i] = 0 end
for i = 1, 400000 do
  local one = read_booking(i)
  local month = (one.day - 1) // 31 + 1
  if one.kind == "sale" then sums[month] = sums[month] + one.amount
  elseif one.kind == "rent" or one.kind == "wage" then sums[month] = sums[month] - one.amount end
end
for i = 1, 12 do total = total + sums[i] * i end
print(total)

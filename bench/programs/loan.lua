local function months(debt, rate, interest)
  local count = 0
  while debt > 0 and count < 600 do
    debt = debt + math.floor(debt * interest / 12 + 0.5) - rate
    count = count + 1
  end
  return count
end
local total = 0
for i = 1, 30000 do total = total + months((10000 + i) * 100, 15000, 0.045) end
print(total)

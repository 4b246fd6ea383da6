local function price(weight, zone, express)
  local amount
  if weight <= 1 then amount = 4.5
  elseif weight <= 5 then amount = 7
  else amount = 7 + math.ceil(weight - 5) * 0.8 end
  if zone > 2 then amount = amount * 1.5 end
  if express then amount = amount + 10 end
  return math.floor(amount * 100 + 0.5) / 100
end
local total = 0
for i = 1, 1000000 do total = total + price(i % 300 / 10, i % 4, i % 5 == 0) end
print(math.floor(total))

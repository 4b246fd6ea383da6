local function mean(values)
  local total = 0
  for i = 1, #values do total = total + values[i] end
  return total / #values
end
local function deviation(values)
  local centre, total = mean(values), 0
  for i = 1, #values do total = total + (values[i] - centre) ^ 2 end
  return math.sqrt(total / #values)
end
local values, total = {}, 0
for i = 1, 10000 do values[i] = i * 37 % 1009 / 8 end
for r = 1, 1000 do
  values[r] = values[r] + 1
  total = total + deviation(values)
end
print(math.floor(total))

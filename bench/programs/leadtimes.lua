local classes, sum, seed = {}, 0, 77
for i = 1, 10 do classes[i] = 0 end
for week = 1, 160 do
  local hours = {}
  for i = 1, 1500 do
    seed = (seed * 171 + 11213) % 53125
    hours[i] = seed / 1000 + week % 4
  end
  table.sort(hours)
  sum = sum + hours[750] + hours[1425]
  for _, h in ipairs(hours) do
    local place = math.min(10, h // 6 + 1)
    classes[place] = classes[place] + 1
  end
end
print(string.format("median and 95%%: %.4f", sum / 160))
for i = 1, 10, 3 do print(i .. ": " .. classes[i]) end

local list = {}
for r = 1, 600 do
  for i = 1, 100 do
    list[i] = {name = "article " .. (i * 37 + r) % 101, supplier = "supplier " .. i % 7, turnover = (i * 7919 + r) % 1000, orders = i}
  end
  local n = #list
  for i = 1, n - 1 do
    for j = 1, n - i do
      if list[j].turnover < list[j + 1].turnover then list[j], list[j + 1] = list[j + 1], list[j] end
    end
  end
end
for i = 1, 3 do print(string.format("%s %.2f", list[i].name, list[i].turnover / 10)) end

local list
for r = 1, 600 do
  list = {}
  for i = 1, 100 do
    list[i] = {name = "article " .. (i * 37 + r) % 101, supplier = "supplier " .. i % 7,
      turnover = (i * 7919 + r) % 1000, orders = i}
  end
  table.sort(list, function(a, b) return a.turnover > b.turnover end)
end
for i = 1, 3 do print(string.format("%s %.2f", list[i].name, list[i].turnover / 10)) end

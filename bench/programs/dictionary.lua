local sales, months, names, month_names = {}, {}, {}, 0
local function add(name, amount)
  if not sales[name] then
    names[#names + 1] = name
    sales[name] = 0
  end
  sales[name] = sales[name] + amount
end
for i = 1, 300000 do
  local article = "article " .. i * 577 % 997
  local customer = string.format("C%03d", i * 31 % 211)
  add(article, i % 90 + 1)
  add(customer, i % 90 + 1)
  local key = customer .. "/" .. i % 12 + 1
  if not months[key] then
    months[key] = 0
    month_names = month_names + 1
  end
  months[key] = months[key] + 1
end
print("names " .. #names .. " and " .. month_names)
print("article 4: " .. (sales["article 4"] or 0))
print("C007: " .. (sales["C007"] or 0))
print("C007 in may: " .. (months["C007/5"] or 0))
local place = {}
for i, n in ipairs(names) do place[n] = i end
table.sort(names, function(a, b)
  if sales[a] ~= sales[b] then return sales[a] > sales[b] end
  return place[a] < place[b]
end)
for i = 1, 5 do print(i .. ". " .. names[i] .. " " .. sales[names[i]]) end

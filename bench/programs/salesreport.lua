local totals = {}
local function add_sale(region, month, amount)
  local key = region .. month
  local t = totals[key]
  if not t then
    t = {region = region, month = month, count = 0, amount = 0}
    totals[key] = t
  end
  t.count = t.count + 1
  t.amount = t.amount + amount
end
local function money(cents)
  local s, n = string.format("%.2f", cents / 100)
  repeat s, n = s:gsub("^(%d+)(%d%d%d)", "%1,%2") until n == 0
  return s
end
local regions = {"north", "south", "east", "west"}
for i = 1, 300000 do add_sale(regions[i // 7 % 4 + 1], i * 5 % 12 + 1, i * 31 % 9973) end
local list, sum = {}, 0
for _, t in pairs(totals) do list[#list + 1] = t end
table.sort(list, function(a, b) return a.amount > b.amount end)
for i, t in ipairs(list) do
  sum = sum + t.amount
  if i <= 10 then print(string.format("%s %02d %d %s", t.region, t.month, t.count, money(t.amount))) end
end
print("sum " .. money(sum))

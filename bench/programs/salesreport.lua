local totals = {}
local function add_sale(region, month, amount)
  for i = 1, #totals do
    local t = totals[i]
    if t.region == region and t.month == month then
      t.count = t.count + 1
      t.amount = t.amount + amount
      return
    end
  end
  totals[#totals + 1] = {region = region, month = month, count = 1, amount = amount}
end
local function sort_totals()
  for i = 2, #totals do
    local moved, k = totals[i], i - 1
    while k > 0 and totals[k].amount < moved.amount do
      totals[k + 1] = totals[k]
      k = k - 1
    end
    totals[k + 1] = moved
  end
end
local function money(cents)
  local s, n = string.format("%.2f", cents / 100)
  repeat s, n = s:gsub("^(%d+)(%d%d%d)", "%1,%2") until n == 0
  return s
end
local regions = {"north", "south", "east", "west"}
for i = 1, 300000 do add_sale(regions[i // 7 % 4 + 1], i * 5 % 12 + 1, i * 31 % 9973) end
sort_totals()
local sum = 0
for i, t in ipairs(totals) do
  sum = sum + t.amount
  if i <= 10 then print(string.format("%s %02d %d %s", t.region, t.month, t.count, money(t.amount))) end
end
print("sum " .. money(sum))

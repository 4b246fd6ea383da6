-- 3,000,000 invoice lines. Lua has no decimals: it counts whole cents and rounds by hand
local function gross(price, quantity)
  local net = price * quantity
  if net > 10000 then net = (net * 95 + 50) // 100 end
  return (net * 119 + 50) // 100
end
local total = 0
for i = 1, 3000000 do
  total = total + gross(i % 1000, i % 20 + 1)
end
print(total)

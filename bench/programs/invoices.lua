local function round(x) return math.floor(x + 0.5) end
local function line_total(price, quantity, discount)
  return round(price * quantity * (100 - discount) / 100)
end
local total, tax = 0, 0
for i = 1, 1000000 do
  local price = i % 997 * 37
  local amount = line_total(price, i % 9 + 1, i % 4 * 5)
  total = total + amount
  tax = tax + round(amount * 0.19)
end
print(total // 100000)

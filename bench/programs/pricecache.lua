local function work_out(article, customer) return article * 125 + customer * 5 end

local prices, computed, sum = {}, 0, 0
for i = 1, 1200000 do
  local key = "A" .. i * 7 % 311 .. "/" .. i % 17
  local price = prices[key]
  if not price then
    price = work_out(i * 7 % 311, i % 17)
    prices[key] = price
    computed = computed + 1
  end
  sum = sum + price
end
print(string.format("%d computed, %.2f", computed, sum / 100))

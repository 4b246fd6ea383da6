-- 5,000,000 small objects, of which 64 are alive at a time
local function item(id, price) return { id = id, price = price, open = true } end
local ring = {}
for i = 1, 64 do ring[i] = item(i, 0) end
local total = 0
for i = 1, 5000000 do
  local k = i % 64 + 1
  total = total + ring[k].price
  ring[k] = item(i, i % 10)
end
print(total)

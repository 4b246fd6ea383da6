local function shellsort(items)
  local count = #items
  local gap = count // 2
  while gap > 0 do
    for place = gap + 1, count do
      local item = items[place]
      local other = place
      while other > gap do
        if items[other - gap] > item then
          items[other] = items[other - gap]
          other = other - gap
        else
          break
        end
      end
      items[other] = item
    end
    gap = gap // 2
  end
end
local prices, sum, seed = {}, 0, 99
for turn = 1, 30 do
  for i = 1, 8000 do
    seed = (seed * 75 + 74) % 65537
    prices[i] = seed / 7.0
  end
  shellsort(prices)
  sum = sum + prices[1] + prices[4000] + prices[8000]
  for i = 2, #prices do if prices[i - 1] > prices[i] then sum = 0 end end
end
print(string.format("%.3f", sum))

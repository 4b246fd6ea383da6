local dishes = {"Soup", "Steak", "Pasta", "Salad", "Cake", "Wine"}
local prices = {590, 2450, 1280, 840, 475, 620}
local takings, tips, vat = 0, 0, 0
for table = 1, 900000 do
  local bill = 0
  local guests = table % 4 + 1
  for k = 1, guests + 1 do bill = bill + prices[table * k % 6 + 1] end
  if guests > 3 then bill = (bill * 95 + 50) // 100 end
  -- vat + bill - bill / 1.19, rounded once
  vat = vat + (bill * 38 + 119) // 238
  local part = (2 * bill + guests) // (2 * guests)
  tips = tips + -(-part // 100) * 100 * guests - bill
  takings = takings + bill
end
local function money(c) return string.format("%d.%02d", c // 100, c % 100) end
print(money(takings), money(vat), money(tips), #dishes)

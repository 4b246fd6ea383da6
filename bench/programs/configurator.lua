local function build(wishes, number)
  local made = {model = wishes.model, price = wishes.price, extras = {}}
  if number == 7 then made.finish = "special"
  elseif number % 3 == 0 then made.finish = "red"
  else made.finish = "black" end
  for i = 1, number % 4 do
    made.extras[i] = "extra " .. i
    made.price = made.price + i * 1990
  end
  if wishes.fast then made.price = (made.price * 11 + 5) // 10 end
  return made
end
local sum, with_extras, best = 0, 0, {price = 0}
local wishes = {}
for i = 1, 50000 do
  wishes.model = "bike " .. i % 12
  wishes.price = 40050 + i % 700 * 100
  wishes.fast = i % 5 == 0
  wishes.weight = 12.5
  local one = build(wishes, i % 9)
  sum = sum + one.price
  with_extras = with_extras + #one.extras
  if one.price > best.price then best = one end
end
print(string.format("%s, %s, %.2f, %s", best.model, best.finish, best.price / 100, best.extras[#best.extras]))
print(string.format("%d extras, %.2f", with_extras, sum / 100))

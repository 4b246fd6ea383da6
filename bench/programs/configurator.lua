local properties = {}
properties.__index = properties
function properties:put(name, content)
  local names = self.names
  for i = 1, #names do
    if names[i] == name then
      self.contents[i] = content
      return
    end
  end
  names[#names + 1] = name
  self.contents[#names] = content
end
function properties:get(name)
  local names = self.names
  for i = 1, #names do
    if names[i] == name then return self.contents[i] end
  end
end
local function build(wishes, number)
  local made = {model = wishes:get("model"), price = wishes:get("price"), extras = {}}
  if number == 7 then made.finish = "special"
  elseif number % 3 == 0 then made.finish = "red"
  else made.finish = "black" end
  for i = 1, number % 4 do
    made.extras[i] = "extra " .. i
    made.price = made.price + i * 1990
  end
  if wishes:get("fast") then made.price = (made.price * 11 + 5) // 10 end
  return made
end
local sum, with_extras, best = 0, 0, {price = 0}
local wishes = setmetatable({names = {}, contents = {}}, properties)
for i = 1, 50000 do
  wishes:put("model", "bike " .. i % 12)
  wishes:put("price", 40050 + i % 700 * 100)
  wishes:put("fast", i % 5 == 0)
  wishes:put("weight", 12.5)
  local one = build(wishes, i % 9)
  sum = sum + one.price
  with_extras = with_extras + #one.extras
  if one.price > best.price then best = one end
end
print(string.format("%s, %s, %.2f, %s", best.model, best.finish, best.price / 100, best.extras[#best.extras]))
print(string.format("%d extras, %.2f", with_extras, sum / 100))

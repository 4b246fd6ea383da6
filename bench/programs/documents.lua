local json = {}
json.__index = json
function json:at(name)
  for i = 1, #self.names do
    if self.names[i] == name then return self.items[i] end
  end
end

local source, place

local function next_letter()
  local letter = source:sub(place, place)
  while letter == " " or letter == "," do
    place = place + 1
    letter = source:sub(place, place)
  end
  return letter
end

local function quoted()
  local start = place + 1
  place = source:find('"', start, true) + 1
  return source:sub(start, place - 2)
end

local function value()
  local made = setmetatable({text = "", names = {}, items = {}}, json)
  local letter, count = next_letter(), 0
  if letter == "{" then
    place = place + 1
    while next_letter() ~= "}" do
      count = count + 1
      made.names[count] = quoted()
      place = source:find(":", place, true) + 1
      made.items[count] = value()
    end
    place = place + 1
  elseif letter == "[" then
    place = place + 1
    while next_letter() ~= "]" do
      count = count + 1
      made.items[count] = value()
    end
    place = place + 1
  elseif letter == '"' then
    made.text = quoted()
  else
    local start = place
    while not (",]} "):find(source:sub(place, place), 1, true) do place = place + 1 end
    made.text = source:sub(start, place - 1)
  end
  return made
end

local tree, sum = nil, 0
for _ = 1, 25000 do
  source, place =
    '{"order": {"id": 17, "customer": "Ada", "lines": [{"article": "pen", "amount": 3}, {"article": "ink", "amount": 12}], "paid": true, "note": null}}',
    1
  tree = value()
  sum = sum + tonumber(tree:at("order"):at("id").text) + tonumber(tree:at("order"):at("lines").items[2]:at("amount").text)
end
print(sum .. " " .. tree:at("order"):at("customer").text .. " " .. tree:at("order"):at("lines").items[1]:at("article").text)

local source, place

local function next_letter()
  place = source:find("[^ ,]", place)
  return source:sub(place, place)
end

local function quoted()
  local start = place + 1
  place = source:find('"', start, true) + 1
  return source:sub(start, place - 2)
end

local function value()
  local letter = next_letter()
  if letter == "{" then
    local made = {}
    place = place + 1
    while next_letter() ~= "}" do
      local name = quoted()
      place = source:find(":", place, true) + 1
      made[name] = value()
    end
    place = place + 1
    return made
  elseif letter == "[" then
    local made = {}
    place = place + 1
    while next_letter() ~= "]" do made[#made + 1] = value() end
    place = place + 1
    return made
  elseif letter == '"' then
    return quoted()
  end
  local word = source:match("^[^,%]} ]+", place)
  place = place + #word
  if word == "true" then return true elseif word == "false" then return false end
  return tonumber(word)
end

local tree, sum = nil, 0
for _ = 1, 25000 do
  source, place =
    '{"order": {"id": 17, "customer": "Ada", "lines": [{"article": "pen", "amount": 3}, {"article": "ink", "amount": 12}], "paid": true, "note": null}}',
    1
  tree = value()
  sum = sum + tree.order.id + tree.order.lines[2].amount
end
print(sum .. " " .. tree.order.customer .. " " .. tree.order.lines[1].article)

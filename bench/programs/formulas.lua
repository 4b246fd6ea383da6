local source, place
local function fail(text) error({text = text, place = place}) end

local Constant = {}
Constant.__index = Constant
function Constant:value() return self.amount end
function Constant:text() return string.format("%g", self.amount) end

local Named = {}
Named.__index = Named
function Named:value(names)
  return names[self.name] or error({text = "no name " .. self.name, place = 0})
end
function Named:text() return self.name end

local Operation = {}
Operation.__index = Operation
function Operation:value(names)
  local a, b = self.left:value(names), self.right:value(names)
  local sign = self.sign
  if sign == "+" then return a + b
  elseif sign == "-" then return a - b
  elseif sign == "*" then return a * b
  elseif sign == "/" then return a / b
  elseif sign == "<" then return math.min(a, b)
  elseif sign == ">" then return math.max(a, b) end
end
function Operation:text() return "(" .. self.left:text() .. " " .. self.sign .. " " .. self.right:text() .. ")" end
local function join(sign, a, b) return setmetatable({sign = sign, left = a, right = b}, Operation) end

local function next_sign()
  place = source:find("[^ ]", place) or #source + 1
  return source:sub(place, place)
end
local read_sum
local function read_single()
  local sign = next_sign()
  if sign == "(" then
    place = place + 1
    local result = read_sum()
    if next_sign() ~= ")" then fail(") is missing") end
    place = place + 1
    return result
  elseif sign == "-" then
    place = place + 1
    return join("-", setmetatable({amount = 0}, Constant), read_single())
  end
  local number = source:match("^[0-9][0-9.]*", place)
  if number then
    place = place + #number
    return setmetatable({amount = tonumber(number)}, Constant)
  end
  local name = source:match("^[a-z]+", place)
  if not name then fail("a value is missing") end
  place = place + #name
  if next_sign() == "(" then
    place = place + 1
    local first = read_sum()
    if next_sign() ~= "," then fail(", is missing") end
    place = place + 1
    local second = read_sum()
    if next_sign() ~= ")" then fail(") is missing") end
    place = place + 1
    return join(name == "max" and ">" or "<", first, second)
  end
  return setmetatable({name = name}, Named)
end
local function read_product()
  local result = read_single()
  local sign = next_sign()
  while sign == "*" or sign == "/" do
    place = place + 1
    result = join(sign, result, read_single())
    sign = next_sign()
  end
  return result
end
function read_sum()
  local result = read_product()
  local sign = next_sign()
  while sign == "+" or sign == "-" do
    place = place + 1
    result = join(sign, result, read_product())
    sign = next_sign()
  end
  return result
end
local function read(text)
  source, place = text, 1
  local result = read_sum()
  next_sign()
  if place <= #source then fail("what is " .. source:sub(place, place) .. "?") end
  return result
end

for _, text in ipairs{"price * quantity * (1 - discount)", "(price + 3) / quantity - 2 * -discount", "max(price, quantity) + min(3, discount * 10)", "2 + + 3", "price * (quantity + 1", "unknown + 1"} do
  local ok, problem = pcall(function()
    local tree = read(text)
    local total, names = 0, {}
    for k = 1, 200000 do
      names.price = k / 100
      names.quantity = k % 9 + 1
      names.discount = 0.05
      total = total + tree:value(names)
    end
    print(string.format("%s -> %.2f", tree:text(), total))
  end)
  if not ok then print("error at " .. problem.place .. ": " .. problem.text) end
end

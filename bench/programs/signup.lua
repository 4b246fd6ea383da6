local function class(parent)
  local c = setmetatable({}, {__index = parent})
  c.__index = c
  return c
end
local Invalid = class()
local TooYoung = class(Invalid)
local TooPoor = class(Invalid)

local function check_name(name)
  if #name < 2 or tonumber(name:sub(1, 1)) then
    error(setmetatable({field = "name", text = "A name has two letters at least"}, Invalid))
  end
end
local function check_age(age)
  if age < 18 then
    error(setmetatable({field = "age", years = 18 - age, text = "Only " .. age}, TooYoung))
  end
  if age > 85 then error(setmetatable({field = "age"}, Invalid)) end
end
local function check_income(income, rent)
  if income < rent * 3 then
    error(setmetatable({lacking = rent * 3 - income, text = "The rent is too high"}, TooPoor))
  end
end
local function check(a)
  check_name(a.name)
  check_age(a.age)
  check_income(a.income, a.rent)
end

local names = {"Ada", "", "Grace", "Li", "X", "Margaret", "Barbara", "7of9"}
local good, young, bad_name, bad_income, others, lacking = 0, 0, 0, 0, 0, 0
for i = 1, 450000 do
  local a = {name = names[i % 8 + 1], age = i * 7 % 90, income = i * 31 % 5000 * 100 + 50, rent = i * 13 % 1200 * 100}
  local ok, e = pcall(check, a)
  if ok then
    good = good + 1
  else
    local kind = getmetatable(e)
    if kind == TooYoung then
      young = young + e.years
    elseif kind == TooPoor then
      bad_income = bad_income + 1
      lacking = lacking + e.lacking
    elseif e.field == "name" then
      bad_name = bad_name + 1
    else
      others = others + 1
    end
  end
end
print("good " .. good .. " young " .. young .. " name " .. bad_name)
print("poor " .. bad_income .. " lacking " .. string.format("%d.%02d", lacking // 100, lacking % 100) .. " others " .. others)

local small = {"one", "two", "three", "four", "five", "six", "seven", "eight", "nine", "ten", "eleven", "twelve",
               "thirteen", "fourteen", "fifteen", "sixteen", "seventeen", "eighteen", "nineteen"}
local tens = {"", "twenty", "thirty", "forty", "fifty", "sixty", "seventy", "eighty", "ninety"}

local function trim(s) return s:match("^(.-)%s*$") end

local function part(number)
  if number == 0 then return "" end
  if number < 20 then return small[number] end
  if number < 100 then
    if number % 10 == 0 then return tens[number // 10] end
    return tens[number // 10] .. "-" .. small[number % 10]
  end
  if number < 1000 then return trim(small[number // 100] .. " hundred " .. part(number % 100)) end
  if number < 1000000 then return trim(part(number // 1000) .. " thousand " .. part(number % 1000)) end
  return trim(part(number // 1000000) .. " million " .. part(number % 1000000))
end

local function in_words(number) return number == 0 and "zero" or part(number) end

local size, told = 0
for i = 1, 60000 do
  told = in_words(i * 37 + 5)
  size = size + #told
end
print(told)
print(in_words(0) .. "; " .. in_words(13) .. "; " .. in_words(100) .. "; " .. in_words(2026) .. "; " .. in_words(1900000))
print(size)

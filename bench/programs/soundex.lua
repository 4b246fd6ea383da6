local names = {"Robert", "Rupert", "Rubin", "Ashcraft", "Ashcroft", "Tymczak", "Pfister", "Honeyman", "Smith", "Smyth",
               "Schmidt"}
local digits = {}
for digit, letters in ipairs({"BFPV", "CGJKQSXZ", "DT", "L", "MN", "R"}) do
  for letter in letters:gmatch(".") do digits[letter] = tostring(digit) end
end

local function code_of(name)
  name = name:upper()
  local result = name:sub(1, 1)
  local last = digits[result]
  for i = 2, #name do
    local letter = name:sub(i, i)
    local digit = digits[letter]
    if digit and digit ~= last then
      result = result .. digit
      if #result == 4 then return result end
    end
    if letter ~= "H" and letter ~= "W" then last = digit end
  end
  return result .. ("0"):rep(4 - #result)
end

local codes, alike = {}, 0
for _ = 1, 30000 do
  for i, name in ipairs(names) do codes[i] = code_of(name) end
  for i = 1, 11 do
    for j = i + 1, 11 do
      if codes[i] == codes[j] then alike = alike + 1 end
    end
  end
end
print(table.concat(codes, " ") .. " " .. alike)

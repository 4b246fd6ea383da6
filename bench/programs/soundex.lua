local names = {"Robert", "Rupert", "Rubin", "Ashcraft", "Ashcroft", "Tymczak", "Pfister", "Honeyman", "Smith", "Smyth",
               "Schmidt"}

local function digit_of(l)
  if l == "B" or l == "F" or l == "P" or l == "V" then return "1"
  elseif l == "C" or l == "G" or l == "J" or l == "K" or l == "Q" or l == "S" or l == "X" or l == "Z" then return "2"
  elseif l == "D" or l == "T" then return "3"
  elseif l == "L" then return "4"
  elseif l == "M" or l == "N" then return "5"
  elseif l == "R" then return "6" end
  return ""
end

local function code_of(name)
  name = name:upper()
  local result = name:sub(1, 1)
  local last = digit_of(result)
  for i = 2, #name do
    local letter = name:sub(i, i)
    local digit = digit_of(letter)
    if digit ~= "" and digit ~= last then
      result = result .. digit
      if #result == 4 then return result end
    end
    if letter ~= "H" and letter ~= "W" then last = digit end
  end
  return result .. ("0"):rep(4 - #result)
end

local codes, alike = {}, 0
for _ = 1, 30000 do
  for i = 1, 11 do codes[i] = code_of(names[i]) end
  for i = 1, 11 do
    for j = i + 1, 11 do
      if codes[i] == codes[j] then alike = alike + 1 end
    end
  end
end
print(table.concat(codes, " ") .. " " .. alike)

local function encode(text, shift)
  local made = {}
  for i = 1, #text do
    local code = text:byte(i)
    if code >= 97 and code <= 122 then code = (code - 97 + shift) % 26 + 97 end
    made[#made + 1] = string.char(code)
  end
  return table.concat(made)
end
local total, text = 0, "the quick brown fox jumps over the lazy dog"
for r = 1, 30000 do
  text = encode(text, 3)
  total = total + text:byte(1)
end
print(total)

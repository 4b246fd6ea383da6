local function quantity(text)
  local number = tonumber(text)
  if not number then error({text = "no number: " .. text}) end
  return number
end
local sum, bad = 0, 0
for i = 1, 300000 do
  local text = tostring(i % 1000)
  if i % 5 == 0 then text = text .. "x" end
  local good, result = pcall(quantity, text)
  if good then sum = sum + result else bad = bad + #result.text end
end
print(sum, bad)

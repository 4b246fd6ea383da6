local function is_mail(address)
  local at = address:find("@", 1, true) or 0
  if at < 2 then return false end
  local dot = #address - (address:reverse():find(".", 1, true) or #address + 1) + 1
  if dot < at + 2 or dot == #address then return false end
  for i = 1, #address do
    local code = address:sub(i, i):byte()
    if code <= 32 or code > 126 then return false end
  end
  return true
end
local function check_digits(account)
  local rest = 0
  for i = 1, #account do
    local letter = account:sub(i, i)
    if letter >= "0" and letter <= "9" then
      rest = (rest * 10 + tonumber(letter)) % 97
    elseif letter >= "A" and letter <= "Z" then
      rest = (rest * 100 + letter:byte() - 55) % 97
    else
      return -1
    end
  end
  return rest
end
local good, total = 0, 0
for i = 1, 60000 do
  local address = "user" .. i .. "@example"
  if i % 3 > 0 then address = address .. ".org" end
  if is_mail(address) then good = good + 1 end
  total = total + check_digits("DE" .. 1000000000 + i)
end
print(good, total)

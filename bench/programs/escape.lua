local function escape(text)
  local made = ""
  for i = 1, #text do
    local letter = text:sub(i, i)
    if letter == "<" then made = made .. "&lt;"
    elseif letter == ">" then made = made .. "&gt;"
    elseif letter == "&" then made = made .. "&amp;"
    else made = made .. letter end
  end
  return made
end
local total = 0
for r = 1, 30000 do total = total + #escape("<name>Ada & Grace</name> no. " .. r) end
print(total)

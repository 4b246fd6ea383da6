local function value_of(settings, key)
  local name, text, in_text = "", "", false
  for i = 1, #settings do
    local letter = settings:sub(i, i)
    if letter == "=" then in_text = true
    elseif letter == ";" then
      if name == key then return text end
      name, text, in_text = "", "", false
    elseif in_text then text = text .. letter
    else name = name .. letter end
  end
  if name == key then return text end
  return ""
end
local total = 0
for i = 1, 40000 do
  local settings = "host=server" .. i % 9 .. ";port=80;user=anna;retries=" .. i % 7
  total = total + tonumber(value_of(settings, "retries")) + #value_of(settings, "host")
end
print(total)

local function replace_all(text, sought, by)
  local at = text:find(sought, 1, true)
  while at do
    text = text:sub(1, at - 1) .. by .. text:sub(at + #sought)
    at = text:find(sought, at + #by, true)
  end
  return text
end
local template = "Dear {name},\r\nyour order {order} of {date} has been sent to {city}.\r\nGoodbye, {name}."
local total = 0
for i = 1, 60000 do
  local letter = replace_all(template, "{name}", "Customer " .. i)
  letter = replace_all(letter, "{order}", tostring(i * 7))
  letter = replace_all(letter, "{date}", "2024-03-01")
  letter = replace_all(letter, "{city}", "Berlin")
  total = total + #letter
end
print(total)

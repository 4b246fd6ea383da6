local function is_valid(number)
  local total, doubled = 0, false
  for i = #number, 1, -1 do
    local digit = tonumber(number:sub(i, i))
    if doubled then
      digit = digit * 2
      if digit > 9 then digit = digit - 9 end
    end
    total = total + digit
    doubled = not doubled
  end
  return total % 10 == 0
end
local valid = 0
for i = 1, 100000 do
  if is_valid(tostring(4539578763621486 + i)) then valid = valid + 1 end
end
print(valid)

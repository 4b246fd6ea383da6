local total = 0
for r = 1, 600 do
  local lines = {}
  for i = 1, 1000 do
    local price = i * 1.25
    lines[#lines + 1] = tostring(i) .. ";" .. string.format("%.2f", price) .. ";" .. tostring(i % 7) .. "\r\n"
  end
  total = total + #table.concat(lines)
end
print(total)

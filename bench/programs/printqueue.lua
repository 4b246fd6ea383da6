local printed, pages, refused, longest = 0, 0, 0, 0
local jobs, users, order = {}, {}, {}
local function accept(job)
  if #jobs >= 30 and not job.urgent then
    refused = refused + 1
    return
  end
  if not job.urgent then
    jobs[#jobs + 1] = job
    return
  end
  local place = 1
  while place <= #jobs and jobs[place].urgent do place = place + 1 end
  table.insert(jobs, place, job)
end
local function work(minute)
  local free = 26
  while #jobs > 0 do
    if jobs[1].pages > free then return end
    local job = table.remove(jobs, 1)
    free = free - job.pages
    printed = printed + 1
    pages = pages + job.pages
    longest = math.max(longest, minute - job.since)
    if not users[job.owner] then
      users[job.owner] = 0
      order[#order + 1] = job.owner
    end
    users[job.owner] = users[job.owner] + job.pages
  end
end
local number = 0
for minute = 1, 90000 do
  for _ = 1, minute * 7 % 5 do
    number = number + 1
    accept({owner = "user" .. number % 40, pages = 1 + number * 11 % 24, urgent = number % 17 == 0, since = minute})
  end
  work(minute)
end
print("printed " .. printed .. " jobs, " .. pages .. " pages, waiting " .. #jobs)
print("refused " .. refused .. ", longest wait " .. longest)
local best = order[1]
for _, u in ipairs(order) do if users[u] > users[best] then best = u end end
print("most pages: " .. best .. " " .. users[best])

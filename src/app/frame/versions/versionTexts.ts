/** "Today 3:05 PM", "Yesterday …", "Mar 4 …", with the year when it is another. */
export function formatVersionTime(iso: string, now = new Date()): string {
  const time = new Date(iso)
  if (Number.isNaN(time.getTime())) return 'Unknown time'
  const clock = time.toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' }).replaceAll('\u202f', ' ')
  const dayBefore = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  if (time.toDateString() === now.toDateString()) return `Today ${clock}`
  if (time.toDateString() === dayBefore.toDateString()) return `Yesterday ${clock}`
  const isThisYear = time.getFullYear() === now.getFullYear()
  const day = time.toLocaleDateString('en-US', {
    month: 'short',
    day: 'numeric',
    ...(!isThisYear && { year: 'numeric' }),
  })
  return `${day} ${clock}`
}

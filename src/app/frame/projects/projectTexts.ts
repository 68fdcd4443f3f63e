import type { ProjectSummary } from '../../../services/projectFolder/project/projectSummary.ts'

const counted = (count: number, one: string, many: string) => (count ? `${count} ${count === 1 ? one : many}` : '')

export const describeContents = ({ designCount, documentCount, assetCount }: ProjectSummary): string =>
  [
    counted(designCount, 'design', 'designs'),
    counted(documentCount, 'document', 'documents'),
    counted(assetCount, 'picture or clip', 'pictures and clips'),
  ].find(Boolean) ?? ''

const dayMs = 24 * 60 * 60 * 1000
const steps: [Intl.RelativeTimeFormatUnit, number][] = [
  ['day', dayMs],
  ['hour', dayMs / 24],
  ['minute', 60_000],
]
const maxDays = 7

/** "2 hours ago"; the date for what is older than a week. */
export function describeTime({ lastModified, available }: ProjectSummary, now = Date.now()): string {
  if (!lastModified) return available === false ? 'Unavailable' : ''
  const date = new Date(lastModified).toLocaleDateString(undefined, { dateStyle: 'medium' })
  if (available === false) return `Unavailable · last seen ${date}`
  const passed = now - lastModified
  if (passed > maxDays * dayMs) return date
  const step = steps.find(([, length]) => passed >= length)
  if (!step) return 'Just now'
  return new Intl.RelativeTimeFormat(undefined, { numeric: 'auto' }).format(-Math.floor(passed / step[1]), step[0])
}

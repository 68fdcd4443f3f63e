import type { ProjectSummary } from '../../services/projectFolder/project/projectSummary.ts'

const counted = (count: number, one: string, many: string) => (count ? `${count} ${count === 1 ? one : many}` : '')

export const describeContents = ({
  presentationCount = 0,
  designCount,
  documentCount,
  assetCount,
}: ProjectSummary): string =>
  [
    counted(presentationCount, 'presentation', 'presentations'),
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

const dateOf = (time: number) => new Date(time).toLocaleDateString(undefined, { dateStyle: 'medium' })

/** "2 hours ago"; the date for what is older than a week. */
export function describeTimeAgo(time: number, now = Date.now()): string {
  const passed = now - time
  if (passed > maxDays * dayMs) return dateOf(time)
  const step = steps.find(([, length]) => passed >= length)
  if (!step) return 'Just now'
  return new Intl.RelativeTimeFormat('en', { numeric: 'auto' }).format(-Math.floor(passed / step[1]), step[0])
}

export function describeTime({ lastModified, available }: ProjectSummary, now = Date.now()): string {
  if (!lastModified) return available === false ? 'Unavailable' : ''
  return available === false ? `Unavailable · last seen ${dateOf(lastModified)}` : describeTimeAgo(lastModified, now)
}

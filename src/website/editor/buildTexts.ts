import type { SiteBuild } from '../curation/siteApi.ts'
import type { WebsiteJob } from '../curation/useWebsiteStore.ts'

export function buildTimeText(at: string): string {
  const time = new Date(at)
  return Number.isNaN(time.getTime()) ? at : time.toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })
}

const statusLabels = new Map(
  Object.entries({ building: 'Building', failed: 'Failed', live: 'Live', superseded: 'Was live', preview: 'Preview' }),
)
export const buildHeadline = ({ status, preview, by }: SiteBuild): string =>
  `${statusLabels.get(status) ?? status}${preview && status !== 'preview' ? ' · preview' : ''} · ${by}`
export const buildDetails = ({ at, stale, error }: SiteBuild): string =>
  [buildTimeText(at), stale && 'old catalog data', error].filter(Boolean).join(' · ')

const jobTexts = {
  preview: {
    starting: 'Starting a preview…',
    building: 'Building the preview…',
    done: 'The preview is ready.',
    failed: 'The preview failed',
  },
  publish: {
    starting: 'Publishing…',
    building: 'Building the site…',
    done: 'Published. The site is live.',
    failed: 'Publishing failed',
  },
  rollback: {
    starting: 'Rolling back…',
    building: 'Switching the site…',
    done: 'Rolled back.',
    failed: 'The rollback failed',
  },
}
export const jobStatusText = ({ kind, phase, message }: WebsiteJob): string =>
  phase === 'timeout' ? message! : [jobTexts[kind][phase], message].filter(Boolean).join(': ')

export const conflictNotice = 'Someone else has published meanwhile. Reload to see what yours would change.'

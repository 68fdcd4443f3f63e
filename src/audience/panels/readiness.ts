import type { PreloadState, Preparation } from '../../hooks/editorStore/audienceRecords.ts'
import { counted, formatSize } from '../../services/app/amountTexts.ts'
import type { PreloadManifest, ScreenReport } from '../../services/orvane/client/index.ts'

export const reportsOnCurrent = (screen: ScreenReport, version: number | null): boolean =>
  version === null || screen.manifestVersion >= version
export const isScreenReady = (screen: ScreenReport, version: number | null): boolean =>
  reportsOnCurrent(screen, version) && screen.ready >= screen.total
export const countPrepared = ({ decks }: Preparation): number =>
  decks.filter(({ state }) => state === 'ready' || state === 'failed').length

export const isPreparationComplete = ({ phase }: Preparation, { readiness, manifestVersion }: PreloadState): boolean =>
  phase !== 'preparing' && (readiness?.screens ?? []).every((screen) => isScreenReady(screen, manifestVersion))

export function preparationLine(prepare: Preparation, preload: PreloadState): string {
  const { decks, phase } = prepare
  const failed = decks.filter(({ state }) => state === 'failed').length
  if (phase === 'preparing') return `Preparing… ${countPrepared(prepare)} of ${counted(decks.length, 'deck')}`
  if (!isPreparationComplete(prepare, preload)) return 'Uploaded — the screens are still loading'
  return `Ready — ${counted(decks.length - failed, 'deck')} prepared${failed ? `, ${failed} not` : ''}`
}

/** In the order in which they are summed up. */
export const assetStateLabels = {
  staged: 'on this screen',
  downloading: 'downloading',
  missing: 'missing',
  failed: 'failed',
  unreported: 'not reported',
  'other-format': 'for another format',
}
type AssetState = keyof typeof assetStateLabels
export interface AssetRow {
  url: string
  label: string
  decks: string[]
  bytes: number | undefined
  state: AssetState
  reused: boolean
}
const kindLabels = { image: 'Picture', video: 'Clip', font: 'Font' }

/** Every file of the service, and what one screen says of it. */
export function screenAssetRows(
  { assets, decks }: PreloadManifest,
  screen: ScreenReport,
  version: number | null,
): AssetRow[] {
  const isCurrent = reportsOnCurrent(screen, version)
  const reports = new Map(
    (isCurrent ? (screen.assets ?? []) : [])
      .filter(({ state }) => Object.hasOwn(assetStateLabels, state))
      .map((one) => [one.key, one]),
  )
  const reportOf = ({ sha256, url }: (typeof assets)[number]) => reports.get(sha256 ?? url)
  const reportedTypes = new Set(assets.filter(reportOf).map(({ type }) => type))
  const unreported = isCurrent && screen.total > 0 && screen.ready >= screen.total ? 'staged' : 'unreported'
  return assets.map((asset) => {
    const report = reportOf(asset)
    const silent =
      asset.formats && reports.size ? 'other-format' : reportedTypes.has(asset.type) ? 'missing' : unreported
    const state = (report?.state as AssetState | undefined) ?? silent
    return {
      url: asset.url,
      label: `${kindLabels[asset.type]} ${asset.url
        .split('/')
        .at(-1)!
        .replace(/^([0-9a-f]{6})[0-9a-f]{58}/, '$1')}`,
      decks: asset.decks.map((index) => decks[index]?.name ?? `Deck ${index + 1}`),
      bytes: asset.bytes ?? report?.bytes,
      state,
      reused: state === 'staged' && report?.reused === true,
    }
  })
}

export function summariseScreenAssets(rows: readonly AssetRow[]): string {
  const reused = rows.filter((row) => row.reused).length
  const counts = Object.entries(assetStateLabels).flatMap(([state, label]) => {
    const count = rows.filter((row) => row.state === state).length
    return count ? [`${count} ${label}${state === 'staged' && reused ? ` (${reused} already on this TV)` : ''}`] : []
  })
  const bytes = rows.reduce((sum, row) => sum + (row.state === 'other-format' ? 0 : (row.bytes ?? 0)), 0)
  return [...counts, formatSize(bytes)].join(' · ')
}

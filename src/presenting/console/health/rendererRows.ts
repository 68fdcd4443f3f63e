import type {
  OutputDestination,
  RenderSource,
  RenderTemplateInfo,
  ScreenHealthRow,
  VariantSource,
} from '../../../hooks/editorStore/consoleRecords.ts'
import { getCanvasFormat, normalizeFormatId, type CanvasIntent } from '../../../model/canvasFormats.ts'
import {
  formatThemeKey,
  ownThemeOf,
  pinnedFormatOf,
  resolveRendererFormat,
  type DestinationRenderContext,
} from '../outputs/destinationFormat.ts'
import { isLocalDestination } from '../outputs/destinationKinds.ts'
import { screenIntentLabel } from '../outputs/outputWords.ts'

export interface RendererHealth {
  health: 'not-armed' | 'stalled' | 'assigned' | 'live'
  healthDetail: string
  /** The names of its outputs without a picture, when it has several. */
  silentOutputs?: string
}
export interface RendererRow extends RendererHealth {
  rendererId: string
  rendererName: string
  intentLabel: string
  label: string
  aspect: number
  formatLabel: string
  caption: string
  destinationIds: string[]
  isProgram: boolean
  /** All its screens get their picture from the audience service. */
  runtimeFed: boolean
  formatKey: string
  source?: VariantSource | undefined
  intent: CanvasIntent | null
  fluid: boolean
  /** The purpose of a format that its first screen is pinned to. */
  intentOverride: CanvasIntent | null
  stageThemeId: string | null
  themeIsOverride: boolean
  localThemeTargets: number
  screenThemeTargets: { destinationId: string; label: string; screenThemeId: string | null }[]
  intentFallback: RenderTemplateInfo['intentFallback'] | null
}
export interface RendererRowsInput {
  renderSources: readonly RenderSource[]
  destinations: readonly OutputDestination[]
  programRenderSourceId: string | undefined
  activeFormatId: string
  healthRows: readonly ScreenHealthRow[]
  renderFormatSources: Record<string, VariantSource>
  renderTemplateInfo?: Record<string, RenderTemplateInfo>
  shapeCtx: DestinationRenderContext
}

const UNROUTED_ROW = 'row:unrouted'
const PLACEHOLDER_ROW = 'row:program'
export const isRealRenderer = ({ rendererId }: Pick<RendererRow, 'rendererId'>): boolean =>
  rendererId !== UNROUTED_ROW && rendererId !== PLACEHOLDER_ROW

function rendererHealth(
  destinations: readonly OutputDestination[],
  healthRows: readonly ScreenHealthRow[],
): RendererHealth {
  if (!destinations.length) return { health: 'not-armed', healthDetail: 'No screen on this renderer yet' }
  const armed = destinations.filter(({ status }) => status === 'armed' || status === 'arming')
  if (!armed.length) return { health: 'not-armed', healthDetail: 'Not armed' }
  const stalled = healthRows.filter((row) => row.stalled && armed.some(({ id }) => id === row.id))
  if (stalled.length) {
    const isUncovered = stalled.some(({ coverage }) => coverage?.covering === false)
    const reason =
      stalled.find(({ detail }) => detail)?.detail ??
      (isUncovered ? 'the window is no longer covering its display' : 'no frame confirmed in the last few seconds')
    const silent = armed.filter(({ id }) => stalled.some((row) => row.id === id)).map(({ label }) => label)
    return {
      health: 'stalled',
      healthDetail: `Not delivering a picture — ${reason}`,
      ...(armed.length > 1 && { silentOutputs: silent.join(', ') }),
    }
  }
  if (armed.every(({ kind }) => kind === 'ov-device'))
    return { health: 'assigned', healthDetail: 'Assigned — the screen plays it on its own' }
  return { health: 'live', healthDetail: 'Live' }
}

export const healthTextOf = ({ healthDetail, silentOutputs }: RendererHealth): string =>
  [healthDetail, silentOutputs].filter(Boolean).join(' · ')

function buildRow(source: RenderSource, own: OutputDestination[], input: RendererRowsInput): RendererRow {
  const { shapeCtx, activeFormatId } = input
  const resolved = resolveRendererFormat(source, own, shapeCtx)
  const { intent, fluid, themeId, themeIsOverride } = resolved
  const format = resolved.format ?? getCanvasFormat(activeFormatId, shapeCtx.fileFormats)
  const formatKey = resolved.formatId ?? normalizeFormatId(activeFormatId)
  const key = formatThemeKey(formatKey, themeId)
  const isProgram = source.id === input.programRenderSourceId || source.id === PLACEHOLDER_ROW
  const runtimeFed = own.length > 0 && own.every(({ kind }) => !isLocalDestination(kind))
  const purpose = fluid && runtimeFed ? 'Orvane' : screenIntentLabel(intent)
  const intentLabel = isProgram ? 'Program' : purpose
  return {
    ...rendererHealth(own, input.healthRows),
    intent,
    fluid,
    themeIsOverride,
    formatKey,
    isProgram,
    runtimeFed,
    intentLabel,
    rendererId: source.id,
    rendererName: source.label,
    label: source.label.trim() || intentLabel,
    aspect: format?.height ? format.width / format.height : 16 / 9,
    formatLabel: format?.label ?? 'Follows the view',
    caption: own.map(({ label }) => label).join(' · '),
    destinationIds: own.map(({ id }) => id),
    source: input.renderFormatSources[key],
    intentOverride: own[0] && pinnedFormatOf(own[0]) ? (resolved.format?.intent ?? null) : null,
    stageThemeId: themeId,
    localThemeTargets: own.filter(({ kind }) => isLocalDestination(kind)).length,
    screenThemeTargets: own
      .filter(({ kind }) => kind === 'ov-device')
      .map((screen) => ({ destinationId: screen.id, label: screen.label, screenThemeId: ownThemeOf(screen) })),
    intentFallback: input.renderTemplateInfo?.[key]?.intentFallback ?? null,
  }
}

function rankOf(row: RendererRow): number {
  if (row.isProgram) return 0
  if (row.intent === 'stage') return 1
  return isRealRenderer(row) ? 2 : 3
}

/** One for each picture that the console makes, the program first. */
export function buildRendererRows(input: RendererRowsInput): RendererRow[] {
  const { renderSources, destinations } = input
  const routedTo = (id: string | undefined) => destinations.filter(({ renderSourceId }) => renderSourceId === id)
  const rows = renderSources.map((source) => buildRow(source, routedTo(source.id), input))
  const unrouted = routedTo(undefined)
  if (unrouted.length) rows.push(buildRow({ id: UNROUTED_ROW, label: 'Unrouted' }, unrouted, input))
  if (!rows.some(({ isProgram }) => isProgram))
    rows.unshift({ ...buildRow({ id: PLACEHOLDER_ROW, label: 'Program' }, [], input), intent: 'presentation' })
  return rows.toSorted((a, b) => rankOf(a) - rankOf(b))
}

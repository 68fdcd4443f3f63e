import type {
  ConsoleBus,
  OutputDestination,
  PresentingWorkspace,
  RenderSource,
} from '../../../hooks/editorStore/consoleRecords.ts'
import { getCanvasFormat } from '../../../model/canvasFormats.ts'
import { generateUuid } from '../../../model/ids.ts'
import { fixedOutputSize, ownThemeOf, pinnedFormatOf, shapeDistance } from './destinationFormat.ts'
import { isLocalDestination } from './destinationKinds.ts'

export const createBus = (name: string, renderSourceIds: string[]): ConsoleBus => ({
  id: generateUuid(),
  name,
  renderSourceIds,
  preview: { slideId: null },
  program: { slideId: null },
  mode: 'follow',
})

/** Every renderer is on a bus, and no bus names one that is gone. */
export function reconcileBuses(
  buses: ConsoleBus[] | null | undefined,
  sources: readonly RenderSource[],
): { buses: ConsoleBus[]; changed: boolean } {
  const ids = sources.map(({ id }) => id)
  if (!buses?.length) return { buses: [createBus('Main', ids)], changed: true }
  const driven = new Set(buses.flatMap(({ renderSourceIds }) => renderSourceIds))
  const next = buses.map((bus, index) => {
    const kept = bus.renderSourceIds.filter((id) => ids.includes(id))
    const added = index ? [] : ids.filter((id) => !driven.has(id))
    const isSame = !added.length && kept.length === bus.renderSourceIds.length
    return isSame ? bus : { ...bus, renderSourceIds: [...kept, ...added] }
  })
  const changed = next.some((bus, index) => bus !== buses[index])
  return { buses: changed ? next : buses, changed }
}

const SAME_SHAPE = 0.02

/** The steps below change copies. */
function adoptStageTheme(source: RenderSource, screens: OutputDestination[]): void {
  const themes = screens.map(ownThemeOf)
  const distinct = new Set(themes.filter((themeId) => themeId !== null))
  if (distinct.size === 1) {
    Object.assign(source, { intent: 'stage', themeId: [...distinct][0] })
    for (const { opts } of screens) for (const name of ['stageThemeId', 'requestedFormatId']) delete opts[name]
  } else if (distinct.size && !themes.includes(null)) Object.assign(source, { intent: 'stage', themeConflict: true })
}

function adoptPin(source: RenderSource, own: OutputDestination[]): void {
  const pin = own[0] && pinnedFormatOf(own[0])
  if (!pin || own.some((one) => pinnedFormatOf(one) !== pin)) return
  const format = getCanvasFormat(pin)
  const sizes = own.map(fixedOutputSize)
  if (!format || sizes.some((size) => size && shapeDistance(size, format) > SAME_SHAPE)) {
    source.pinConflict = true
    return
  }
  for (const [index, { kind, opts }] of own.entries()) {
    delete opts['requestedFormatId']
    if (kind === 'native-display' && !sizes[index]) opts['nativeSize'] = { width: format.width, height: format.height }
  }
  if (source.intent !== 'stage') source.intent = format.intent
  if (format.layoutMode === 'fluid') source.layoutMode = 'fluid'
}

function migrateSource(source: RenderSource, own: OutputDestination[]): void {
  const format = source.formatId ? getCanvasFormat(source.formatId) : null
  source.intent = source.formatId ? (format?.intent ?? 'presentation') : null
  if (format?.layoutMode === 'fluid') source.layoutMode = 'fluid'
  delete source.formatId
  const screens = own.filter(({ kind }) => isLocalDestination(kind))
  adoptStageTheme(source, screens)
  adoptPin(source, own)
  if (source.intent === 'stage') return
  for (const screen of screens) if (ownThemeOf(screen)) screen.opts['requestedFormatId'] ??= 'stage'
}

/** Older versions kept formats and themes on the destinations. Null when there is nothing to bring over. */
export function migrateWorkspaceRenderSources(workspace: PresentingWorkspace): PresentingWorkspace | null {
  const { renderSources, destinations } = structuredClone(workspace)
  const made = new Map<string, RenderSource>()
  for (const destination of destinations.filter(({ renderSourceId }) => !renderSourceId)) {
    const key = JSON.stringify([pinnedFormatOf(destination), ownThemeOf(destination)])
    if (!made.has(key)) made.set(key, { id: generateUuid(), label: 'Render' })
    destination.renderSourceId = made.get(key)!.id
  }
  renderSources.push(...made.values())
  const old = renderSources.filter((source) => !('intent' in source))
  for (const source of old)
    migrateSource(
      source,
      destinations.filter(({ renderSourceId }) => renderSourceId === source.id),
    )
  return old.length ? { ...workspace, renderSources, destinations } : null
}

import type {
  ConsoleBus,
  ContentFlags,
  LayerTargets,
  OutputDestination,
  PresentingWorkspace,
  RenderSource,
} from '../../../hooks/editorStore/consoleRecords.ts'
import {
  getCanvasFormat,
  normalizeFormatId,
  type CanvasFormat,
  type CanvasIntent,
} from '../../../model/canvasFormats.ts'
import { resolveContentFlags } from './contentFlags.ts'
import {
  formatThemeKey,
  ownThemeOf,
  resolveDestinationFormat,
  type DestinationRenderContext,
} from './destinationFormat.ts'

/** One way to show a slide. */
export interface RenderTarget {
  formatId: string
  format: CanvasFormat | null
  intent: CanvasIntent | null
  themeId: string | null
  /** Somebody chose the theme for this screen. */
  hasScreenTheme: boolean
  content: ContentFlags
}
/** Destinations that show the same picture. */
export interface DestinationRenderGroup extends RenderTarget {
  destinationIds: string[]
}
export interface TargetContext extends DestinationRenderContext {
  activeFormatId: string
  /** Of the presentation and its slides' actions. */
  wishes?: readonly (LayerTargets | null | undefined)[]
}

export const targetKey = ({ formatId, themeId, hasScreenTheme, content }: RenderTarget): string =>
  [
    formatThemeKey(formatId, themeId),
    hasScreenTheme,
    content.showBackgrounds,
    content.showOverlays,
    content.showAnimations,
  ].join()

export function resolveRenderTarget(
  destination: OutputDestination | null,
  source: RenderSource | null,
  context: TargetContext,
): RenderTarget {
  const render = resolveDestinationFormat(destination, source, context)
  const formatId = render.formatId ?? normalizeFormatId(context.activeFormatId)
  const format = render.format ?? getCanvasFormat(formatId, context.fileFormats) ?? null
  // A look at the stage format in the console must not take the room's backgrounds away.
  const followed = format?.intent === 'stage' ? 'presentation' : (format?.intent ?? null)
  const intent = render.intent ?? followed
  return {
    formatId,
    format,
    intent,
    themeId: render.themeId,
    hasScreenTheme: Boolean((destination && ownThemeOf(destination)) ?? source?.themeId),
    content: resolveContentFlags(destination?.opts ?? {}, intent, context.wishes),
  }
}

export const sourceOf = (destination: OutputDestination, sources: readonly RenderSource[]): RenderSource | null =>
  sources.find(({ id }) => id === destination.renderSourceId) ?? null

export function groupDestinationsByRender(
  destinations: readonly OutputDestination[],
  sources: readonly RenderSource[],
  context: TargetContext,
): DestinationRenderGroup[] {
  const groups = new Map<string, DestinationRenderGroup>()
  for (const destination of destinations) {
    const target = resolveRenderTarget(destination, sourceOf(destination, sources), context)
    const group = groups.get(targetKey(target)) ?? { ...target, destinationIds: [] }
    group.destinationIds.push(destination.id)
    groups.set(targetKey(target), group)
  }
  return [...groups.values()]
}

/** What is on no bus goes with the primary one. */
export const busOfSource = (buses: readonly ConsoleBus[], sourceId: string | undefined): ConsoleBus | undefined =>
  buses.find(({ renderSourceIds }) => sourceId !== undefined && renderSourceIds.includes(sourceId)) ?? buses[0]

/** Whether a picture for a bus reaches a renderer. Without a bus it is the program's. */
export function isServedByBus(buses: readonly ConsoleBus[], sourceId: string | undefined, busId: string | null) {
  const bus = busOfSource(buses, sourceId)
  return busId ? bus?.id === busId : bus === buses[0] || bus?.mode === 'follow'
}

export const armedOnBus = (workspace: PresentingWorkspace | null, busId: string | null): OutputDestination[] =>
  workspace?.destinations.filter(
    ({ status, renderSourceId }) => status === 'armed' && isServedByBus(workspace.buses, renderSourceId, busId),
  ) ?? []

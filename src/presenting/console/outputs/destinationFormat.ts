import type { OutputDestination, RenderSource } from '../../../hooks/editorStore/consoleRecords.ts'
import type { Size } from '../../../layers/mask.ts'
import {
  CANVAS_FORMAT_PRESETS,
  DEFAULT_CANVAS_SIZE,
  getCanvasFormat,
  normalizeFormatId,
  type CanvasFormat,
  type CanvasIntent,
} from '../../../model/canvasFormats.ts'
import { isLocalDestination } from './destinationKinds.ts'

export interface DestinationRenderContext {
  fileFormats?: readonly CanvasFormat[] | undefined
  workspaceActiveThemeId?: string | null
}
export interface DestinationRender {
  /** Null follows the console's format. */
  formatId: string | null
  format: CanvasFormat | null
  intent: CanvasIntent | null
  /** Null leaves the presentation its own. */
  themeId: string | null
  source: 'pin' | 'renderer-format' | 'follow-active' | 'resolved'
}
export interface RendererFormat extends Omit<DestinationRender, 'source'> {
  fluid: boolean
  themeIsOverride: boolean
}

const PHONE_FORMAT_ID = 'orvane-fluid'

/** One name for the picture of a format under a theme. */
export const formatThemeKey = (formatId: string | null, themeId: string | null): string =>
  `${formatId ? normalizeFormatId(formatId) : ''}|${themeId ?? ''}`

const textOption = ({ opts }: OutputDestination, name: string): string | null =>
  typeof opts[name] === 'string' && opts[name] ? opts[name] : null
export const pinnedFormatOf = (destination: OutputDestination) => textOption(destination, 'requestedFormatId')
export const ownThemeOf = (destination: OutputDestination) =>
  textOption(destination, destination.kind === 'ov-device' ? 'screenThemeId' : 'stageThemeId')

const isSize = (value: unknown): value is Size => {
  const { width, height } = (value ?? {}) as Partial<Size>
  return Number(width) > 0 && Number(height) > 0
}
/** Null where the device decides. */
export function fixedOutputSize({ kind, opts }: OutputDestination): Size | null {
  if (kind === 'decklink') {
    const height = Number.parseInt(String(opts['displayMode']), 10)
    return height >= 720 ? { width: Math.round((height * 16) / 9), height } : null
  }
  const size = kind === 'native-display' ? opts['nativeSize'] : opts
  return isSize(size) ? { width: size.width, height: size.height } : null
}
const destinationOutputSize = (destination: OutputDestination): Size =>
  destination.kind === 'broadcast'
    ? getCanvasFormat(PHONE_FORMAT_ID)!
    : (fixedOutputSize(destination) ?? DEFAULT_CANVAS_SIZE)

/** 0 for two of one shape. */
export const shapeDistance = (a: Size, b: Size): number => Math.abs(Math.log(a.width / a.height / (b.width / b.height)))

/** Of those that serve the purpose the one nearest in shape; among equals the presentation's own. */
function formatFor(
  intent: CanvasIntent,
  isFluid: boolean,
  size: Size,
  context: DestinationRenderContext,
): CanvasFormat | null {
  if (isFluid) return getCanvasFormat(PHONE_FORMAT_ID, context.fileFormats)!
  const serving = [...(context.fileFormats ?? []), ...CANVAS_FORMAT_PRESETS].filter(
    (format) => format.intent === intent && format.layoutMode !== 'fluid',
  )
  const rank = (format: CanvasFormat) => Math.round(shapeDistance(format, size) * 50)
  return serving.toSorted((a, b) => rank(a) - rank(b))[0] ?? null
}

function chooseFormat(
  destination: OutputDestination | null,
  source: RenderSource | null,
  context: DestinationRenderContext,
): Omit<DestinationRender, 'themeId'> {
  const isFluid = source?.layoutMode === 'fluid'
  const intent = source?.intent ?? (isFluid ? 'presentation' : null)
  const pin = destination && pinnedFormatOf(destination)
  const named = pin ?? (intent ? null : source?.formatId)
  if (named) {
    const format = getCanvasFormat(named, context.fileFormats) ?? null
    const how = pin ? 'pin' : 'renderer-format'
    return { formatId: normalizeFormatId(named), format, intent: format?.intent ?? intent, source: how }
  }
  const size = destination ? destinationOutputSize(destination) : DEFAULT_CANVAS_SIZE
  const format = intent && formatFor(intent, isFluid, size, context)
  if (!format) return { formatId: null, format: null, intent: null, source: 'follow-active' }
  return { formatId: normalizeFormatId(format.id), format, intent, source: 'resolved' }
}

/** Without a destination: what the renderer would give one of the usual size. */
export function resolveDestinationFormat(
  destination: OutputDestination | null,
  source: RenderSource | null,
  context: DestinationRenderContext,
): DestinationRender {
  const chosen = chooseFormat(destination, source, context)
  const showsStage = !destination || isLocalDestination(destination.kind)
  const intent = chosen.intent === 'stage' && !showsStage ? 'presentation' : chosen.intent
  const ofStage = intent === 'stage' ? context.workspaceActiveThemeId : null
  return { ...chosen, intent, themeId: (destination && ownThemeOf(destination)) ?? source?.themeId ?? ofStage ?? null }
}

/** What a renderer makes, judged by the first of its destinations. */
export function resolveRendererFormat(
  source: RenderSource | null,
  destinations: readonly OutputDestination[],
  context: DestinationRenderContext,
): RendererFormat {
  const first = destinations[0] ?? null
  const destinationRender = resolveDestinationFormat(first, source, context)
  return {
    formatId: destinationRender.formatId,
    format: destinationRender.format,
    themeId: destinationRender.themeId,
    intent: source ? (source.intent ?? null) : destinationRender.intent,
    fluid: source?.layoutMode === 'fluid',
    themeIsOverride: Boolean((first && ownThemeOf(first)) ?? source?.themeId),
  }
}

import type {
  ConsoleFormat,
  DestinationKind,
  DestinationStatus,
  OutputDestination,
} from '../../../hooks/editorStore/consoleRecords.ts'
import type { Size } from '../../../layers/mask.ts'
import { CANVAS_FORMAT_PRESETS, sameFormat, type CanvasIntent, getCanvasFormat } from '../../../model/canvasFormats.ts'
import { ownThemeOf } from './destinationFormat.ts'
import { isLocalDestination } from './destinationKinds.ts'

export const screenIntents: readonly CanvasIntent[] = ['presentation', 'stage', 'broadcast', 'signage']
const intentLabels: Record<CanvasIntent, string> = {
  presentation: 'Main Screen',
  stage: 'Confidence Monitor',
  broadcast: 'Broadcast',
  signage: 'Signage',
  social: 'Social',
  print: 'Print',
  'lower-third': 'Lower Third',
}
export const screenIntentLabel = (intent: CanvasIntent | null): string =>
  intent ? intentLabels[intent] : 'Follows the view'

export const contentFlagLabels = {
  showOverlays: 'Overlays',
  showBackgrounds: 'Backgrounds',
  showAnimations: 'Animations',
}

const kindLabels: Record<DestinationKind, string> = {
  'native-display': 'system screen',
  ndi: 'NDI output',
  decklink: 'DeckLink',
  virtualcam: 'virtual camera',
  broadcast: 'broadcast',
  popout: 'pop-out window',
  'ov-device': 'paired screen',
  rtmp: 'RTMP stream',
  record: 'recording',
}
export const destinationKindLabel = (kind: DestinationKind): string => kindLabels[kind] ?? kind

export function destinationSummary({ kind, opts }: OutputDestination): string {
  const text = (name: string, otherwise: string) => String((opts[name] as string | number | undefined) || otherwise)
  const summaries: Record<DestinationKind, string> = {
    'native-display': text('displayLabel', 'no display picked'),
    ndi: text('sourceName', ''),
    decklink: text('deviceLabel', 'no device picked'),
    virtualcam: 'Hesk Editor Camera',
    broadcast: 'Orvane session',
    popout: `${text('width', '1280')}×${text('height', '720')} window`,
    'ov-device': text('screenName', 'Paired screen'),
    rtmp: text('url', 'no ingest URL set'),
    record: text('folder', 'Recordings folder'),
  }
  return summaries[kind] ?? 'from a newer version'
}

/** Null where there is nothing to say yet, or nothing beside its name. */
export function destinationShortSummary(destination: OutputDestination): string | null {
  const { kind, opts } = destination
  if (kind === 'native-display' || kind === 'rtmp')
    return (opts[kind === 'rtmp' ? 'url' : 'displayLabel'] as string | undefined) || null
  return ['decklink', 'ov-device'].includes(kind) || !Object.hasOwn(kindLabels, kind)
    ? null
    : destinationSummary(destination)
}

const statusTexts: Record<DestinationStatus, string> = {
  'not-armed': 'Off',
  arming: 'Opening…',
  armed: 'On',
  disarming: 'Closing…',
  error: 'It could not be opened.',
}
export function destinationStatusText({ status, errorMessage, recovering, displayCoverage }: OutputDestination) {
  if (status === 'error' && errorMessage) return errorMessage
  if (recovering) return 'Output lost — recovering…'
  return status === 'armed' && displayCoverage?.covering === false ? 'On, in a window' : statusTexts[status]
}

interface AssignedContent {
  presentationIds: string[]
  names: string[]
  notified: boolean
}
function describeAssigned({ presentationIds: { length }, names: [first], notified }: AssignedContent): string {
  if (!length) return 'Cleared — this screen has nothing to play'
  const named = `“${first}”${length > 1 ? ` +${length - 1} more` : ''}`
  const content = first ? named : `${length} ${length === 1 ? 'item' : 'items'}`
  return notified
    ? `Sent ${content} — the screen plays it on its own`
    : `Sent ${content} — it'll pick this up when it wakes`
}

export function pairedScreenStatus(screen: OutputDestination, isSessionLive: boolean) {
  const { status, opts } = screen
  const assigned = opts['assignedContent'] as AssignedContent | undefined
  const hasContent = Boolean(assigned?.presentationIds.length)
  const known = { hasContent, meta: [opts['screenName'], opts['churchName']].filter(Boolean).join(' · ') }
  const statusText = statusTexts[status]
  if (status === 'armed') {
    const ended = 'Session ended — the screen is no longer showing it'
    return { ...known, statusText, note: isSessionLive ? 'Session pushed to this screen' : ended }
  }
  if (assigned) {
    const plays = hasContent && status !== 'error'
    return { ...known, statusText: plays ? 'Playing on its own' : statusText, note: describeAssigned(assigned) }
  }
  const isIdle = status === 'not-armed' && !isSessionLive
  return { ...known, statusText, note: isIdle ? 'Send it something to play, or start a session.' : null }
}

export function summarizeRendererTheme(
  destinations: readonly OutputDestination[],
  themes: readonly { id: string; name: string }[],
  rendererThemeId: string | null,
): { label: string; themeId: string | null; mixed: boolean } {
  const screens = destinations.filter(({ kind }) => isLocalDestination(kind))
  const worn = new Set(screens.map((screen) => ownThemeOf(screen) ?? rendererThemeId))
  if (worn.size > 1) return { label: 'Mixed', themeId: null, mixed: true }
  const [themeId = rendererThemeId] = worn
  const label = themeId ? (themes.find(({ id }) => id === themeId)?.name ?? 'Theme missing') : 'Auto'
  return { label, themeId, mixed: false }
}

export interface FormatOption {
  id: string
  name: string
  detail: string
  inPresentation: boolean
  intentBadge: string | null
}
const shapes = ['Widescreen', 'Ultrawide', 'Square', 'Portrait', 'Other'] as const
function shapeOf({ width, height }: Partial<Size>): (typeof shapes)[number] {
  if (!width || !height) return 'Other'
  if (width === height) return 'Square'
  if (width < height) return 'Portrait'
  return width / height > 2 ? 'Ultrawide' : 'Widescreen'
}

/** What a screen can be pinned to, by shape; in each group the presentation's own formats come first. */
export function buildRenderFormatOptionGroups(own: readonly ConsoleFormat[]) {
  const others = CANVAS_FORMAT_PRESETS.filter((preset) => !own.some(({ id }) => sameFormat(id, preset.id)))
  const all = [...own, ...others.map(({ id, label }): ConsoleFormat => ({ id, name: label }))]
  const options = all.flatMap((format) => {
    const preset = getCanvasFormat(format.id)
    if (preset?.intent === 'print' || preset?.intent === 'stage') return []
    const { width, height } = preset ?? format
    const intent = preset?.intent ?? ''
    const option: FormatOption = {
      id: format.id,
      name: format.name,
      detail: width && height ? `${width}×${height}` : '',
      inPresentation: own.includes(format),
      intentBadge: format.name.toLowerCase().includes(intent) ? null : intent,
    }
    return [{ option, shape: shapeOf({ width, height }) }]
  })
  return shapes
    .map((label) => ({ label, options: options.filter(({ shape }) => shape === label).map(({ option }) => option) }))
    .filter((group) => group.options.length)
}

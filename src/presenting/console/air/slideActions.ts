import type { LayerTargets } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { CanvasIntent } from '../../../services/projectFolder/model/canvasFormats.ts'
import { isRecord } from '../../../services/projectFolder/model/equality.ts'
import type { HeskSlide } from '../../../services/projectFolder/model/records.ts'
import { ovcHoldDestination } from '../outputs/destinations.ts'
import { ovcSetRenderSourceIntent, ovcSetRenderSourceStageTheme } from '../outputs/routing.ts'
import { consolePorts, type ProviderBinding } from '../ports.ts'
import { ovcClearAll, ovcClearBackground, ovcClearSlide } from './clears.ts'
import { ovcClearOverlays } from './overlays.ts'

export const LOCAL_PROVIDER = 'local'
type Options = Record<string, string | undefined>

export const actionsOf = (slide: Pick<HeskSlide, 'actions'> | undefined): ProviderBinding[] =>
  (slide?.actions ?? [])
    .filter((action) => isRecord(action) && typeof action['actionId'] === 'string')
    .map((action) => ({ options: {}, ...(action as Omit<ProviderBinding, 'options'>) }))

const isLocal = (action: ProviderBinding, actionId: string) =>
  action.providerId === LOCAL_PROVIDER && action.actionId === actionId
const clearsBackground = (action: ProviderBinding) =>
  isLocal(action, 'clear') && action.options['target'] === 'background'

/** Those that shape the slide's own picture, and so must be known before it is made. */
function splitAtWait(slide: HeskSlide): [before: ProviderBinding[], after: ProviderBinding[]] {
  const actions = actionsOf(slide)
  const wait = actions.findIndex((action) => isLocal(action, 'wait'))
  return wait < 0 ? [actions, []] : [actions.slice(0, wait), actions.slice(wait)]
}
const clearsAll = (action: ProviderBinding) => isLocal(action, 'clear') && action.options['target'] === 'all'
export const endsBackground = (slide: HeskSlide): boolean =>
  splitAtWait(slide)[0].some((action) => clearsBackground(action) || clearsAll(action))
export const layerTargetsOf = (slide: HeskSlide): LayerTargets | null =>
  (actionsOf(slide).findLast((action) => isLocal(action, 'layers') && isRecord(action.options['targets']))?.options[
    'targets'
  ] as LayerTargets | undefined) ?? null

const eachSource = (screen: string | undefined, change: (sourceId: string) => Promise<void>) => {
  const sources = useEditorStore.getState().ovcWorkspace?.renderSources ?? []
  return Promise.all(sources.filter(({ id }) => screen === 'all' || id === screen).map(({ id }) => change(id)))
}
const clears = new Map<string | undefined, () => Promise<void>>([
  ['all', () => ovcClearAll()],
  ['slide', () => ovcClearSlide()],
  ['overlay', () => ovcClearOverlays()],
  ['background', () => ovcClearBackground()],
])
const localActions = new Map<string, (options: Options) => Promise<unknown> | undefined>([
  ['clear', ({ target }) => clears.get(target)?.()],
  ['hold_screen', ({ screen = '', mode }) => ovcHoldDestination(screen, mode as 'hold' | undefined)],
  [
    'set_screen_theme',
    ({ screen, theme }) => eachSource(screen, (id) => ovcSetRenderSourceStageTheme(id, theme || null)),
  ],
  [
    'set_screen_intent',
    ({ screen, intent }) => eachSource(screen, (id) => ovcSetRenderSourceIntent(id, (intent || null) as CanvasIntent)),
  ],
])

function run(action: ProviderBinding): void {
  if (isLocal(action, 'layers')) return
  const own = action.providerId === LOCAL_PROVIDER ? localActions.get(action.actionId) : undefined
  const start = async () => (own ? own(action.options as Options) : consolePorts.showControl.runAction(action))
  start().catch((error: unknown) => console.error(`[ovc] The action "${action.actionId}" failed:`, error))
}

async function runLater(actions: ProviderBinding[], isOnAir: () => boolean): Promise<void> {
  for (const action of actions) {
    if (isLocal(action, 'wait')) await new Promise((resolve) => setTimeout(resolve, Number(action.options['ms']) || 0))
    else if (isOnAir()) run(action)
  }
}

/**
 * Starts a slide's actions, right before it goes on air; none holds it up. What comes after a wait is left out when the
 * slide has gone by then: it would clear or hold another one.
 */
export function runSlideActions(slide: HeskSlide, isOnAir: () => boolean): void {
  const [now, later] = splitAtWait(slide)
  const isOverlay = slide.tier === 'overlay'
  for (const action of now) {
    // The slide that comes takes the place of the one before, and of the background, by itself.
    if (isOverlay || !isLocal(action, 'clear')) run(action)
    else if (clearsAll(action) || action.options['target'] === 'overlay') void ovcClearOverlays()
  }
  void runLater(later, isOnAir)
}

import type { LayerTargets } from '../../../hooks/editorStore/consoleRecords.ts'
import { isRecord } from '../../../model/equality.ts'
import type { HeskSlide } from '../../../model/records.ts'
import {
  LOCAL_PROVIDER,
  readBindings,
  runProviderAction,
  type ProviderBinding,
} from '../../../services/providers/index.ts'
import { ovcClearOverlays } from './overlays.ts'

export const actionsOf = (slide: Pick<HeskSlide, 'actions'> | undefined): ProviderBinding[] =>
  readBindings(slide?.actions)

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

/** What a slide hides is part of its own picture. */
function run(action: ProviderBinding): void {
  if (!isLocal(action, 'layers')) void runProviderAction(action)
}

async function runLater(actions: ProviderBinding[], isOnAir: () => boolean): Promise<void> {
  for (const action of actions) {
    if (isLocal(action, 'wait')) await runProviderAction(action)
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

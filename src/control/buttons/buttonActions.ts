import { normalizeWebsiteUrl } from '../../../bridge/webAddresses.ts'
import type { ButtonAction, ControlButton } from '../../hooks/editorStore/controlPagesSlice.ts'
import { playPresentation } from '../../playlists/index.ts'
import {
  consolePorts,
  ctrlClearLayer,
  hideOverlayAfter,
  isOverlayOn,
  listOverlays,
  loadOverlayPouring,
  ovcRunClear,
  ovcShowOverlayFor,
  type ClearKind,
} from '../../presenting/console/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  describeAction,
  findProvider,
  listMacros,
  runMacro,
  runProviderAction,
} from '../../services/providers/index.ts'

const httpTimeoutMs = 5000

export interface ActionChoice {
  name: string
  /** What a new button of this kind starts with, and what a stored one is known by. */
  action: ButtonAction
  /** Which fields it needs in the dialog. */
  fields?: 'presentation' | 'address' | 'binding' | 'macro' | 'overlay' | 'pouredOverlay'
  /** What it does, where that says more than its name. */
  describe?: (action: ButtonAction) => string | undefined
  isComplete?: (action: ButtonAction) => boolean
  run: (action: ButtonAction) => unknown
}

async function present({ presentationRef, presentationName = 'The presentation' }: ButtonAction): Promise<void> {
  if (consolePorts.relay({ id: 'ov_presentation_button', args: { presentationRef } })) return
  if (!(await playPresentation(presentationRef!)))
    throw new Error(`"${presentationName}" could not be shown. The screens keep what they show.`)
}

/** Devices in the room mostly speak plain http, so the scheme is never guessed. */
const addressOf = ({ httpUrl = '' }: ButtonAction) =>
  /^\s*https?:\/\//i.test(httpUrl) ? normalizeWebsiteUrl(httpUrl) : null

/** The host asks: a page may not read the answer of most devices. Only the device is named, as a path can hold a key. */
async function callAddress(action: ButtonAction): Promise<void> {
  const address = new URL(addressOf(action)!)
  const answer = await globalThis.desktopAPI?.probe(address.href, httpTimeoutMs)
  if (!answer?.status) throw new Error(`${address.host} did not answer.`)
  if (!answer.ok) throw new Error(`${address.host} did not take that (${answer.status}).`)
}

const findOverlay = (slideId: string | undefined) =>
  listOverlays(useEditorStore.getState()).find(({ slide }) => slide.id === slideId)?.slide
const hasTarget = ({ localTarget }: ButtonAction) => Boolean(localTarget)

async function showOverlay({ localTarget, showForMs = 0, transition }: ButtonAction): Promise<void> {
  if (!findOverlay(localTarget)) throw new Error("This button's overlay is not there.")
  await ovcShowOverlayFor(localTarget!, showForMs, transition)
}

/** Made anew each time that it comes, so that it follows its theme. */
export async function pourOverlay(
  action: Pick<ButtonAction, 'localTarget' | 'pourSpec' | 'showForMs' | 'transition'>,
): Promise<void> {
  const { localTarget: slideId = '', pourSpec, showForMs = 0, transition } = action
  const isShowing = !isOverlayOn(slideId)
  if (consolePorts.relay({ id: 'ov_pour_overlay', args: { slideId, pourSpec, ...(transition && { transition }) } }))
    return hideOverlayAfter(slideId, isShowing ? showForMs : 0, transition)
  const { ovcActiveOverlayIds, ctrlPouredOverlaySlides } = useEditorStore.getState()
  try {
    const slide =
      !ovcActiveOverlayIds.includes(slideId) &&
      (await (await loadOverlayPouring()).pourButtonOverlaySlide({ ...pourSpec!, slideId }))
    if (slide) useEditorStore.getState().ctrlSetPouredOverlaySlide(slideId, slide)
  } catch (error) {
    if (!ctrlPouredOverlaySlides[slideId]) throw error
    console.warn('[ctrl] pourOverlay pour failed, arming last-known pour', error)
  }
  await ovcShowOverlayFor(slideId, showForMs, transition)
}

const local = (name: string, localAction: string, kind: ClearKind): ActionChoice => ({
  name,
  action: { type: 'local', localAction },
  run: () => ovcRunClear(kind),
})

export const actionChoices: readonly ActionChoice[] = [
  {
    name: 'Show a presentation',
    action: { type: 'presentation' },
    isComplete: ({ presentationRef }) => ['hesk', 'pp'].includes(presentationRef?.source ?? ''),
    fields: 'presentation',
    // It may have been renamed since.
    describe: ({ presentationRef: ref, presentationName }) =>
      (ref?.source === 'hesk' && getLibraryService().resolveFileRef(ref)?.meta.name) || presentationName,
    run: present,
  },
  {
    name: 'Show an overlay',
    action: { type: 'local', localAction: 'toggleOverlay' },
    fields: 'overlay',
    describe: ({ localTarget }) => findOverlay(localTarget)?.name,
    isComplete: hasTarget,
    run: showOverlay,
  },
  {
    name: 'Show an overlay of its own',
    action: { type: 'local', localAction: 'pourOverlay' },
    fields: 'pouredOverlay',
    describe: ({ pourSpec }) => Object.values(pourSpec?.content ?? {})[0],
    isComplete: (action) => hasTarget(action) && Boolean(action.pourSpec),
    run: pourOverlay,
  },
  {
    name: 'Run a macro',
    action: { type: 'local', localAction: 'runMacro' },
    fields: 'macro',
    describe: ({ localTarget }) => listMacros().find(({ id }) => id === localTarget)?.name,
    isComplete: hasTarget,
    run: ({ localTarget }) => runMacro(localTarget!),
  },
  local('Clear all', 'clearAll', 'all'),
  local('Clear slide', 'clearSlide', 'slide'),
  local('Clear background', 'clearBackground', 'background'),
  local('Clear overlays', 'clearOverlays', 'overlays'),
  ...['slide', 'media', 'props', 'audio'].map((ppTarget) => ({
    name: `ProPresenter: clear ${ppTarget}`,
    action: { type: 'propresenter', ppAction: 'clearLayer', ppTarget },
    run: () => ctrlClearLayer(ppTarget),
  })),
  {
    name: 'Call a web address',
    action: { type: 'http' },
    isComplete: (action) => addressOf(action) !== null,
    fields: 'address',
    run: callAddress,
  },
  {
    name: 'Another action',
    action: { type: 'databinding' },
    fields: 'binding',
    describe: ({ binding }) => binding && describeAction(binding),
    isComplete: ({ binding }) => Boolean(binding?.actionId),
    run: ({ binding }) => runProviderAction(binding!),
  },
]

export function choiceOf(stored: ButtonAction): ActionChoice | undefined {
  // A module's action runs as that of any other provider.
  const action = stored.type === 'companion' && stored.binding ? { ...stored, type: 'databinding' } : stored
  return actionChoices.find((choice) =>
    Object.entries(choice.action).every(([field, value]) => action[field as keyof ButtonAction] === value),
  )
}

/** False while the module behind it is off or missing. */
export const isActionOffered = ({ binding }: ButtonAction): boolean =>
  !binding || (findProvider(binding.providerId)?.actions.has(binding.actionId) ?? false)

export function canRunAction(action: ButtonAction): boolean {
  const choice = choiceOf(action)
  return choice !== undefined && (choice.isComplete?.(action) ?? true)
}

/** What a button without a label is called. */
export const describeButtonAction = (action: ButtonAction): string =>
  String(choiceOf(action)?.describe?.(action) ?? choiceOf(action)?.name ?? 'Button')
export const labelOf = ({ label, action }: ControlButton): string => label || describeButtonAction(action)

/** Never fails: the person is told what did not happen. */
export async function executeButtonAction(action: ButtonAction): Promise<void> {
  try {
    if (!canRunAction(action)) throw new Error("This button's action is not available here.")
    await choiceOf(action)!.run(action)
  } catch (error) {
    toastService.error(errorText(error))
  }
}

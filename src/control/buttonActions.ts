import { normalizeWebsiteUrl } from '../../bridge/webAddresses.ts'
import type { ButtonAction } from '../hooks/editorStore/controlPagesSlice.ts'
import { playPresentation } from '../playlists/index.ts'
import {
  consolePorts,
  ctrlClearLayer,
  ovcClearAll,
  ovcClearBackground,
  ovcClearOverlays,
  ovcClearSlide,
} from '../presenting/console/index.ts'
import { errorText } from '../services/app/errorText.ts'
import { toastService } from '../services/app/toastService.ts'

const httpTimeoutMs = 5000

export interface ActionChoice {
  name: string
  /** What a new button of this kind starts with, and what a stored one is known by. */
  action: ButtonAction
  isComplete?: (action: ButtonAction) => boolean
  run: (action: ButtonAction) => unknown
}

async function present({ presentationRef, presentationName = 'The presentation' }: ButtonAction): Promise<void> {
  if (consolePorts.relay({ name: 'ov_presentation_button', presentationRef })) return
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

const local = (name: string, localAction: string, clear: () => unknown): ActionChoice => ({
  name,
  action: { type: 'local', localAction },
  run: () => clear(),
})

export const actionChoices: readonly ActionChoice[] = [
  {
    name: 'Show a presentation',
    action: { type: 'presentation' },
    isComplete: ({ presentationRef }) => ['hesk', 'pp'].includes(presentationRef?.source ?? ''),
    run: present,
  },
  local('Clear all', 'clearAll', ovcClearAll),
  local('Clear slide', 'clearSlide', ovcClearSlide),
  local('Clear background', 'clearBackground', ovcClearBackground),
  local('Clear overlays', 'clearOverlays', ovcClearOverlays),
  ...['slide', 'media', 'props', 'audio'].map((ppTarget) => ({
    name: `ProPresenter: clear ${ppTarget}`,
    action: { type: 'propresenter', ppAction: 'clearLayer', ppTarget },
    run: () => ctrlClearLayer(ppTarget),
  })),
  {
    name: 'Call a web address',
    action: { type: 'http' },
    isComplete: (action) => addressOf(action) !== null,
    run: callAddress,
  },
]

export const choiceOf = (action: ButtonAction): ActionChoice | undefined =>
  actionChoices.find((choice) =>
    Object.entries(choice.action).every(([field, value]) => action[field as keyof ButtonAction] === value),
  )

export function canRunAction(action: ButtonAction): boolean {
  const choice = choiceOf(action)
  return choice !== undefined && (choice.isComplete?.(action) ?? true)
}

/** What a button without a label is called. */
export const describeButtonAction = (action: ButtonAction): string =>
  String(action.presentationName ?? choiceOf(action)?.name ?? 'Button')

/** Never fails: the person is told what did not happen. */
export async function executeButtonAction(action: ButtonAction): Promise<void> {
  try {
    if (!canRunAction(action)) throw new Error("This button's action is not available here.")
    await choiceOf(action)!.run(action)
  } catch (error) {
    toastService.error(errorText(error))
  }
}

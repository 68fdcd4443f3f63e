import type { OutputDisplayInfo } from '../../../../bridge/areas/outputs.ts'
import type { OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import {
  changeDestination,
  findDestination,
  listDestinations,
  ovcArmDestination,
  ovcDisarmDestination,
} from './destinations.ts'

const lookAgainMs = 2000
const watched = new Set<string>()

/** Plugged in anew, a display can get another id, and the operator may have given the output a name of its own. */
function findAgain(
  { id, label, opts }: OutputDestination,
  displays: OutputDisplayInfo[],
): OutputDisplayInfo | undefined {
  const idOf = (one: OutputDisplayInfo) => String(one.id)
  const others = listDestinations().filter((one) => one.id !== id)
  const isTaken = (display: OutputDisplayInfo) => others.some((one) => String(one.opts['displayId']) === idOf(display))
  return (
    displays.find((display) => idOf(display) === String(opts['displayId'])) ??
    displays.find((display) => [label, opts['displayLabel']].includes(display.label) && !isTaken(display))
  )
}

/** Still on, in the window that took the picture over. */
const isWaiting = (destination: OutputDestination | undefined): destination is OutputDestination =>
  destination?.status === 'armed' && destination.displayCoverage?.covering === false

async function comeBack(id: string, display: OutputDisplayInfo): Promise<void> {
  // A window on the operator's screen can't become one that covers a display.
  await ovcDisarmDestination(id, { silent: true })
  changeDestination(id, (one) => ({ ...one, opts: { ...one.opts, displayId: display.id } }))
  await ovcArmDestination(id, { silent: true })
  toastService.success(`"${display.label}" is back.`)
}

/** A loose cable must not leave the room without its picture until somebody finds the right switch. */
export function watchLostDisplay(id: string): void {
  if (watched.has(id)) return
  watched.add(id)
  const look = async () => {
    const destination = findDestination(id)
    if (!isWaiting(destination)) return watched.delete(id)
    const displays = await globalThis.desktopAPI?.orvanePopout.listDisplays().catch(() => null)
    const display = displays && findAgain(destination, displays)
    // The editor is moved onto the projector when the operator's own display goes to sleep, and back when it wakes.
    if (!display || display.hasEditorWindow) return setTimeout(look, lookAgainMs)
    watched.delete(id)
    if (isWaiting(findDestination(id))) await comeBack(id, display)
  }
  setTimeout(look, lookAgainMs)
}

/** Its display was not there when it was turned on. One that is there and is not covered would only flicker. */
const isMissing = (destination: OutputDestination | undefined) =>
  isWaiting(destination) && destination.displayCoverage?.displayName === undefined

/** The projector is often plugged in after its output was turned on. */
export function followMissingDisplays(): void {
  useEditorStore.subscribe(({ ovcWorkspace: now }, { ovcWorkspace: before }) => {
    if (now === before) return
    for (const destination of now?.destinations ?? [])
      if (isMissing(destination) && !isMissing(before?.destinations.find(({ id }) => id === destination.id)))
        watchLostDisplay(destination.id)
  })
}

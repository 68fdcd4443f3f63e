import { createFill } from '../../fills/createFill.ts'
import type { GuestLayout, LiveGuest } from '../../hooks/editorStore/liveGuestsSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { createShapeLayer } from '../../layers/factories.ts'
import type { HeskSlide } from '../../model/records.ts'
import {
  buildClearedDeck,
  isOverlayOn,
  openConsoleTab,
  repaintOverlaysOnOutputs,
  type OverlayEntry,
} from '../../presenting/console/forAudience/index.ts'
import { loadOverlayPouring, ovcToggleOverlay } from '../../presenting/console/index.ts'
import { toastService } from '../../services/app/toastService.ts'
import { useGuestInFocus } from '../panels/dialogRequests.ts'

const { getState } = useEditorStore
const stage = { width: 1920, height: 1080 }
const boxes: Record<GuestLayout, { x: number; y: number; width: number; height: number }> = {
  full: { x: 0, y: 0, ...stage },
  // The join code has the middle of the right side, a nameplate the lower left.
  corner: { x: 48, y: 48, width: 576, height: 324 },
  'lower-third': { x: 1424, y: 796, width: 448, height: 252 },
}

export const findGuest = (key: string): LiveGuest | undefined =>
  getState().liveGuests.find(({ inputKey }) => inputKey === key)
export const pictureOverlayId = (inputKey: string): string => `${inputKey}:picture`
export const nameplateOverlayId = (inputKey: string): string => `${inputKey}:nameplate`

function pictureSlideOf({ inputKey, sessionCode, slot, label, layout = 'corner' }: LiveGuest): HeskSlide {
  const id = pictureOverlayId(inputKey)
  const liveInput = { protocol: 'guest', source: `${sessionCode}/${slot}` }
  const fills = [{ ...createFill('video', { video: { liveInput, fit: 'cover' } }), id: `${id}:fill` }]
  const box = createShapeLayer(0, 0, 'rect')
  const layer = { ...box, ...boxes[layout], id: `${id}:layer`, shape: { ...box.shape!, fills } }
  return { ...buildClearedDeck('hd', stage, [layer]).slide, id, name: label, tier: 'overlay' }
}

const nameplates = new Map<string, HeskSlide>()
function editGuestOverlay(inputKey: string, { name }: HeskSlide): void {
  openConsoleTab('Guests')
  useGuestInFocus.setState({ inputKey })
  toastService.info(`Opened Guests — change “${name}”’s layout there.`)
}
/** Nobody who is still in the lobby has any. */
export const listGuestOverlays = (): OverlayEntry[] =>
  getState()
    .liveGuests.filter(({ admittedAt }) => admittedAt !== null)
    .flatMap((guest) =>
      [pictureSlideOf(guest), nameplates.get(guest.inputKey) ?? []].flat().map((slide) => {
        const edit = () => editGuestOverlay(guest.inputKey, slide)
        return { slide, source: 'added' as const, projectPath: null, edit }
      }),
    )

async function setOverlay(id: string, isOn: boolean): Promise<void> {
  if (isOverlayOn(id) !== isOn) await ovcToggleOverlay(id)
  else if (isOn) await repaintOverlaysOnOutputs()
}
const isAdmitted = (inputKey: string) => typeof findGuest(inputKey)?.admittedAt === 'number'

/** Their sound follows the overlay, whoever switches that. */
export const guestSetOnScreen = (inputKey: string, isOn: boolean): Promise<void> =>
  setOverlay(pictureOverlayId(inputKey), isOn && isAdmitted(inputKey))
export function guestSetOverlayLayout(inputKey: string, layout: GuestLayout): Promise<void> {
  getState().guestSetLayout(inputKey, layout)
  return guestSetOnScreen(inputKey, true)
}

async function pourGuestNameplate({ inputKey, label, intakeName, intakeTitle }: LiveGuest): Promise<HeskSlide> {
  const { pourButtonOverlaySlide } = await loadOverlayPouring()
  const slide = await pourButtonOverlaySlide({
    slideId: nameplateOverlayId(inputKey),
    role: 'nameplate',
    content: { heading: intakeName?.trim() || label, ...(intakeTitle && { subheading: intakeTitle.trim() }) },
    media: {},
    addedFields: [],
    options: {},
    themeId: getState().activeThemeId,
    // Made for cameras: at the foot of the picture. That of a slide stands in its middle and dims the room.
    formatIds: ['broadcast'],
  })
  return { ...slide, name: `${label} nameplate` }
}
/** With the name as it is now: what a guest types later goes on air only when the operator shows it again. */
export async function guestSetNameplate(inputKey: string, isOn: boolean): Promise<void> {
  const guest = findGuest(inputKey)
  if (guest && isOn) nameplates.set(inputKey, await pourGuestNameplate(guest))
  await setOverlay(nameplateOverlayId(inputKey), isOn && isAdmitted(inputKey))
}

export async function takeGuestOffScreen(inputKey: string): Promise<void> {
  const leaving = [guestSetOnScreen(inputKey, false), guestSetNameplate(inputKey, false)]
  nameplates.delete(inputKey)
  await Promise.all(leaving)
}

import type { ScreenSetStatus } from '../../hooks/editorStore/audienceRecords.ts'
import type { OutputDestination } from '../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { visitMediaSpots } from '../../model/mediaSpots.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import {
  buildClearedDeck,
  buildRenderPlan,
  listDestinations,
  planForDestination,
  type RenderPlan,
} from '../../presenting/console/forAudience/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { liveValues } from '../../services/liveValues.ts'
import {
  clearDeviceScreenSet,
  getDeviceScreenSet,
  SCREEN_SET_MAX_BYTES,
  setDeviceScreenSet,
} from '../../services/orvane/client/index.ts'
import { isPublicUrl } from '../../services/orvane/delivery/context.ts'
import { withoutLocalAddresses } from '../../services/orvane/delivery/localAddresses.ts'
import { flattenChordDisplays } from '../../services/orvane/snapshot/chordText.ts'
import { composeLiveSnapshot } from '../../services/orvane/snapshot/compose.ts'
import { DEFAULT_SCREEN_FORMAT_ID, type SnapshotVariant } from '../../services/orvane/snapshot/records.ts'
import { allLayersOf, jsonBytes } from '../../services/orvane/snapshot/variants.ts'
import { isSessionLive, isViewer, logFailure, ovEnsureToken, serviceAccess } from '../session/access.ts'
import { renderTargetOf, type Deck } from '../session/decks.ts'
import { resolveMedia } from '../session/media.ts'

const { getState, setState } = useEditorStore

export const deviceIdOf = ({ opts }: OutputDestination): string =>
  typeof opts['deviceId'] === 'string' ? opts['deviceId'] : ''
export const listArmedScreens = (): OutputDestination[] =>
  listDestinations().filter((one) => one.kind === 'ov-device' && one.status === 'armed' && deviceIdOf(one))

/** Where each picture lies on the web, by its hash. Nothing when there is none. */
function pictureAddresses(variants: Record<string, SnapshotVariant>): Record<string, string> | undefined {
  const addresses: Record<string, string> = {}
  for (const layer of Object.values(variants).flatMap(allLayersOf))
    visitMediaSpots(layer, ({ assetHash, src }, { kind }) => {
      if (kind === 'image' && assetHash && src && isPublicUrl(src)) addresses[assetHash] = src
    })
  return Object.keys(addresses).length > 0 ? addresses : undefined
}

class ScreenSetTooLargeError extends Error {
  constructor(bytes: number) {
    const [size, limit] = [bytes, SCREEN_SET_MAX_BYTES].map((amount) => Math.round(amount / 1024))
    super(`Screen set is ${size} KB — over the ${limit} KB limit`)
  }
}

type RenderTarget = ReturnType<typeof renderTargetOf>
async function buildScreenSet(plan: RenderPlan, target: RenderTarget, state: SlideRenderState) {
  const { formatId, themeId } = target
  const canvasSize = { width: state.width, height: state.height }
  const overlays = (state.overlayLayers ?? []).map((layer): Layer => ({ ...layer, tier: 'overlay' }))
  const { slide, file } = buildClearedDeck(formatId, canvasSize, flattenChordDisplays([...state.layers, ...overlays]))
  const slideId = plan.picture.slide?.id ?? slide.id
  if (state.backgroundEnabled && state.backgroundColor)
    pickVariantEntry(slide)![1].backgroundColor = state.backgroundColor
  const presentation = { ...file, availableFormats: target.format ? [{ ...target.format, ...canvasSize }] : [] }
  const screenFormatIds = [formatId]
  const raw = composeLiveSnapshot({
    activePresentation: presentation,
    phoneFormatId: '',
    runtimeScreenFormatIds: screenFormatIds,
    values: {},
    scope: liveValues.scope(),
  })
  const { snapshot, substitutedFonts } = await resolveMedia(raw, plan.picture.projectPath, { screenFormatIds })
  const { slides, fonts } = withoutLocalAddresses(snapshot)
  const variants = Object.fromEntries(
    Object.entries(slides[0]!.variants).map(([key, variant]) => [key, { ...variant, canvasSize }]),
  )
  const assets = pictureAddresses(variants)
  const body = { slideId, formats: screenFormatIds, variants, assets, fonts, buildStep: state.buildStep }
  if (jsonBytes(body) > SCREEN_SET_MAX_BYTES) throw new ScreenSetTooLargeError(jsonBytes(body))
  return { body, status: { ok: true, themeId, formatId, slideId, substitutedFonts } }
}
/** One slide as this very screen is to show it, with its media and fonts on the web. Null when it has no picture for it. */
async function buildDeviceScreenSet(screen: OutputDestination, plan: RenderPlan) {
  const target = plan.formatByDest.get(screen.id) ?? renderTargetOf(screen)
  const state = await plan.renderStateFor(target)
  return state && buildScreenSet(plan, target, state)
}

/** By destination: what it was last sent; empty when it was told to follow the session. */
let sent = new Map<string, string>()
/** Screens for which a set is being made, and whether another was asked for meanwhile. */
const underWay = new Map<string, { isOvertaken: boolean }>()
export const resetScreenSets = (): void => void (sent = new Map())

function noteStatus(id: string, status: ScreenSetStatus | null): void {
  const { [id]: before, ...others } = getState().ovScreenSets
  if (JSON.stringify(before ?? null) !== JSON.stringify(status))
    setState({ ovScreenSets: status ? { ...others, [id]: status } : others })
}

/** Most screens play the session's own slides. One with a look, a format or a scene of its own needs a set, and so does a held one. */
function needsOwnSet(screen: OutputDestination, plan: RenderPlan): boolean {
  const { hasScreenTheme, formatId } = plan.formatByDest.get(screen.id) ?? renderTargetOf(screen)
  return (
    hasScreenTheme ||
    formatId !== DEFAULT_SCREEN_FORMAT_ID ||
    Boolean(plan.picture.busId) ||
    screen.id in getState().ovcHeldDestinationIds
  )
}

const prePoured = new Map<string, string>()
/** The next slide's pictures are then on the web before its press. */
function prePourNextScreenSet(screen: OutputDestination, { picture }: RenderPlan, slideId: string): void {
  const [slide, ...following] = picture.following ?? []
  if (slide && slideId !== prePoured.get(screen.id))
    void buildDeviceScreenSet(screen, buildRenderPlan({ ...picture, slide, following })).catch(() => {})
  prePoured.set(screen.id, slideId)
}

async function pushScreenSetToDevice(screen: OutputDestination, isOvertaken: () => boolean): Promise<void> {
  const [{ id }, deviceId, plan] = [screen, deviceIdOf(screen), planForDestination(screen)]
  const isHeld = id in getState().ovcHeldDestinationIds
  if (isHeld && sent.get(id)) return
  if (!needsOwnSet(screen, plan)) {
    if (sent.get(id) !== '') await clearDeviceScreenSet(serviceAccess(), deviceId)
    sent.set(id, '')
    return noteStatus(id, null)
  }
  const built = await buildDeviceScreenSet(screen, plan)
  // The show may have gone on meanwhile: a held screen keeps what it was held on.
  if (!built || (!isHeld && isOvertaken()) || !isSessionLive()) return
  const fingerprint = JSON.stringify(built.body)
  if (fingerprint !== sent.get(id))
    await setDeviceScreenSet(serviceAccess(), deviceId, { ...built.body, version: Date.now() })
  sent.set(id, fingerprint)
  noteStatus(id, built.status)
  prePourNextScreenSet(screen, plan, built.body.slideId)
}

async function pushCurrentScreenSetToDevice(id: string): Promise<void> {
  const running = underWay.get(id)
  if (running) return void (running.isOvertaken = true)
  const own = { isOvertaken: true }
  underWay.set(id, own)
  while (own.isOvertaken) {
    own.isOvertaken = false
    const screen = listArmedScreens().find((one) => one.id === id)
    if (!screen || !isSessionLive()) break
    await pushScreenSetToDevice(screen, () => own.isOvertaken).catch((error: unknown) => {
      logFailure(`[748] screen theme not sent to ${screen.label}`)(error)
      const { themeId, formatId } = renderTargetOf(screen)
      noteStatus(id, { ok: false, error: errorText(error), themeId, formatId, slideId: '', substitutedFonts: [] })
    })
  }
  underWay.delete(id)
}

/** After whatever may change what a paired screen shows. A set that is the same is not sent again. */
export function pushCurrentScreenSets(): void {
  if (isSessionLive() && getState().ovBroadcasting && !isViewer())
    for (const { id } of listArmedScreens()) void pushCurrentScreenSetToDevice(id)
}
export function retryScreenSets(): void {
  if (Object.values(getState().ovScreenSets).some(({ ok }) => !ok)) pushCurrentScreenSets()
}

/** What the service has for a screen beside the session's slides; null when it has nothing, or can't be asked. */
export async function ovcReadDeviceScreenSet(deviceId: string): Promise<object | null> {
  if (!(await ovEnsureToken({ isQuiet: true }))) return null
  const failed = logFailure(`[813] could not read the screen set for ${deviceId}`)
  return (await getDeviceScreenSet(serviceAccess(), deviceId).catch(failed)) ?? null
}

/** A screen with a look of its own gets the end card in that look, and must not keep the last slide. */
export async function ovcSendEndCardScreenSets(deck: Deck | null): Promise<void> {
  const slide = deck?.file.slides.find(({ tier }) => tier !== 'overlay')
  const end = async (screen: OutputDestination) => {
    const picture = slide && { ...deck!, slide, carried: null, formatId: DEFAULT_SCREEN_FORMAT_ID }
    const built = picture && (await buildDeviceScreenSet(screen, buildRenderPlan(picture)))
    const [access, deviceId] = [serviceAccess(), deviceIdOf(screen)]
    await (built
      ? setDeviceScreenSet(access, deviceId, { ...built.body, version: Date.now() })
      : clearDeviceScreenSet(access, deviceId))
  }
  await Promise.all(
    listArmedScreens()
      .filter(({ id }) => sent.get(id))
      .map(end),
  )
}

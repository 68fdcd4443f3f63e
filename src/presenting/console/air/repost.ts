import type { LiveSlide, OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { playlistThemeContext } from '../../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { getLayerFills } from '../../../layers/fillLists.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskSlide } from '../../../model/records.ts'
import { findPosition, stepFrom } from '../deck/playOrder.ts'
import { busOfSource } from '../outputs/renderGroups.ts'
import { listListeners, postPicture, prewarmPicture, type PostOptions } from './posting.ts'
import { buildRenderPlan, type Picture, type RenderPlan } from './renderPlan.ts'
import { backgroundOf, countBuildSteps, slideOfLive } from './renderStates.ts'

const { getState } = useEditorStore

/** What the buses show that don't follow the program. */
export const ownScenes = new Map<string, { picture: Picture; cueAt: number }>()

export function slidesAfter({ file, order }: LiveSlide, position: number): HeskSlide[] {
  const byId = new Map(file.slides.map((slide) => [slide.id, slide]))
  return order.slice(position + 1).flatMap(({ id }) => byId.get(id) ?? [])
}
const pictureOf = (live: LiveSlide): Picture => ({
  slide: slideOfLive(live) ?? null,
  following: slidesAfter(live, findPosition(live.order, live.slideId, live.stepIndex)),
  file: live.file,
  carried: getState().ovcLiveBackground,
  formatId: live.formatId,
  projectPath: live.projectPath,
  themes: live.themes,
  buildStep: live.buildStep,
})

/** What is on air now: the slide, or what a clear left. */
function livePicture(): Picture {
  const { ovcLiveSlide: live, ovcLiveBackground: carried, ovcActiveFormatId: formatId, ...state } = getState()
  if (live) return pictureOf(live)
  const projectPath = carried?.projectPath ?? null
  return { slide: null, file: state.ovcActivePresentationFile, carried, formatId, projectPath }
}
/** With the time of its press, which starts its clips once, also when this overtakes the press itself. */
export const postLiveSlide = (options: PostOptions = {}, bus?: Pick<Picture, 'busId' | 'busTransition'>) =>
  postPicture({ ...livePicture(), ...bus }, { cueAt: getState().ovcLiveSlide?.pressedAt, ...options })

const failed = (error: unknown) => console.error('[ovc] The picture on air could not be made anew:', error)

/** After what is on air changed: its words, its format, or what outputs show of it. */
export async function ovcRerenderLiveSlide({ paintAt }: { paintAt?: number | undefined } = {}): Promise<void> {
  if (getState().ovcLiveSlide) await postLiveSlide({ applyAt: paintAt }).catch(failed)
}

/** With nothing on air an output keeps what it shows: after a crash of the editor that is still the last slide. */
export function isAnythingOnAir(): boolean {
  const { ovcLiveSlide, ovcLiveBackground, ovcActiveOverlayIds } = getState()
  return Boolean(ovcLiveSlide ?? ovcLiveBackground) || ovcActiveOverlayIds.length > 0
}

function ownSceneOf(busId: string | undefined) {
  const bus = getState().ovcWorkspace?.buses.find(({ id }) => id === busId)
  return bus?.mode === 'own' ? ownScenes.get(bus.id) : undefined
}

export async function repostChangedOutputs(): Promise<void> {
  const scenes = [...ownScenes.keys()].flatMap((busId) => ownSceneOf(busId) ?? [])
  await Promise.all([
    isAnythingOnAir() && postLiveSlide({ onlyChanged: true }),
    ...scenes.map(({ picture, cueAt }) => postPicture(picture, { cueAt, onlyChanged: true })),
  ]).catch(failed)
}

/** For an output that was held, or has just come. */
export async function repostToDestination(destinationId: string, { isNew = false } = {}): Promise<void> {
  const { buses = [], destinations = [] } = getState().ovcWorkspace ?? {}
  const sourceId = destinations.find(({ id }) => id === destinationId)?.renderSourceId
  const scene = ownSceneOf(busOfSource(buses, sourceId)?.id)
  if (scene) await postPicture(scene.picture, { cueAt: scene.cueAt, destinationId }).catch(failed)
  else if (!isNew || isAnythingOnAir()) await postLiveSlide({ destinationId }).catch(failed)
}

export async function prewarmNextSlide(live: LiveSlide): Promise<void> {
  const next = stepFrom(live.order, findPosition(live.order, live.slideId, live.stepIndex), 1, false)
  const slide = live.file.slides.find(({ id }) => next !== null && id === live.order[next]!.id)
  if (!slide) return useEditorStore.setState({ ovcNextTemplateInfo: {} })
  const buildStep = countBuildSteps(slide, live.formatId) ? 0 : null
  const isWanted = () => getState().ovcLiveSlide?.pressedAt === live.pressedAt
  await prewarmPicture(
    { ...pictureOf(live), slide, following: slidesAfter(live, next!), carried: null, buildStep },
    isWanted,
  )
}

const hasMedia = (slide: HeskSlide, formatId: string) =>
  pickVariantEntry(slide, formatId)?.[1].layers.some((layer) =>
    getLayerFills(layer).some(({ type }) => type === 'video' || type === 'image'),
  )

/** Before the first press in another presentation: its outputs shall not have to wait for a clip or a large picture. */
export async function prewarmLoadedDeck(): Promise<void> {
  const { ovcLiveSlide: live, ovcActivePresentationFile: file, ovcCurrentPresentationSlides: order } = getState()
  const first = stepFrom(order, -1, 1, false)
  const slide = file?.slides.find(({ id }) => first !== null && id === order[first]!.id)
  const { ovcActiveFormatId: formatId, ovcActivePresentationProjectPath: projectPath } = getState()
  if (!slide || live?.file.id === file!.id || !hasMedia(slide, formatId) || !listListeners().length) return
  const place = { file, formatId, projectPath, themes: playlistThemeContext(getState()) }
  const buildStep = countBuildSteps(slide, formatId) ? 0 : null
  const isWanted = () => getState().ovcActivePresentationFile === file && getState().ovcLiveSlide === live
  await prewarmPicture({ ...place, slide, carried: null, buildStep }, isWanted)
}

/** What is on air for one destination: its bus may show a scene of its own. */
export function planForDestination({ renderSourceId }: OutputDestination): RenderPlan {
  const bus = busOfSource(getState().ovcWorkspace?.buses ?? [], renderSourceId)
  return buildRenderPlan(ownSceneOf(bus?.id)?.picture ?? livePicture())
}

let newestPreview = 0
/** Shows a slide of the loaded presentation in the console's program alone; null shows nothing there. */
export async function ovcPreviewProgram(slideId: string | null, buildStep: number | null = null): Promise<void> {
  const { ovcActivePresentationFile: file, ovcActiveFormatId: formatId, ...state } = getState()
  const slide = file?.slides.find(({ id }) => id === slideId) ?? null
  if (slideId && !slide) return
  const own = ++newestPreview
  const place = { formatId, projectPath: state.ovcActivePresentationProjectPath }
  const plan = buildRenderPlan({ slide, file, carried: slide && backgroundOf(slide, place), buildStep, ...place })
  const ctrlActiveRenderState = await plan.renderProgramState()
  if (ctrlActiveRenderState && own === newestPreview && file === getState().ovcActivePresentationFile)
    useEditorStore.setState({ ctrlActiveRenderState })
}

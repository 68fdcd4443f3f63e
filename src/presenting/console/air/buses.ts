import type { BusSceneMeta, ConsoleBus } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { slideTitleIn } from '../../../model/slides.ts'
import { ovcLoadActivePresentation } from '../deck/deck.ts'
import { resolveSceneSlide, type Scene, type SceneRef } from '../deck/scenes.ts'
import { changeWorkspace } from '../outputs/workspace.ts'
import { consolePorts } from '../ports.ts'
import { ovcActivateSlide } from './activation.ts'
import { postPicture } from './posting.ts'
import { backgroundOf } from './renderStates.ts'
import { ownScenes, postLiveSlide } from './repost.ts'

const { getState, setState } = useEditorStore

/** Not saved: after a restart a bus knows which slide it previewed, but not of which file. */
const previewed = new Map<string, SceneRef>()
export const previewedScene = (busId: string): SceneRef | undefined => previewed.get(busId)

const listBuses = () => getState().ovcWorkspace?.buses ?? []
const findBus = (busId?: string | null) => (busId ? listBuses().find(({ id }) => id === busId) : listBuses()[0])
const changeBuses = (ids: string[], fields: Partial<ConsoleBus>) =>
  changeWorkspace(({ buses }) => ({ buses: buses.map((bus) => (ids.includes(bus.id) ? { ...bus, ...fields } : bus)) }))

function noteScene(busId: string, side: 'preview' | 'program', { slide, file }: Scene): void {
  const meta: BusSceneMeta = { slideName: slideTitleIn(file.slides, slide.id)!, presentationName: file.name }
  setState(({ ovcBusSceneMeta: all }) => ({ ovcBusSceneMeta: { ...all, [busId]: { ...all[busId], [side]: meta } } }))
}

export async function ovcPreviewScene(busId: string | null, sceneRef: SceneRef): Promise<void> {
  if (consolePorts.relay({ id: 'ov_preview_scene', args: { busId, sceneRef } })) return
  const bus = findBus(busId)
  if (!bus) return
  previewed.set(bus.id, sceneRef)
  changeBuses([bus.id], { preview: { slideId: sceneRef.slideId } })
  const scene = await resolveSceneSlide(sceneRef)
  if (scene && previewed.get(bus.id) === sceneRef) noteScene(bus.id, 'preview', scene)
}

export async function ovcTake(busId: string | null): Promise<void> {
  if (consolePorts.relay({ id: 'ov_take', args: { busId } })) return
  const bus = findBus(busId)
  if (!bus?.preview.slideId) return
  const sceneRef = previewed.get(bus.id)
  if (sceneRef?.slideId === bus.preview.slideId) await ovcTakeScene(bus.id, sceneRef)
  else console.warn('[ovcTake] preview ref missing/stale for bus', bus.id)
}

async function takeOnProgram(primary: ConsoleBus, scene: Scene): Promise<void> {
  const { file, slide, place } = scene
  if (file !== getState().ovcActivePresentationFile) await ovcLoadActivePresentation(file, place, { isPrepared: true })
  const followers = listBuses().filter(({ id, mode }) => id !== primary.id && mode === 'follow')
  const isAlike = followers.every(({ transition }) => !transition)
  await ovcActivateSlide(slide.id, null, { busTransition: primary.transition, busId: isAlike ? null : primary.id })
  if (getState().ovcLiveSlide?.slideId !== slide.id) return
  changeBuses([primary.id, ...followers.map(({ id }) => id)], { program: { slideId: slide.id } })
  if (isAlike) return
  await Promise.all(
    followers.map(({ id, transition }) =>
      postLiveSlide({}, { busId: id, busTransition: transition ?? primary.transition }),
    ),
  )
}

async function takeAside({ id: busId, transition }: ConsoleBus, { file, slide, place }: Scene): Promise<void> {
  const { ovcActiveFormatId: formatId } = getState()
  const projectPath = place.projectId ?? null
  const carried = backgroundOf(slide, { formatId, projectPath })
  const busTransition = transition ?? { type: 'cut', durationMs: 0 }
  const scene = { picture: { slide, file, carried, formatId, projectPath, busId, busTransition }, cueAt: Date.now() }
  ownScenes.set(busId, scene)
  changeBuses([busId], { program: { slideId: slide.id }, mode: 'own' })
  await postPicture(scene.picture, { cueAt: scene.cueAt })
}

const newestTakes = new Map<string, SceneRef>()
export async function ovcTakeScene(busId: string | null, sceneRef: SceneRef): Promise<void> {
  if (consolePorts.relay({ id: 'ov_take_scene', args: { busId, sceneRef } })) return
  const bus = findBus(busId)
  if (!bus) return
  newestTakes.set(bus.id, sceneRef)
  const scene = await resolveSceneSlide(sceneRef)
  if (!scene) return console.warn('[ovcTakeScene] could not resolve scene ref', sceneRef)
  if (newestTakes.get(bus.id) !== sceneRef) return
  noteScene(bus.id, 'program', scene)
  await (bus.id === findBus()?.id ? takeOnProgram(bus, scene) : takeAside(bus, scene))
}

/** A bus that follows again gets at once what the program shows, also when that is nothing. */
export async function ovcSetBusMode(busId: string, mode: ConsoleBus['mode']): Promise<void> {
  const bus = findBus(busId)
  if (!bus) return
  const slideId = getState().ovcLiveSlide?.slideId ?? null
  changeBuses([busId], { mode, ...(mode === 'follow' && { program: { slideId } }) })
  if (mode === 'own') return
  ownScenes.delete(busId)
  await postLiveSlide({}, { busId, busTransition: bus.transition })
}

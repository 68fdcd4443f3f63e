import { liveInputKeyOf, type VideoInputConfig } from '../../fills/liveInput.ts'
import { resolveValueRef } from '../../fills/resolveValue.ts'
import { getLiveInputManager } from '../../services/liveInputs/liveInputManager.ts'
import {
  applyLiveInputPosters,
  bakeLiveInputPosters,
  forgetVideoInputThumbnail,
  liveInputKeysOfLayers,
  rememberVideoInputThumbnail,
} from '../../services/liveInputs/posters.ts'
import { liveValues } from '../../services/liveValues.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { buildResolverContext } from '../editorStore/resolverContext.ts'
import type { EditorState } from '../editorStore/state.ts'
import { writeLayersQuietly } from '../editorStore/write.ts'
import { savingPorts } from '../saving/savingPorts.ts'
import { useEditorStore } from '../useEditorStore.ts'

const { getState, setState } = useEditorStore

/** What each renderer of the presenting workspace shows is an input too. */
export const listRendererFeedInputs = ({ ovcWorkspace }: Pick<EditorState, 'ovcWorkspace'>): VideoInputConfig[] =>
  (ovcWorkspace?.renderSources ?? []).map(({ id, label }) => ({
    id: `renderer-feed-${id}`,
    kind: 'renderer',
    name: label,
    opts: { rendererId: id },
  }))
export const liveGuestInputs = ({ liveGuests }: Pick<EditorState, 'liveGuests'>): VideoInputConfig[] =>
  liveGuests
    .filter(({ admittedAt }) => admittedAt !== null)
    .map(({ inputKey, label, sessionCode, slot }) => ({
      id: inputKey,
      kind: 'guest',
      name: label,
      opts: { slotAddress: `${sessionCode}/${slot}` },
    }))
/** All that can be put on a fill. */
export const listLiveInputs = (
  state: Pick<EditorState, 'videoInputs' | 'ovcWorkspace' | 'liveGuests'>,
): VideoInputConfig[] => [...state.videoInputs, ...liveGuestInputs(state), ...listRendererFeedInputs(state)]

export const resolveInputReference = (reference: unknown): unknown =>
  resolveValueRef(reference, buildResolverContext(getState()), liveValues.scope())

/** Inputs without a picture when the slide was saved. Their posters are made as soon as they have one. */
let awaited: { fileId: string | null; keys: Set<string> } = { fileId: null, keys: new Set() }

async function refreshLivePostersOnSave(): Promise<void> {
  const { layers, activeFileId, videoInputs } = getState()
  const keys = liveInputKeysOfLayers(layers, resolveInputReference)
  if (!keys.size || getProjectFileService().isReadOnly()) return
  for (const input of videoInputs) {
    const element = keys.has(liveInputKeyOf(input)) && getLiveInputManager().peekElement(liveInputKeyOf(input))
    if (element) rememberVideoInputThumbnail(input.id, element)
  }
  const posters = await bakeLiveInputPosters(keys)
  if (getState().activeFileId !== activeFileId) return
  awaited = { fileId: activeFileId, keys: new Set([...keys].filter((key) => !posters.has(key))) }
  const withPosters = applyLiveInputPosters(getState().layers, posters, resolveInputReference)
  if (withPosters) writeLayersQuietly(setState, getState, withPosters)
}

let isWatching = false
/** Keeps the window's inputs in step with the store's list, and tells the store how they are. */
export function startVideoInputWatcher(): void {
  if (isWatching) return
  isWatching = true
  const manager = getLiveInputManager()
  manager.setStoreConfigs(getState().videoInputs)
  useEditorStore.subscribe(({ videoInputs }, before) => {
    if (videoInputs === before.videoInputs) return
    manager.setStoreConfigs(videoInputs)
    for (const { id } of before.videoInputs)
      if (!videoInputs.some((input) => input.id === id)) forgetVideoInputThumbnail(id)
  })
  const makeLatePoster = (key: string) => {
    if (awaited.fileId !== getState().activeFileId || !awaited.keys.delete(key)) return
    refreshLivePostersOnSave().catch((error: unknown) => console.warn('[posterBaker] late poster failed', error))
  }
  manager.onChange((key, { status, lastFrameAt, errorMessage }) => {
    if (status === 'live') makeLatePoster(key)
    for (const input of listLiveInputs(getState()))
      if (liveInputKeyOf(input) === key) getState().setVideoInputStatus(input.id, { status, lastFrameAt, errorMessage })
  })
  savingPorts.media.refreshLivePosters = refreshLivePostersOnSave
}

import type { ConsoleFormat, LiveSlide } from '../../../hooks/editorStore/consoleRecords.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { normalizeFormatId, sameFormat } from '../../../services/projectFolder/model/canvasFormats.ts'
import { defaultFormatIdOf } from '../../../services/projectFolder/model/formatLists.ts'
import type { HeskFile } from '../../../services/projectFolder/model/records.ts'
import { ovcActivateSlide } from '../air/activation.ts'
import { ovcRerenderLiveSlide } from '../air/repost.ts'
import { materializePresentationAssets } from './deckMedia.ts'
import { buildPlayOrder, findPosition, movePlace } from './playOrder.ts'
import { tellAudience } from '../ports.ts'

const { getState, setState } = useEditorStore

export interface LoadOptions {
  /** The project's folder. */
  projectId?: string
  fileId?: string
  filePath?: string
  /** The name of one of its arrangements. */
  arrangement?: string
  /** Semitones, from the key in which the song was imported. */
  transpose?: number
  keyAtImport?: string
}

/** Then the playlist says which presentation is loaded, not the editor. */
export const isRunningPlaylist = (state: EditorState): boolean =>
  Boolean(state.ovcWorkspace?.activePlaylistRef && (state.ovcSelectedItemId ?? state.ovcActiveItemId))

/** The formats that a presentation offers. */
export function listDeckFormats(file: HeskFile | null): ConsoleFormat[] {
  if (!file) return []
  if (!file.availableFormats?.length) return file.formats.map((id) => ({ id, name: id }))
  return file.availableFormats.map(({ id, label, width, height }) => ({ id, name: label || id, width, height }))
}

/** The newest load or refresh wins. */
let newestLoad = 0

/** What is on air stays there, whether or not the presentation holds it. */
export async function ovcLoadActivePresentation(
  presentation: HeskFile | null,
  options: LoadOptions = {},
  { isPrepared = false } = {},
): Promise<void> {
  const load = ++newestLoad
  const deck =
    presentation && !isPrepared ? await materializePresentationAssets(presentation, options.projectId) : presentation
  if (load !== newestLoad) return
  const state = getState()
  const order = deck ? buildPlayOrder(deck, options.projectId, options.fileId) : []
  const isSame = deck !== null && state.ovcActivePresentationFileId === (options.fileId ?? deck.id)
  const live = state.ovcLiveSlide
  const isLive = deck !== null && live?.file.id === deck.id && findPosition(order, live.slideId) >= 0
  const before = isSame ? state.ovcCurrentPresentationSlides : order
  const place = isSame
    ? { slideId: state.ovcActiveSlideId, index: state.ovcActiveStepIndex }
    : { slideId: isLive ? live.slideId : null, index: isLive ? live.stepIndex : null }
  const moved = movePlace(before, order, place)
  setState({
    ovcCurrentPresentationSlides: order,
    ovcActiveSlideId: moved.slideId,
    ovcActiveStepIndex: moved.index,
    ovcActivePresentationFile: deck,
    ovcActivePresentationFilePath: options.filePath ?? null,
    ovcActivePresentationProjectPath: options.projectId ?? null,
    ovcActivePresentationFileId: deck ? (options.fileId ?? deck.id) : null,
    ovcPresentationFormats: listDeckFormats(deck),
    ovcActiveFormatId: chooseFormat(deck, isSame ? state.ovcActiveFormatId : null),
    ovcRenderFormatSources: {},
    ovcRenderTemplateInfo: {},
  })
  if (deck && isSame) await refreshLive(deck)
}

/** The one in use while the presentation still offers it. */
function chooseFormat(deck: HeskFile | null, current: string | null): string {
  const offered = listDeckFormats(deck)
  const isOffered = (id: string | null | undefined) => offered.some((format) => sameFormat(format.id, id))
  if (current && isOffered(current)) return current
  const primary = deck ? defaultFormatIdOf(deck) : undefined
  return normalizeFormatId(primary ?? offered[0]?.id)
}

/** The slide on air goes on in the presentation's new form. One that was deleted stays as it was shown. */
async function refreshLive(deck: HeskFile): Promise<void> {
  const { ovcLiveSlide: live, ovcCurrentPresentationSlides: order } = getState()
  if (live?.file.id !== deck.id) return
  const stepIndex = findPosition(order, live.slideId, live.stepIndex)
  if (stepIndex < 0) return
  const next: LiveSlide = { ...live, file: deck, order, stepIndex, entry: order[stepIndex]! }
  setState({ ovcLiveSlide: next })
  await ovcRerenderLiveSlide()
}

/** After the editor saved a file: new slides get their place, deleted ones lose it, edits of the live one go on air. */
export async function ovcRefreshFromSavedFile(fileId: string, saved: HeskFile): Promise<void> {
  const state = getState()
  const isShown = state.ovcActivePresentationFileId === fileId
  if (!isShown || (saved.type && saved.type !== 'presentation')) return
  // The console reads it anyway when it opens: no need to hold up who edits.
  const isOnAir = state.ovcLiveSlide?.file.id === state.ovcActivePresentationFile?.id
  if (state.editorMode !== 'control' && !isOnAir && !isRunningPlaylist(state)) return
  const { ovcActivePresentationFilePath: filePath, ovcActivePresentationProjectPath: projectId } = state
  await ovcLoadActivePresentation(saved, { fileId, ...(filePath && { filePath }), ...(projectId && { projectId }) })
  tellAudience((audience) => audience.contentChanged())
}

export async function ovcSetActiveFormatId(formatId: string): Promise<void> {
  const wanted = normalizeFormatId(formatId)
  const { ovcActiveFormatId, ovcActiveSlideId, ovcActiveStepIndex, ovcLiveSlide: live } = getState()
  if (sameFormat(wanted, ovcActiveFormatId)) return
  setState({ ovcActiveFormatId: wanted })
  // What was cleared must not come back with another format.
  if (!live || !ovcActiveSlideId) return
  if (live.slideId !== ovcActiveSlideId) return ovcActivateSlide(ovcActiveSlideId, ovcActiveStepIndex)
  setState({ ovcLiveSlide: { ...live, formatId: wanted } })
  await ovcRerenderLiveSlide()
}

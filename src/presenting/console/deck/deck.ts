import { parseKey, prefersFlats, transposeKey } from '../../../content/songs/keys.ts'
import { transposeSlide } from '../../../content/songs/transpose.ts'
import { isInOpenProject } from '../../../hooks/deck/openProjectFiles.ts'
import type { ConsoleFormat, LiveSlide, PlayOrderEntry } from '../../../hooks/editorStore/consoleRecords.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { playlistThemeContext } from '../../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { jsonValuesEqual } from '../../../model/equality.ts'
import { normalizeFormatId, sameFormat } from '../../../model/canvasFormats.ts'
import { defaultFormatIdOf } from '../../../model/formatLists.ts'
import type { Arrangement, HeskFile } from '../../../model/records.ts'
import { isOneFolder, noteRealFolder } from '../../../services/projectFolder/library/realFolders.ts'
import { repaintOverlaysOnOutputs } from '../air/posting.ts'
import { backgroundOf, slideOfLive } from '../air/renderStates.ts'
import { ovcRerenderLiveSlide, prewarmLoadedDeck } from '../air/repost.ts'
import { materializePresentationAssets } from '../../../hooks/deck/deckMedia.ts'
import { deckStills } from './deckStills.ts'
import { currentLoadTrace, startPresentationLoadTrace, type LoadTrace } from './loadTrace.ts'
import { buildPlayOrder, findPosition, movePlace } from './playOrder.ts'
import { tellAudience } from '../ports.ts'
import { ensureThemeSwatchTablesFor } from '../air/themeTables.ts'
import { healDeckProxies } from './proxyHeal.ts'

const { getState, setState } = useEditorStore

export interface LoadOptions {
  /** The project's folder. */
  projectId?: string
  fileId?: string
  filePath?: string
  /** The name of one of its arrangements. */
  arrangement?: string
  /** Semitones, from the key in which the file is written. */
  transpose?: number
  /** Where the file names no key. */
  keyAtImport?: string
}

/** Then the playlist says which presentation is loaded, not the editor. */
export const isRunningPlaylist = (state: EditorState): boolean =>
  Boolean(state.ovcWorkspace?.activePlaylistRef && (state.ovcSelectedItemId ?? state.ovcActiveItemId))

/** The formats that a presentation offers. */
function listDeckFormats(file: HeskFile | null): ConsoleFormat[] {
  if (!file) return []
  if (!file.availableFormats?.length) return file.formats.map((id) => ({ id, name: id }))
  return file.availableFormats.map(({ id, label, width, height }) => ({ id, name: label || id, width, height }))
}

/** Off the way of the slides that the operator waits for. */
const PREWARM_AFTER_MS = 250
let prewarming: ReturnType<typeof setTimeout> | undefined

/** How the presentation that is loaded was asked for. */
let loadedAs: LoadOptions = {}
/** Slides that were added here and that its arrangement doesn't know, with the place that each was given. */
const added = new Map<string, number>()
let newestLoad = 0
let newestRefresh = 0

function inKey(deck: HeskFile, semitones: number, { transpose = 0, keyAtImport }: LoadOptions): HeskFile {
  const written = [(deck.song as { key?: string } | undefined)?.key, keyAtImport].find((key) => parseKey(key))
  return transposeDeck(deck, semitones, prefersFlats(written && transposeKey(written, transpose)))
}
function transposeDeck(deck: HeskFile, semitones: number, preferFlats?: boolean): HeskFile {
  const slides = semitones ? deck.slides.map((slide) => transposeSlide(slide, semitones, preferFlats)) : deck.slides
  return slides.some((slide, index) => slide !== deck.slides[index]) ? { ...deck, slides } : deck
}

function orderOf(deck: HeskFile): PlayOrderEntry[] {
  const order = buildPlayOrder(deck, loadedAs)
  const unarranged = added.size ? buildPlayOrder(deck, { ...loadedAs, arrangement: undefined }) : []
  for (const [slideId, at] of added) {
    const entry = unarranged.find(({ id }) => id === slideId)
    if (entry && findPosition(order, slideId) < 0) order.splice(at, 0, entry)
  }
  return order
}
export const noteAddedSlides = (slideIds: string[], at: number): void =>
  slideIds.forEach((slideId, index) => added.set(slideId, at + index))

/** The presentations of a copied project have the ids of the originals. */
const isOfOneProject = (folder: string | null | undefined, other: string | null | undefined): boolean =>
  !folder || !other || isOneFolder(folder, other)

/** A playlist can hold one song twice, in two keys: to look at the second must not change the first. */
function isDeckOnAir(deck: HeskFile): boolean {
  const { ovcLiveSlide: live, ovcSelectedItemId: selected, ovcActiveItemId: active, ...state } = getState()
  if (live?.file.id !== deck.id || (selected ?? active) !== active) return false
  return isOfOneProject(live.projectPath, state.ovcActivePresentationProjectPath)
}

/** The slide on air goes on in the presentation's new form. One that was deleted stays as it was shown. */
async function refreshLive(deck: HeskFile, { rerenders = true } = {}): Promise<void> {
  const state = getState()
  const { ovcLiveSlide: live, ovcCurrentPresentationSlides: order } = state
  const slide = deck.slides.find(({ id }) => id === live?.slideId)
  if (!live || !slide || !isDeckOnAir(deck)) return
  const stepIndex = findPosition(order, slide.id, state.ovcActiveStepIndex, live.stepIndex)
  const place = stepIndex < 0 ? {} : { order, stepIndex, entry: order[stepIndex]! }
  const next: LiveSlide = { ...live, ...place, file: deck, themes: playlistThemeContext(state) }
  const before = slideOfLive(live)
  // One that the operator cleared must not come back with an edit of the words.
  const isNewBackground = !jsonValuesEqual(before && backgroundOf(before, live), backgroundOf(slide, live))
  setState({ ovcLiveSlide: next, ...(isNewBackground && { ovcLiveBackground: backgroundOf(slide, live) }) })
  if (rerenders) await ovcRerenderLiveSlide()
}

/** The presentation that is loaded in a new form: the place in it stays, and what is on air of it follows. */
export async function replaceDeck(deck: HeskFile, how?: { rerenders?: boolean }): Promise<void> {
  const state = getState()
  const order = orderOf(deck)
  const place = { slideId: state.ovcActiveSlideId, index: state.ovcActiveStepIndex }
  const moved = movePlace(state.ovcCurrentPresentationSlides, order, place)
  setState({
    ovcActivePresentationFile: deck,
    ovcCurrentPresentationSlides: order,
    ovcActiveSlideId: moved.slideId,
    ovcActiveStepIndex: moved.index,
    ovcPresentationFormats: listDeckFormats(deck),
    ovcActiveFormatId: chooseFormat(deck, state.ovcActiveFormatId),
  })
  const hasOverlayOnAir = deck.slides.some(({ id }) => state.ovcActiveOverlayIds.includes(id))
  await Promise.all([refreshLive(deck, how), hasOverlayOnAir && repaintOverlaysOnOutputs()])
}

function takeOtherDeck(deck: HeskFile | null): void {
  const order = deck ? orderOf(deck) : []
  const { ovcLiveSlide: live } = getState()
  const index = live && live.file.id === deck?.id ? findPosition(order, live.slideId, live.stepIndex) : -1
  setState({
    ovcActivePresentationFile: deck,
    ovcCurrentPresentationSlides: order,
    ovcActiveSlideId: order[index]?.id ?? null,
    ovcActiveStepIndex: index < 0 ? null : index,
    ovcPresentationFormats: listDeckFormats(deck),
    ovcActiveFormatId: chooseFormat(deck, index < 0 ? null : live!.formatId),
  })
}

function endWithFirstStill(trace: LoadTrace, { slides }: HeskFile): void {
  trace.size(slides.length)
  const stopWaiting = deckStills.onChange(() => {
    stopWaiting()
    trace.firstStill()
    trace.end()
  })
}

/** Takes the file as it is stored. What is on air stays there, whether or not the presentation holds it. */
export async function ovcLoadActivePresentation(
  presentation: HeskFile | null,
  options: LoadOptions = {},
  { isPrepared = false } = {},
): Promise<void> {
  const load = ++newestLoad
  if (options.projectId) void noteRealFolder(options.projectId)
  const trace = currentLoadTrace() ?? startPresentationLoadTrace(options.fileId ?? null)
  const read =
    presentation && !isPrepared ? await materializePresentationAssets(presentation, options.projectId) : presentation
  if (load !== newestLoad) return
  trace.phase('materialize')
  const deck = read && inKey(read, options.transpose ?? 0, options)
  trace.phase('prepare')
  const fileId = deck ? (options.fileId ?? deck.id) : null
  const { ovcActivePresentationFileId: former, ovcActivePresentationProjectPath: formerProject } = getState()
  const isSame = former === fileId && isOfOneProject(formerProject, options.projectId)
  loadedAs = options
  added.clear()
  setState({
    ovcActivePresentationFilePath: options.filePath ?? null,
    ovcActivePresentationProjectPath: options.projectId ?? null,
    ovcActivePresentationFileId: fileId,
    ovcAppliedTranspose: options.transpose ?? 0,
  })
  const shown = deck && isSame ? replaceDeck(deck) : takeOtherDeck(deck)
  trace.phase('commit')
  if (!deck) return trace.end()
  endWithFirstStill(trace, deck)
  clearTimeout(prewarming)
  if (!isSame) prewarming = setTimeout(() => void prewarmLoadedDeck().catch(() => {}), PREWARM_AFTER_MS)
  const { playlistItemThemeId, playlistThemeId } = playlistThemeContext(getState())
  const ofSlides = deck.slides.map(({ themeRef }) => themeRef?.themeId)
  void ensureThemeSwatchTablesFor([deck.themeId, playlistItemThemeId, playlistThemeId, ...ofSlides])
  void healDeckProxies(replaceDeck)
  await shown
}

/** The one in use while the presentation still offers it. */
function chooseFormat(deck: HeskFile | null, current: string | null): string {
  const offered = listDeckFormats(deck)
  const isOffered = (id: string | null | undefined) => offered.some((format) => sameFormat(format.id, id))
  if (current && isOffered(current)) return current
  const primary = deck ? defaultFormatIdOf(deck) : undefined
  return normalizeFormatId(primary ?? offered[0]?.id)
}

async function takeNewForm(fileId: string, saved: HeskFile): Promise<void> {
  const state = getState()
  if (state.ovcActivePresentationFileId !== fileId || (saved.type && saved.type !== 'presentation')) return
  // The console reads it anyway when it opens: no need to hold up who edits.
  const isOnAir = state.ovcLiveSlide?.file.id === state.ovcActivePresentationFile?.id
  if (state.editorMode !== 'control' && !isOnAir && !isRunningPlaylist(state)) return
  const [load, refresh] = [newestLoad, ++newestRefresh]
  const read = await materializePresentationAssets(saved, state.ovcActivePresentationProjectPath)
  if (load !== newestLoad || refresh !== newestRefresh || getState().ovcActivePresentationFileId !== fileId) return
  await replaceDeck(inKey(read, loadedAs.transpose ?? 0, loadedAs))
  tellAudience((audience) => audience.contentChanged())
}

/** After the editor saved a file: new slides get their place, deleted ones lose it, edits of the live one go on air. */
export async function ovcRefreshFromSavedFile(fileId: string, saved: HeskFile): Promise<void> {
  if (isInOpenProject(getState().ovcActivePresentationFilePath)) await takeNewForm(fileId, saved)
}

export async function ovcSetActiveFormatId(formatId: string): Promise<void> {
  const wanted = normalizeFormatId(formatId)
  const { ovcActiveFormatId, ovcActivePresentationFile: deck, ovcLiveSlide: live } = getState()
  if (sameFormat(wanted, ovcActiveFormatId)) return
  setState({ ovcActiveFormatId: wanted })
  // What was cleared must not come back with another format.
  const slide = live && live.file.id === deck?.id && slideOfLive(live)
  if (!slide) return
  const next = { ...live, formatId: wanted }
  const own = getState().ovcLiveBackground && backgroundOf(slide, next)
  setState({ ovcLiveSlide: next, ...(own && { ovcLiveBackground: own }) })
  await ovcRerenderLiveSlide()
}

function loadedDeck(fileId?: string): HeskFile | null {
  const { ovcActivePresentationFile: deck, ovcActivePresentationFileId } = getState()
  return !fileId || fileId === deck?.id || fileId === ovcActivePresentationFileId ? deck : null
}

/** The key of a playlist's item. The file keeps its own. */
export async function ovcApplyItemKey({ fileId, transpose = 0, keyAtImport }: LoadOptions): Promise<void> {
  const deck = loadedDeck(fileId)
  const step = transpose - getState().ovcAppliedTranspose
  if (!deck || !step) return
  loadedAs = { ...loadedAs, transpose, keyAtImport }
  setState({ ovcAppliedTranspose: transpose })
  await replaceDeck(inKey(deck, step, loadedAs))
}

/** After the song itself was moved to another key. */
export async function ovcTransposeActivePresentation(fileId: string, semitones: number, preferFlats?: boolean) {
  const deck = loadedDeck(fileId)
  if (deck && semitones) await replaceDeck(transposeDeck(deck, semitones, preferFlats))
}

/** After the playlist gave its item, or itself, another theme. */
export async function ovcApplyItemTheme({ fileId }: { fileId?: string } = {}): Promise<void> {
  const deck = loadedDeck(fileId)
  if (deck) await refreshLive(deck)
}

export async function ovcApplyArrangementChange(change: {
  fileId?: string
  arrangements?: Arrangement[]
  selectedName?: string | null
}): Promise<void> {
  const { fileId, arrangements, selectedName = playlistThemeContext(getState()).arrangement } = change
  const deck = loadedDeck(fileId)
  if (!deck) return
  loadedAs = { ...loadedAs, arrangement: selectedName ?? undefined }
  added.clear()
  await replaceDeck(arrangements ? { ...deck, arrangements } : deck, { rerenders: false })
}

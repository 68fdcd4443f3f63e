import { applyDeckEditToOpenFile, setStoreSlides, type DeckEdit } from '../../../hooks/deck/deckEdits.ts'
import { saveDeckEdit } from '../../../hooks/deck/deckWriteBack.ts'
import { isInOpenProject } from '../../../hooks/deck/openProjectFiles.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { withStoredMedia } from '../../../hooks/deck/storedMedia.ts'
import type { HeskFile, HeskSlide, StoreSlide } from '../../../model/records.ts'
import { heskSlideToStoreSlide, storeSlideToHeskSlide } from '../../../model/slideConversion.ts'
import { tellAudience } from '../ports.ts'
import { replaceDeck } from './deck.ts'

const { getState } = useEditorStore

/** Takes the slides in their order and keeps the objects of those that it leaves alone. Null when nothing changes. */
export type SlidesEdit = (slides: HeskSlide[]) => HeskSlide[] | null

export const isDeckInEditor = (state: EditorState): boolean =>
  state.activeFileId !== null &&
  state.activeFileId === state.ovcActivePresentationFileId &&
  isInOpenProject(state.ovcActivePresentationFilePath)
/** One that another program holds can be shown, but not changed. */
export const canEditDeck = (state: EditorState): boolean =>
  isDeckInEditor(state) ||
  (state.ovcActivePresentationFilePath !== null && !state.ovcActivePresentationFileId?.startsWith('pp:'))

const inOrder = (slides: readonly HeskSlide[]) => slides.toSorted((a, b) => a.order - b.order)
const renumbered = (slides: HeskSlide[]) =>
  slides.map((slide, order) => (slide.order === order ? slide : { ...slide, order }))

/** The same edit for slides as the editor holds them. */
const inEditor =
  (edit: SlidesEdit, fileId: string): DeckEdit =>
  (deck) => {
    const held = deck.slides as StoreSlide[]
    const stored = held.map((slide) => storeSlideToHeskSlide(slide, { stripRuntime: false }))
    const toHeld = (slide: HeskSlide): StoreSlide => {
      const at = stored.findIndex(({ id }) => id === slide.id)
      if (slide === stored[at]) return held[at]!
      const made = heskSlideToStoreSlide(structuredClone(slide), fileId, held[0]?.fileType ?? 'presentation')
      const removed = Object.keys(stored[at] ?? {}).filter((name) => !(name in slide))
      const kept = slide.variants === stored[at]?.variants ? { variants: held[at]!.variants } : {}
      return { ...made, ...Object.fromEntries(removed.map((name) => [name, undefined])), ...kept }
    }
    const slides = edit(stored)?.map(toHeld)
    return slides && { slides }
  }

const onDisk =
  (edit: SlidesEdit, projectPath: string | null): DeckEdit =>
  (deck) => {
    const before = inOrder(deck.slides as HeskSlide[])
    // A file that is gone must not come back with the new slide alone.
    const slides = before.length ? edit(before) : null
    const stored = slides?.map((slide) => (before.includes(slide) ? slide : withStoredMedia(slide, projectPath)))
    return stored && { slides: renumbered(stored) }
  }

export function tellNotSaved(name: string): void {
  toastService.error(`The change shows now, but "${name}" could not be saved.`)
}

function writeBackDeckEdit(state: EditorState, deck: HeskFile, edit: SlidesEdit): Promise<boolean> {
  const fileId = state.ovcActivePresentationFileId ?? deck.id
  return saveDeckEdit(
    getState,
    setStoreSlides,
    { fileId, filePath: state.ovcActivePresentationFilePath, fallback: {} },
    onDisk(edit, state.ovcActivePresentationProjectPath),
    () => applyDeckEditToOpenFile(getState, fileId, inEditor(edit, fileId)),
  )
}

/** Changes what the console plays at once, and its file as soon as that can be. Answers whether that was stored. */
export async function applyActiveDeckEdit(edit: SlidesEdit, how?: { rerenders?: boolean }): Promise<boolean> {
  const state = getState()
  const { ovcActivePresentationFile: deck, ovcActivePresentationFilePath: filePath } = state
  const slides = deck && canEditDeck(state) ? edit(inOrder(deck.slides)) : null
  if (!deck || !slides) return false
  const shown = replaceDeck({ ...deck, slides: renumbered(slides) }, how)
  const isStored = await writeBackDeckEdit(state, deck, edit)
  // A draft has no file yet: the editor holds its changes.
  if (!isStored && filePath && !isDeckInEditor(state)) tellNotSaved(deck.name)
  await shown
  tellAudience((audience) => audience.contentChanged())
  return isStored
}

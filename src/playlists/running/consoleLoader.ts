import type { EditorState } from '../../hooks/editorStore/state.ts'
import { deckIdOf, loadedPlaylistItem, playlistThemeContext } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { awaitDeck, ovcApplyItemKey, ovcApplyItemTheme } from '../../presenting/console/index.ts'
import { toastService } from '../../services/app/toastService.ts'
import { savedPlaylistItemTitle } from '../../services/playlists/libraryFiles.ts'
import { claimPresentationLoad } from '../../services/playlists/loadClaims.ts'
import type { PlaylistItem, PresentationItem } from '../../services/playlists/records.ts'
import { drivenRefOf } from './driveProPresenter.ts'
import { loadPlaylistItemPresentation, loadProPresenterRunsheetItem, unloadPresentation } from './loadPresentation.ts'

const { getState } = useEditorStore

/** Changes with what needs the file read again; a new key or theme does not. */
function loadKeyOf(item: PlaylistItem | undefined): string {
  if (!item) return 'none'
  const deckId = deckIdOf(item)
  return item.kind === 'item' && deckId ? [item.id, deckId, item.ref.arrangement].join('|') : `${item.id}|empty`
}

function wantedOf(state: EditorState) {
  const item = loadedPlaylistItem(state)
  const { playlistItemThemeId, playlistThemeId } = playlistThemeContext(state, item)
  const transpose = item?.kind === 'item' ? item.transpose : undefined
  return { item, key: loadKeyOf(item), transpose, themes: `${playlistItemThemeId}|${playlistThemeId}` }
}
type Wanted = ReturnType<typeof wantedOf>

/** What the console was last given. It outlives the screen: coming back to it loads nothing anew. */
let given: Wanted | null = null
let work: Promise<void> = Promise.resolve()

async function loadDeck(item: PresentationItem): Promise<boolean> {
  const { ref, transpose, pcoOrigin } = item
  if (ref.source === 'pp') return loadProPresenterRunsheetItem(ref, item.titleCache)
  const { projectId, fileId, arrangement } = ref
  return loadPlaylistItemPresentation({
    projectId,
    fileId,
    arrangement,
    transpose,
    keyAtImport: pcoOrigin?.keyAtImport,
  })
}

async function load(item: PlaylistItem | undefined): Promise<void> {
  // The console goes back to the editor's file by itself.
  if (!item) return void claimPresentationLoad()
  if (item.kind !== 'item' || !deckIdOf(item)) return unloadPresentation()
  if (await loadDeck(item)) return
  // ProPresenter on another computer plays it all the same.
  if (!drivenRefOf(getState(), item))
    toastService.error(`"${savedPlaylistItemTitle(item)}" could not be loaded. The screens keep what they show.`)
  // The slides of the row before would be taken for this row's.
  await unloadPresentation()
}

async function restyle({ item, key, transpose, themes }: Wanted, before: Wanted): Promise<void> {
  const fileId = deckIdOf(item)
  if (item?.kind !== 'item' || !fileId || key !== given?.key) return
  if (transpose !== before.transpose)
    await ovcApplyItemKey({ fileId, transpose, keyAtImport: item.pcoOrigin?.keyAtImport })
  if (themes !== before.themes) await ovcApplyItemTheme({ fileId })
}

/** Gives the console the deck of the selected row, else that of the active one. */
export function syncConsoleDeck({ reload = false } = {}): void {
  const [before, wanted] = [given, wantedOf(getState())]
  given = wanted
  const report = (error: unknown) => console.error('[playlistLoader] The row was not loaded:', error)
  if (reload || wanted.key !== (before?.key ?? 'none')) work = awaitDeck(load(wanted.item)).catch(report)
  else if (before && (wanted.transpose !== before.transpose || wanted.themes !== before.themes))
    work = work.then(() => restyle(wanted, before)).catch(report)
}

/** Resolves when the console holds the deck of the row that was asked for last. */
export async function deckLoaded(): Promise<void> {
  for (let awaited; awaited !== work;) await (awaited = work)
}

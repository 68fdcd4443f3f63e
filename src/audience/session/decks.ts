import type { LayerTargets, OutputDestination, PlaylistThemes } from '../../hooks/editorStore/consoleRecords.ts'
import { playlistThemeContext, runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import {
  endsBackground,
  ensureThemeSwatchTablesFor,
  listDestinations,
  listGoLiveDestinations,
  materializePresentationAssets,
  resolveContentFlags,
  resolveRenderTarget,
  resolveShownVariant,
  sourceOf,
  themeIdFor,
  valuesOfProject,
} from '../../presenting/console/forAudience/index.ts'
import { liveValues } from '../../services/liveValues.ts'
import { buildLiveSnapshot, type LiveSnapshotInputs } from '../../services/orvane/snapshot/build.ts'
import { DEFAULT_SCREEN_FORMAT_ID, type LiveSnapshot } from '../../services/orvane/snapshot/records.ts'
import {
  locateLibraryFile,
  readLibraryPresentation,
  savedPlaylistItemTitle,
  type FilePointer,
} from '../../services/playlists/libraryFiles.ts'
import type { PlaylistItem } from '../../services/playlists/records.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { logFailure } from './access.ts'

const { getState } = useEditorStore

/** A presentation with all that decides its look. */
export interface Deck {
  file: HeskFile
  projectPath: string | null
  themes: PlaylistThemes & { arrangement?: string }
}

/** From the library, with media that load; null when it is not there or can't be read. */
export async function readDeck(pointer: FilePointer, themes: Deck['themes'] = {}): Promise<Deck | null> {
  try {
    await ensureLibraryReady()
    const found = locateLibraryFile(pointer)
    if (!found) return null
    const { entry, projectFolderPath: projectPath } = found
    return {
      file: await materializePresentationAssets(await readLibraryPresentation(entry), projectPath),
      projectPath,
      themes,
    }
  } catch (error) {
    logFailure(`[ov] failed to read runsheet presentation ${pointer.fileId}`)(error)
    return null
  }
}

export interface ServiceRow extends FilePointer {
  itemId: string
  name: string
  item: PlaylistItem
}
/** The rows of the running playlist that play a presentation of the library. */
export const listServiceRows = (state = getState()): ServiceRow[] =>
  (runningPlaylist(state)?.items ?? []).flatMap((item) =>
    item.kind === 'item' && item.ref?.source === 'hesk' && item.ref.fileId
      ? [
          {
            itemId: item.id,
            name: savedPlaylistItemTitle(item),
            projectId: item.ref.projectId,
            fileId: item.ref.fileId,
            item,
          },
        ]
      : [],
  )
/** That row of the file, else its first: a playlist can hold one song twice, in two keys. */
export function runsheetRowFor(fileId: string, itemId: string | null | undefined): ServiceRow | undefined {
  const rows = listServiceRows().filter((row) => row.fileId === fileId)
  return rows.find((row) => row.itemId === itemId) ?? rows[0]
}
export const readRunsheetPresentation = (row: ServiceRow) => readDeck(row, playlistThemeContext(getState(), row.item))

export function loadedDeck(): Deck | null {
  const { ovcActivePresentationFile: file, ovcActivePresentationProjectPath: projectPath } = getState()
  return file && { file, projectPath, themes: playlistThemeContext(getState()) }
}

export function renderTargetOf(screen: OutputDestination) {
  const context = {
    activeFormatId: DEFAULT_SCREEN_FORMAT_ID,
    workspaceActiveThemeId: getState().activeThemeId,
    wishes: [],
  }
  return resolveRenderTarget(screen, sourceOf(screen, getState().ovcWorkspace?.renderSources ?? []), context)
}

/** The formats that paired screens show: those that are on, and with `goingLive` those that are about to be. */
export function runtimeScreenFormatIdsFor({ goingLive = false } = {}): string[] {
  const coming = goingLive ? listGoLiveDestinations() : []
  const screens = listDestinations().filter(
    (one) => one.kind === 'ov-device' && (one.status === 'armed' || coming.includes(one)),
  )
  const hasTelevision = screens.length > 0 || (getState().ovReceivers?.counts['tv'] ?? 0) > 0
  return hasTelevision
    ? [...new Set([DEFAULT_SCREEN_FORMAT_ID, ...screens.map((screen) => renderTargetOf(screen).formatId)])]
    : []
}

const ownLook = (formatId: string) => ({
  formatId,
  format: getCanvasFormat(formatId) ?? null,
  themeId: null,
  hasScreenTheme: false,
})

type MoreInputs = Partial<LiveSnapshotInputs> & { endsBackgroundAt?: HeskSlide }
async function buildSnapshotInputs({ file, projectPath, themes }: Deck, more: MoreInputs): Promise<LiveSnapshotInputs> {
  const {
    ovPhoneFormatId: phoneFormatId,
    ovcWorkspace: workspace,
    ovcActiveLayersAction: activeLayersAction,
    ctrlGlobalTextBuild,
  } = getState()
  const first = file.slides[0]
  const themeId = first && themeIdFor({ slide: first, file, themes, target: ownLook(phoneFormatId) })
  await ensureThemeSwatchTablesFor([themeId])
  const presentationLayers = file.presentationSettings?.['layers'] as LayerTargets | undefined
  const wishes = [presentationLayers, activeLayersAction?.fileId === file.id ? activeLayersAction.targets : null]
  return {
    activePresentation: file,
    phoneFormatId,
    values: { ...valuesOfProject(projectPath), ...(themeId && { activeThemeId: themeId }) },
    scope: liveValues.scope(),
    globalTextBuild: ctrlGlobalTextBuild,
    arrangementName: themes.arrangement,
    backgroundMotionByFormat: workspace?.backgroundMotionByFormat ?? {},
    visibilityOf: (formatId) =>
      resolveContentFlags(
        workspace?.layerVisibilityByFormat[formatId] ?? {},
        getCanvasFormat(formatId, file.availableFormats)?.intent ?? null,
        wishes,
      ),
    endsBackground: (slide) => slide.id === more.endsBackgroundAt?.id || endsBackground(slide),
    resolveVariant: (slide, format) =>
      resolveShownVariant({ slide, file, themes, target: { ...ownLook(format.id), format } }),
    ...more,
  }
}
/** The deck as the room's own screens would show it in the receivers' formats. */
export const buildDeckSnapshot = async (deck: Deck, more: MoreInputs): Promise<LiveSnapshot> =>
  buildLiveSnapshot(await buildSnapshotInputs(deck, more))

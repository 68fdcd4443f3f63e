import { changePlaylistItems } from '../../hooks/playlists/runningPlaylist.ts'
import { ensureLibraryProject, makeLibraryProject } from '../../hooks/projectFolder/importTarget.ts'
import { keepDraft } from '../../hooks/saving/fileActions.ts'
import { buildFileContent } from '../../hooks/saving/fileContent.ts'
import { filesPlaced } from '../../hooks/saving/fileTurns.ts'
import { describeUnsaved } from '../../hooks/saving/leaveProject.ts'
import { saveState } from '../../hooks/saving/saveState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import type { PlaylistItem } from '../../services/playlists/records.ts'
import { fileNameForName, foldName, freeName, storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import { isSameFolder } from '../../services/projectFolder/library/folderPaths.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { getProjectListing } from '../../services/projectFolder/library/projectListing.ts'
import type { HeskFile, StoreFile } from '../../model/records.ts'
import { createWorkspaceProject, listFolder } from '../../services/projectFolder/project/libraryFolderService.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { tellMissing, withoutLoadable } from '../../projects/looseFiles/missingMedia.ts'
import { openProjectFile } from '../../projects/files/openProjectFile.ts'
import { writeIntoProject } from '../../projects/files/writeIntoProject.ts'
import { promptFileNameConflict } from './fileNameConflict.ts'

export type SaveLocation = { kind: 'library' } | { kind: 'project'; folderPath: string } | { kind: 'new'; name: string }
export interface SavePresentationRequest {
  fileId: string
  name: string
  location: SaveLocation
}

const store = { set: useEditorStore.setState, get: useEditorStore.getState }
const { get } = store
const failed = (message: string) => (toastService.error(message), false)

/** The project's folder; null when there is none, and the person was told why. */
export async function resolveSaveLocation(location: SaveLocation): Promise<string | null> {
  if (location.kind === 'project') return location.folderPath
  try {
    if (location.kind === 'new') {
      const folder = await createWorkspaceProject(await getWorkspaceRoot(), location.name)
      void getProjectListing().refresh()
      return folder
    }
    await ensureLibraryReady()
    const folder = (await ensureLibraryProject()) ?? (await makeLibraryProject())
    if (!folder) toastService.error('Library path not set.')
    return folder
  } catch (error) {
    toastService.error((error instanceof Error && error.message) || 'Could not create project.')
    return null
  }
}

const nameOf = (filename: string) => filename.replace(/\.hesk$/, '')

interface Choice {
  name: string
  /** The file that makes room. */
  replaced?: string
}
/** Null when the person cancelled. */
async function settleName(folder: string, name: string): Promise<Choice | null> {
  const names = (await listFolder(`${folder}/files`)).map((entry) => entry.name)
  const filename = fileNameForName(name)
  const taken = names.find((one) => foldName(one) === foldName(filename))
  if (!taken) return { name }
  const suggestedRename = nameOf(freeName(filename, names))
  const answer = await promptFileNameConflict({ filename: nameOf(taken), suggestedRename })
  if (answer.action === 'cancel') return null
  return answer.action === 'replace' ? { name, replaced: taken } : { name: answer.filename }
}

interface Placed {
  id: string
  /** Media that stayed behind. */
  missing: string[]
}
/** Written there before it leaves the editor: whatever fails on the way, the draft is somewhere. */
async function moveDraft(draft: StoreFile, name: string, folder: string): Promise<Placed | null> {
  get().saveCurrentLayersToVariant()
  const built = await buildFileContent(get(), draft, getProjectFileService())
  const content = { ...(built!.content as HeskFile), name }
  const made = await writeIntoProject(content, folder)
  const missing = await withoutLoadable(content, made.missing)
  get().deleteFile(draft.id)
  const file = await openProjectFile(folder, `${folder}/files/${made.filename}`)
  return file ? { id: file.id, missing } : null
}

async function placeDraft(draft: StoreFile, name: string, folder: string): Promise<Placed | null> {
  const { projectPath } = getProjectFileService()
  if (projectPath === null || !isSameFolder(projectPath, folder)) return moveDraft(draft, name, folder)
  await keepDraft(store, draft.id, name)
  return { id: draft.id, missing: [] }
}

/** Else the rows of next Sunday would say that their presentation is missing. */
async function followInPlaylists(from: string, to: string): Promise<void> {
  await get().refreshPlaylists('')
  const follow = (row: PlaylistItem): PlaylistItem =>
    row.kind === 'item' && row.ref.source === 'hesk' && row.ref.fileId === from
      ? { ...row, ref: { ...row.ref, fileId: to } }
      : row
  for (const { id, items } of get().playlists)
    if (items.some((row) => follow(row) !== row)) await changePlaylistItems(id, (rows) => rows.map(follow))
}

/** Only now, with the new file on the disk, the old one goes. */
async function takePlaceOf(filename: string, fileId: string, name: string): Promise<void> {
  const old = get().files.find((file) => file.id !== fileId && storeFileFilename(file) === filename)
  if (old) get().deleteFile(old.id)
  await filesPlaced()
  get().renameFile(fileId, name)
  await get().flushAutoSaveNow()
  // Last: playlists can lie on a slow drive, and the file must have its name by then.
  if (old)
    await followInPlaylists(old.id, fileId).catch((error: unknown) =>
      console.warn('[savePresentation] playlists still name the replaced file:', error),
    )
}

/** Gives a draft a name and a place. True when it lies there; what went wrong, the person is told. */
export async function savePresentation({ fileId, name, location }: SavePresentationRequest): Promise<boolean> {
  const draft = get().files.find(({ id }) => id === fileId)
  if (!draft) return failed('Nothing to save — draft not found.')
  const folder = await resolveSaveLocation(location)
  const choice = folder && (await settleName(folder, name))
  if (!choice) return false
  let missing: string[] = []
  try {
    const placed = await placeDraft(draft, choice.name, folder)
    if (!placed) return failed('Could not open the target project.')
    const { id: savedId } = placed
    missing = placed.missing
    await get().flushAutoSaveNow()
    if (saveState.isDirty(savedId)) return failed(describeUnsaved() ?? 'The presentation was not saved.')
    if (choice.replaced) await takePlaceOf(choice.replaced, savedId, choice.name)
  } catch (error) {
    return failed(`The presentation was not saved: ${error instanceof Error ? error.message : String(error)}`)
  }
  if (missing.length) tellMissing(`Saved "${choice.name}".`, missing)
  else toastService.success(`Saved "${choice.name}"`)
  return true
}

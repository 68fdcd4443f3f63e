import { toastService } from '../../services/app/toastService.ts'
import type { Arrangement, HeskFile, SongBlock } from '../../model/records.ts'
import { fileVersions } from '../../services/projectFolder/fileVersions.ts'
import { applySlideOpToPresentationFile, writeSongToPresentationFile, type Presentation } from './deckWriteBack.ts'

interface FileVersion {
  id: string
  path: string
}
export interface VersionReader {
  /** Newest first. */
  listVersions(filePath: string): Promise<FileVersion[]>
  readVersion(version: FileVersion): Promise<unknown>
}
/** How many of the newest versions are looked at. */
const historyLimit = 10

const ownVersions: VersionReader = {
  listVersions: (filePath) => fileVersions.list(filePath),
  readVersion: (version) => fileVersions.read(version.path),
}
const nameKey = (name: unknown) => (typeof name === 'string' ? name.trim().toLowerCase() : '')
const listOf = (value: unknown): Arrangement[] => (Array.isArray(value) ? (value as Arrangement[]) : [])

async function* newestVersions(filePath: string, reader: VersionReader) {
  const versions = await reader.listVersions(filePath).catch(() => [])
  for (const version of versions.slice(0, historyLimit)) {
    const content = await reader.readVersion(version).catch(() => null)
    if (content && typeof content === 'object') yield { id: version.id, content: content as Presentation }
  }
}

/** Arrangements that went missing, from the newest version that still has them. */
export async function findArrangementsInHistory(
  filePath: string | null | undefined,
  current: Arrangement[] | undefined,
  requestedName: string | null | undefined,
  reader: VersionReader = ownVersions,
): Promise<{ merged: Arrangement[]; recovered: Arrangement[]; fromVersionId: string } | null> {
  const wanted = nameKey(requestedName)
  const held = new Set(listOf(current).map((arrangement) => nameKey(arrangement.name)))
  const isNamed = requestedName !== null && requestedName !== undefined
  if (!filePath || (isNamed && !wanted) || (isNamed ? held.has(wanted) : held.size > 0)) return null
  for await (const { id, content } of newestVersions(filePath, reader)) {
    const arrangements = listOf(content.arrangements)
    const qualifies = isNamed ? arrangements.some(({ name }) => nameKey(name) === wanted) : arrangements.length > 0
    if (!qualifies) continue
    const recovered = arrangements.filter(({ name }) => nameKey(name) && !held.has(nameKey(name)))
    return recovered.length ? { merged: [...listOf(current), ...recovered], recovered, fromVersionId: id } : null
  }
  return null
}

const writeField = <K extends keyof HeskFile>(filePath: string, presentation: Presentation, key: K): Promise<boolean> =>
  applySlideOpToPresentationFile(filePath, presentation, (base) => ({ ...base, [key]: presentation[key] }))

/** Looks for arrangements that a presentation lost. It loads in any case. */
export async function recoverArrangementsFromHistory(
  presentation: Presentation,
  filePath: string,
  requestedName?: string | null,
): Promise<void> {
  try {
    const found = await findArrangementsInHistory(filePath, presentation.arrangements, requestedName)
    if (!found) return
    presentation.arrangements = found.merged
    // The next load finds them again.
    if (!(await writeField(filePath, presentation, 'arrangements'))) return
    const names = found.recovered.map((arrangement) => arrangement.name)
    console.log(
      `[arrangements] recovered ${names.length} arrangement(s) for ${filePath} from ${found.fromVersionId}: ${names.join(', ')}`,
    )
    toastService.info(
      names.length === 1
        ? `Recovered arrangement "${names[0]}" from version history.`
        : `Recovered ${names.length} arrangements from version history: ${names.join(', ')}`,
    )
  } catch (error) {
    console.warn('[arrangements] recovery pass failed (presentation still loads):', filePath, error)
  }
}

const hasSong = (song: SongBlock | undefined): song is SongBlock =>
  Boolean(song && typeof song === 'object' && Object.keys(song).length)
const searchedForSong = new Set<string>()
/** Once for each file: one that never had them is loaded again and again. */
export async function recoverSongFromHistory(presentation: Presentation, filePath: string): Promise<void> {
  if (hasSong(presentation.song) || searchedForSong.has(filePath)) return
  searchedForSong.add(filePath)
  try {
    for await (const { id, content } of newestVersions(filePath, ownVersions)) {
      if (!hasSong(content.song)) continue
      presentation.song = content.song
      if (!(await writeSongToPresentationFile(filePath, content.song))) {
        searchedForSong.delete(filePath)
        return
      }
      console.log(`[song] recovered song block for ${filePath} from ${id}`)
      toastService.info('Recovered song details from version history.')
      return
    }
  } catch (error) {
    console.warn('[song] recovery pass failed (presentation still loads):', filePath, error)
  }
}

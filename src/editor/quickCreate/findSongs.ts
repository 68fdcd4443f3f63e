import type { SourceOptions } from '../../content/quickCreate/submission.ts'
import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { lacksLyrics } from '../../content/songs/songFacts.ts'
import { toSongLineSlides } from '../../content/songs/songSlides.ts'
import { buildChordProFromSlides, songToChordProText } from '../../content/songs/writeChordPro.ts'
import { restoredPlanningCenter } from '../../services/planningCenter/index.ts'
import { withWordsOfArrangement } from '../../services/planningCenter/newSongChart.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import type { HeskFile } from '../../model/records.ts'
import { loadFileSlides } from '../../model/slideConversion.ts'

export interface FoundSong {
  key: string
  title: string
  subtitle?: string | undefined
  group: 'Your library' | 'Planning Center'
  /** Without a chart when the song has none that can be read. */
  load: () => Promise<Pick<SourceOptions, 'chordPro' | 'key' | 'song'>>
}
const mostPerSource = 8

async function readLibrarySongChart(filePath: string): ReturnType<FoundSong['load']> {
  const file = (await globalThis.desktopAPI!.heskfile.read(filePath)) as HeskFile
  if (lacksLyrics(file)) return {}
  const slides = toSongLineSlides(loadFileSlides(file, file.id).slides.toSorted((a, b) => a.order - b.order))
  const [main] = file.arrangements ?? []
  const chordPro = songToChordProText(parseChordProSong(buildChordProFromSlides({ slides })))
  return {
    chordPro,
    key: file.song?.key,
    song: { ...file.song, sequence: main?.sections, arrangementName: main?.name },
  }
}

export const findLibrarySongs = (query: string): FoundSong[] =>
  getLibraryService()
    .listSongs({ title: query })
    .slice(0, mostPerSource)
    .map(({ filePath, name }) => ({
      key: `library:${filePath}`,
      title: name,
      group: 'Your library',
      load: () => readLibrarySongChart(filePath).catch(() => ({})),
    }))

async function readPlanningCenterSong(songId: string): ReturnType<FoundSong['load']> {
  const details = withWordsOfArrangement(await (await restoredPlanningCenter()).getSongDetails(songId))
  const {
    arrangementId,
    arrangementName,
    sequence,
    ccliNumber,
    author,
    copyright,
    bpm: tempo,
    meter: timeSignature,
  } = details
  const source = arrangementId ? { kind: 'pco' as const, songId, arrangementId } : { kind: 'chordpro' as const }
  const song = { source, arrangementName, sequence, ccliNumber, author, copyright, tempo, timeSignature }
  return { chordPro: details.chordChart || details.lyrics, key: details.key, song }
}

export async function findPlanningCenterSongs(query: string): Promise<FoundSong[]> {
  const songs = await (await restoredPlanningCenter()).searchSongs(query)
  return songs.slice(0, mostPerSource).map(({ id, title, author }) => ({
    key: `pco:${id}`,
    title,
    subtitle: author,
    group: 'Planning Center',
    load: () => readPlanningCenterSong(id),
  }))
}

import { findCrowdGame, type SlideGame } from '../games/catalogue.ts'
import { roleLabelFromId } from '../pour/designRoles.ts'
import type { PassageOptions } from '../scripture/passageChunks.ts'
import type { ScripturePassage } from '../scripture/passages.ts'
import { detectSongKey } from '../songs/keys.ts'
import { readPastedSong } from '../songs/pastedSong.ts'
import type { SongFacts } from '../songs/songFacts.ts'
import { songToChordProText } from '../songs/writeChordPro.ts'
import { roleSchemaFor } from '../pour/roleSchemas.ts'
import { clockPlacesOf, type Clocks } from './clocks.ts'
import type { FieldValue } from './fields.ts'
import type { QuickCreateRequest } from './kindState.ts'
import { plainDesignType } from './slideTypes.ts'

/** What a type's source knows beside the fields. */
export interface SourceOptions extends PassageOptions {
  reference?: string
  /** The last lookup that was taken into the passage field. */
  lookedUp?: ScripturePassage | undefined
  /** Of the words in the passage field, where it is known. */
  translation?: string | undefined
  chordPro?: string
  key?: string | undefined
  linesPerSlide?: number
  /** Of a song that came from the library or from Planning Center. */
  song?: (SongFacts & { sequence?: string[] | undefined; arrangementName?: string | undefined }) | undefined
  labels?: { leader: string; all: string }
  clocks?: Clocks
  game?: SlideGame
  /** How many teams or ranks a board shows; without it as many as its template. */
  unitCount?: number | undefined
}
export interface ChosenMedia {
  kind: 'image' | 'video'
  src: string
  assetHash?: string
  name?: string
  fit: string
  alt: string
}

/** All that quick create makes slides of. */
export interface QuickCreateSubmission {
  role: string
  content: Record<string, string>
  /** As they were entered, for entering them again. */
  fields?: Record<string, FieldValue>
  /** In place of `content`, for a question. */
  request?: QuickCreateRequest | undefined
  tier?: 'overlay' | undefined
  media: Record<string, ChosenMedia>
  /** Fields that the template has no box for. */
  addedFields: string[]
  options: SourceOptions
  /** Null for the program's own look. */
  themeId: string | null
  formatIds: string[]
}

export function hasContent({ role, content, media, options, request }: QuickCreateSubmission): boolean {
  if (request) return request.kind === 'form' || request.rows.some(({ prompt }) => prompt.trim())
  if (role === 'game') return options.game !== undefined
  if (role === plainDesignType.id) return true
  if (role === 'lyrics') return readPastedSong(options.chordPro ?? '').sections.length > 0
  return clockPlacesOf(role).length + Object.keys(content).length + Object.keys(media).length > 0
}

/** The key that a chart's chords are written in. */
export function chartKeyOf({ chordPro = '', key }: SourceOptions): string {
  const song = readPastedSong(chordPro)
  return song.metadata.key || key || detectSongKey(song) || 'G'
}

/** The song as a chart that names its sections, and what is known of it. */
export function songOfSubmission({ content, options }: Pick<QuickCreateSubmission, 'content' | 'options'>) {
  const song = readPastedSong(options.chordPro ?? '')
  const title =
    content['heading'] ||
    song.metadata.title ||
    song.sections.flatMap(({ lines }) => lines).find((line) => line.lyrics)?.lyrics
  return {
    source: { kind: 'chordpro' as const },
    ...options.song,
    title: title || 'Untitled Song',
    key: chartKeyOf(options),
    chordProSource: songToChordProText(song),
    linesPerSlide: options.linesPerSlide ?? 2,
  }
}

const longestName = 60
export function defaultNameOf(submission: QuickCreateSubmission): string {
  const { role, content, media, options } = submission
  if (role === 'lyrics') return songOfSubmission(submission).title.slice(0, longestName)
  if (submission.request?.kind === 'question') return submission.request.name
  const leading = [
    role === 'scripture' && options.reference,
    findCrowdGame(options.game?.gameId)?.name,
    content['heading'],
    content[roleSchemaFor(role)?.primaryField ?? ''],
  ]
  const words = [...leading, ...Object.values(content), Object.values(media)[0]?.name].find(
    (text) => text && text.trim(),
  )
  return words ? words.trim().split('\n', 1)[0]!.slice(0, longestName).trim() : roleLabelFromId(role)
}

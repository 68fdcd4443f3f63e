import type { PcoArrangement, PcoSongDetails } from './records.ts'

const hints = ['[Lyrics not available - add manually]', '[Add chorus here]']
const skeleton = [
  '{start_of_verse: Verse 1}',
  hints[0],
  '{end_of_verse}',
  '',
  '{start_of_chorus}',
  hints[1],
  '{end_of_chorus}',
]

export function buildNewSongChordPro(song: Omit<PcoSongDetails, 'id' | 'arrangements'>): string {
  const { title, author, key, bpm: tempo, meter: time, ccliNumber: ccli, copyright, sequence } = song
  const facts = Object.entries({ title, author, key, tempo, time, ccli, copyright, arrangement: sequence?.join(', ') })
  const body = [song.chordChart, song.lyrics].find((text) => text?.trim()) ?? skeleton.join('\n')
  return [...facts.flatMap(([name, value]) => (value ? `{${name}: ${value}}` : [])), '', body].join('\n')
}

/** In their brackets, the skeleton's two hints would be read as chords. */
export const withHintsAsWords = (chart: string): string =>
  hints.reduce((text, hint) => text.replace(hint, hint.slice(1, -1)), chart)

/**
 * The song's usual arrangement, or one that has a chart where that has none. A song made from it is linked to it too:
 * saving goes back over that arrangement.
 */
export function chartedArrangementOf({ arrangements, arrangementId }: PcoSongDetails): PcoArrangement | undefined {
  const usual = arrangements.find(({ id }) => id === arrangementId) ?? arrangements[0]
  return usual?.chordChart?.trim() ? usual : (arrangements.find(({ chordChart }) => chordChart?.trim()) ?? usual)
}

/** As that arrangement has it, where the song's usual one has neither a chart nor words. */
export function withWordsOfArrangement(song: PcoSongDetails): PcoSongDetails {
  const charted = chartedArrangementOf(song)
  if (song.chordChart?.trim() || song.lyrics?.trim() || !charted?.chordChart?.trim()) return song
  const { id: arrangementId, name: arrangementName, isDefault: _isDefault, ...content } = charted
  return { ...song, ...content, arrangementId, arrangementName }
}

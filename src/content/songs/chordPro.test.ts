import { describe, expect, test } from 'vitest'
import { isChordLine, transposeChord } from './chords.ts'
import { detectSongKey, keyDistance, prefersFlats, transposeKey } from './keys.ts'
import { parseChordProSong, removeLyricHyphens } from './parseChordPro.ts'
import { formatSequenceSummary, readSectionHeading } from './sectionNames.ts'
import type { Song } from './song.ts'
import { transposeChart } from './transpose.ts'
import { lineToChordPro, songToChordProText } from './writeChordPro.ts'

const outline = ({ sections }: Song) =>
  sections.map(({ type, lines }) => [type, ...lines.map(lineToChordPro)].join('|'))

describe('reading', () => {
  test.each([
    [
      'directives',
      '{soc}\n[G]Sing\n{eoc}\n{start_of_verse: Verse 2}\nA[C]men\n{eov}',
      ['Chorus|[G]Sing', 'Verse 2|A[C]men'],
    ],
    ['plain headings', 'VERSE 1:\r\nOne\r\n\r\n[pre chorus]\r\nTwo\r\n', ['Verse 1|One', 'Pre-Chorus|Two']],
    [
      'comments as headings',
      '{c: Chorus}\n{soc}\nOne\n{eoc}\n{c: softly}\n{c: Bridge}\nTwo',
      ['Chorus|One', 'Bridge|Two'],
    ],
    ['untitled stanzas', 'One\nTwo\n\n\nThree', ['|One|Two', '|Three']],
    ['chords above words', 'G       C   D\nAmazing grace\n| G / | D |', ['|[G]Amazing [C]grac[D]e|[G][D]']],
    ['a tablature and a remark', '# mine\n{sot}\ne|--0--\n{eot}\nOne', ['|One']],
    ['syllables of a chart', '[G]A - [C]ma-zing', ['|[G]A[C]ma-zing']],
    ['hyphens of a chart', '[G]well-beloved glo-[C]ry\nLove - so deep', ['|[G]well-beloved glo[C]ry|Love - so deep']],
    ['hyphens of plain lyrics', 'never-ending', ['|never-ending']],
    ['a verse of one blank', '{start_of_verse: Verse 1}\n \n{end_of_verse}\n', ['Verse 1']],
  ])('%s', (_name, text, expected) => expect(outline(parseChordProSong(text))).toEqual(expected))

  test('the first value of a directive wins, and what is no number is left out', () => {
    const { metadata } = parseChordProSong('{t: A}\n{title: B}\n{tempo: fast}\n{capo: 0}\n{time: 6/8}\n{meta: ccli 22}')
    expect(metadata).toEqual({ title: 'A', capo: 0, timeSignature: '6/8', ccli: '22' })
  })

  test.each([
    ['Chorus (2x)', 'Chorus'],
    ['verse2b', 'Verse 2b'],
    ['(Bridge)', 'Bridge'],
    ['V3', 'Verse 3'],
    ['Bridge over the river', null],
    ['[C]', null],
  ])('the heading of %s', (line, heading) => expect(readSectionHeading(line)).toBe(heading))

  test('a chord on a removed hyphen goes to where the gap began', () => {
    expect(removeLyricHyphens('glo - ry', [{ position: 4 }, { position: 6 }])).toEqual({
      lyrics: 'glory',
      chords: [{ position: 3 }, { position: 3 }],
    })
  })
})

describe('writing', () => {
  const texts = [
    '{tempo: 0}',
    '{title: Hymn}\n{key: G}\n{time: 3/4}\n\nINTRO\n[G][D/F#]\n\nVERSE 1\n[G|ox12][C]Sing it [G|ox-3]out[D]\n\nAgain',
    '{start_of_verse: Call to Worship}\nCome\n{end_of_verse}\n\n{start_of_chorus: Chorus}\nSing\n{end_of_chorus}',
  ]
  test.each(texts)('%j is written as it was read', (text) => {
    const song = parseChordProSong(text)
    expect(songToChordProText(song)).toBe(text)
  })
  test('a sequence in short', () => {
    expect(formatSequenceSummary(['Verse 1', 'Chorus', 'chorus', 'Bridge', 'Prayer 2'])).toBe('V1, C×2, B, Prayer 2')
  })
})

describe('keys', () => {
  test.each([
    ['[G][C][D][Em]', 'G'],
    ['[F#][Eb]', 'Gb'],
    ['[Am][Am7][Am][C]', 'Am'],
    ['{key: D}\n[G]', 'D'],
    ['words', null],
  ])('%s is in %s', (text, key) => expect(detectSongKey(parseChordProSong(text))).toBe(key))

  test.each([
    ['Gsus4/B', 3, true, 'Bbsus4/D'],
    ['Bø7', 2, false, 'C#ø7'],
    ['Eb°', -2, undefined, 'Db°'],
    ['(C6/9)', 2, false, '(D6/9)'],
    ['N.C.', 2, false, 'N.C.'],
  ])('%s by %i', (chord, semitones, flats, moved) => expect(transposeChord(chord, semitones, flats)).toBe(moved))

  test('words are no chords', () => {
    expect(['Amen', 'Be Bad', 'A mighty fortress', 'Go', '...'].filter(isChordLine)).toEqual([])
  })
  test('keys move the short way and keep their mode', () => {
    expect([keyDistance('C', 'B'), keyDistance('G', 'Bb'), keyDistance('C', '?')]).toEqual([-1, 3, 0])
    expect([transposeKey('Em', 2), transposeKey('G', 3)]).toEqual(['F#m', 'Bb'])
    expect(['F', 'Dm', 'Bm', 'F#', 'Eb'].map(prefersFlats)).toEqual([true, true, false, false, true])
  })
  test('a chart keeps its layout in another key', () => {
    expect(transposeChart('{key: G}\n[Bridge]\nG   C   D\n[G|ox4]Be [Em]glad', 'G', 'Bb')).toBe(
      '{key: Bb}\n[Bridge]\nBb  Eb  F\n[Bb|ox4]Be [Gm]glad',
    )
  })
})

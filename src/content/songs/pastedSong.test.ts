import { expect, test } from 'vitest'
import { readPastedSong } from './pastedSong.ts'
import { lyricsOf } from './song.ts'

test.each([
  [
    'stanzas get names',
    'One\n\nSing, oh\n\nTwo\n\nsing oh!',
    {},
    ['Verse 1: One', 'Chorus: Sing, oh', 'Verse 2: Two', 'Chorus: sing oh!'],
  ],
  [
    'a heading alone repeats',
    'Chorus\nSing\n\nBridge\nOver\n\nChorus',
    {},
    ['Chorus: Sing', 'Bridge: Over', 'Chorus: Sing'],
  ],
  [
    'title and rights are not sung',
    'My Hymn\n\nVerse 1\nOne\n\nAnn Lee\nCCLI Song #123\n© 1999 Press\nFor use solely with a licence\nCCLI License #9',
    { title: 'My Hymn', author: 'Ann Lee', ccli: '123', copyright: '© 1999 Press' },
    ['Verse 1: One'],
  ],
  ['words below a copyright line stay', 'One\n© Me\nTwo', { copyright: '© Me' }, ['Verse 1: One\nTwo']],
])('%s', (_name, text, metadata, sections) => {
  const song = readPastedSong(text)
  expect(song.metadata).toEqual(metadata)
  expect(song.sections.map(({ type, lines }) => `${type}: ${lyricsOf(lines)}`)).toEqual(sections)
})

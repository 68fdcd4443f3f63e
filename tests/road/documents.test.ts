import { expect, it } from 'vitest'
import type { HeskFile } from '../../src/services/projectFolder/model/records.ts'
import { emptyFolder, start, within, type Program } from './driver/index.ts'

const patience = 30
async function begin(way: string): Promise<Program> {
  const app = await start({ home: emptyFolder() })
  for (const name of ['Untitled', 'Edit', way]) {
    await within(patience, () => app.has(name))
    if (name !== 'Untitled') await app.press(name)
  }
  return app
}
const wordsOnSlides = ({ slides }: HeskFile) =>
  slides.map(({ variants }) => Object.values(variants)[0]!.layers.flatMap(({ text }) => text?.content || []))

it('makes a slide of highlighted words, and saves both with the last letter when the program is quit at once', async () => {
  const app = await begin('New Document')
  await within(patience, () => app.has('Kind of file'))
  await app.type('Sermon\n')
  await within(patience, () => app.run<boolean>('document.activeElement.ariaLabel === "Document text"'))
  await app.type('Welcome\nGrace is a gift')
  await app.key('Shift+Home')
  await within(patience, () => app.run<boolean>('document.activeElement.editor.state.selection.content().size > 0'))
  await app.press('Highlight as Key Point')
  await within(patience, () => app.has('Slide 1: key point: Grace is a gift'))
  await app.type(' to us')
  await app.quit()
  expect(JSON.stringify(app.json('**/files/Sermon.hesk'))).toContain('Grace is a gift to us')
  expect(wordsOnSlides(app.json('**/files/Sermon — Presentation.hesk'))).toEqual([['Grace is a gift to us']])
})

it('writes a song with a chord onto its slides, and moves it to another key', async () => {
  const app = await begin('New Song')
  await within(patience, () => app.has('Slide 1: Verse 1'))
  await app.press('Edit as ChordPro')
  await app.key('Mod+A')
  await app.paste('{key: G}\nVerse 1\nAmazing [G]grace\nhow sweet\nthe sound')
  await app.press('Edit as ChordPro')
  await within(patience, () => app.has('Slide 2: Verse 1 (2/2)'))
  await app.press('Slide 2: Verse 1 (2/2)')
  await within(patience, () => app.run<boolean>('document.activeElement.ariaLabel === "Song text"'))
  await app.press('Add chord')
  await within(patience, () => app.run<boolean>('document.activeElement.ariaLabel === "Chord"'))
  await app.type('Em\n')
  await app.press('Key')
  await app.press('A')
  await app.quit()
  const song = app.json<HeskFile>('**/files/New Song.hesk')
  expect(wordsOnSlides(song)).toEqual([['Amazing grace\nhow sweet'], ['the sound']])
  expect([song.song?.key, JSON.stringify(song.slides).match(/(?<="chord":")[^"]+/g)]).toEqual(['A', ['A', 'F#m']])
})

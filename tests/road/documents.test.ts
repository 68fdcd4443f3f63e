import { keepPicture } from './driver/designing.ts'
import { pressAll, shows } from './driver/liveShow.ts'

import { expect, it } from 'vitest'
import type { HeskFile } from '../../src/model/records.ts'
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

it('keeps every slide, highlight and alignment when a word is edited as Markdown', async () => {
  const app = await begin('New Document')
  await within(patience, () => app.has('Kind of file'))
  await app.type('Sermon\n')
  await within(patience, () => app.run<boolean>('document.activeElement.ariaLabel === "Document text"'))
  const title = (text: string) =>
    `<p><mark data-highlight-type="title" data-highlight-id="${text}" data-highlight-origin="user">${text}</mark></p>`
  const html = `${title('Hope')}<p></p>${title('Faith')}<p style="text-align: center">The <span style="font-size: 30px">great</span> gift</p>`
  await app.run(
    `document.activeElement.editor.chain().setContent(${JSON.stringify(html)}).setTextSelection({ from: 1, to: 5 }).setHighlightTag({ type: 'title' }).run()`,
  )
  await within(patience, () => app.has('Slide 1: title: Hope'))
  await app.run(
    `document.querySelector('[aria-label="Document text"]').editor.chain().setTextSelection({ from: 9, to: 14 }).setHighlightTag({ type: 'title' }).run()`,
  )
  await within(patience, () => app.has('Slide 2: title: Faith'))
  await app.press('Edit as Markdown')
  await app.run('document.querySelector("textarea").focus()')
  await app.key('Mod+End')
  await app.type('s')
  await app.key('Mod+Home')
  await app.key('End')
  for (const _letter of '</mark>') await app.key('ArrowLeft')
  await app.type('ful')
  await app.press('Edit as Markdown')
  await within(patience, () => app.has('Slide 1: title: Hopeful'))
  await app.quit()
  expect(wordsOnSlides(app.json('**/files/Sermon — Presentation.hesk'))).toEqual([['Hopeful'], ['Faith']])
  const saved = JSON.stringify(app.json('**/files/Sermon.hesk'))
  for (const kept of ['"hid":"Hope"', '"hid":"Faith"', '"center"', '30px', ' gifts']) expect(saved).toContain(kept)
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

it('draws a long passage’s seams again after a return, and keeps its reference on both sides of a break', async () => {
  const app = await begin('New Document')
  const saved = () => wordsOnSlides(app.json('**/files/Sermon — Presentation.hesk'))
  const editor = `document.querySelector('[aria-label="Document text"]').editor`
  const seams = () => app.run<number>(`document.querySelectorAll('.auto-seam').length`)
  await within(patience, () => app.has('Kind of file'))
  await app.type('Sermon\n')
  await within(patience, () => app.run<boolean>('document.activeElement.ariaLabel === "Document text"'))
  await within(patience, () => app.run<boolean>('Boolean(__editorStore.getState().getActiveTheme())'))
  const passage = `${'The Lord is my shepherd, and he leads me beside the still waters. '.repeat(9)}— Psalm 23:1`
  await app.run(
    `${editor}.chain().setContent('<p>${passage}</p>').selectAll().setHighlightTag({ type: 'scripture' }).run()`,
  )
  await within(patience, () => saved().length > 1).finally(() => keepPicture(app, 'passage'))
  await pressAll(app, 'Home', 'Edit')
  // The theme's fonts may still change where the slides end.
  await within(patience, async () => (await seams()) > 0 && (await seams()) === saved().length - 1)
  await app.run(`${editor}.chain().setTextSelection(67).insertContent({ type: 'slideBreak' }).run()`)
  await within(patience, () => (saved()[0]![0] as string).length < 70)
  await keepPicture(app, 'seams')
  await app.quit()
  expect(saved().map((words) => words.at(-1))).toEqual(saved().map(() => 'Psalm 23:1'))
})

it('saves the slides of an imported document to the playlist that asked for it', async () => {
  const app = await begin('New Document')
  await app.resize(1440, 900)
  await within(patience, () => app.has('Kind of file'))
  await app.type('Sermon\n')
  await within(patience, () => app.run<boolean>('document.activeElement.ariaLabel === "Document text"'))
  await app.type('Grace is a gift')
  await pressAll(app, 'Present', 'New playlist…')
  await within(patience, () => app.has('New Playlist'))
  await app.type('Sunday\n')
  await pressAll(app, 'Add Item', 'Import document…', 'This project')
  await within(patience, () => app.has('Import from library'))
  await app.key('Escape')
  await app.run(
    `document.querySelector('[aria-label="Document text"]').editor.chain().selectAll().setHighlightTag({ type: 'key_point' }).run()`,
  )
  await within(patience, () => app.has('Slide 1: key point: Grace is a gift'))
  await pressAll(app, 'Save to playlist')
  await shows(app, 'Saved to playlist')
  await pressAll(app, 'Present')
  await within(patience, async () => (await app.count('ovc-slide-tile')) === 1)
  await app.run(`__editorStore.getState().openPlaylistOverlay(__editorStore.getState().playlists[0].id)`)
  // The console behind it has a row of the same name.
  await within(patience, () => app.run<boolean>(`Boolean(document.querySelector('#playlist-overlay h2'))`))
  await pressAll(app, 'Sermon — Presentation')
  await within(patience, () => app.has('First slide'))
  await keepPicture(app, 'playlist-row')
  await app.quit()
})

/*
 * Files of many kinds are brought into the program, and the tests check both what the screen says
 * and what lands in the project's folders. Nearly all the input is made on the spot, by libraries,
 * by ffmpeg or as plain text. Dropped files go through `dropOnHome`, which stops at the question
 * what to do with them, so the caller still has to press Import. The last test instead has a small
 * server play Google's part.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import Deck from 'pptxgenjs'
import sharp from 'sharp'
import { expect, it, onTestFinished } from 'vitest'
import { buildSongPresentation } from '../../src/services/proPresenter/writing/buildSong.ts'
import { findFiles } from './driver/files.ts'
import {
  dialogsGone,
  emptyFolder,
  keepPicture,
  openNewFile,
  start,
  within,
  writeWords,
  type Program,
} from './driver/index.ts'

const patience = 60
/**
 * `innerText` gives the words as they are rendered: hidden ones are missing, and capitals made by
 * CSS count as capitals.
 */
const sees = (app: Program, words: string) =>
  within(patience, () => app.run<boolean>(`document.body.innerText.includes(${JSON.stringify(words)})`))
/**
 * Waits for each name before pressing it, so one call can walk through a menu whose next entry
 * appears only after the last press.
 */
async function press(app: Program, ...names: string[]): Promise<void> {
  for (const name of names) await within(patience, () => app.has(name)).then(() => app.press(name))
}
const plain = (background: string) =>
  sharp({ create: { width: 64, height: 36, channels: 3, background } })
    .png()
    .toBuffer()

async function dropOnHome(app: Program, files: Record<string, Buffer | string>): Promise<void> {
  await dialogsGone(app)
  await press(app, 'Home')
  await sees(app, 'What would you like to do?')
  // A new folder for each drop, so names from an earlier one can't get in the way.
  const folder = emptyFolder()
  for (const [name, bytes] of Object.entries(files)) writeFileSync(join(folder, name), bytes)
  await app.dropFiles(
    Object.keys(files).map((name) => join(folder, name)),
    [600, 400],
  )
  // The text ends before the plural, so it fits both "Import 1 file" and "Import 4 files".
  await sees(app, `Import ${Object.keys(files).length} file`)
}

/** Its font is named and not embedded: the letters are known only by their numbers in it. */
const japanesePdf = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>> endobj
4 0 obj <</Length 54>> stream
BT /F1 24 Tf 72 700 Td <82b182f182c982bf82cd> Tj ET
endstream endobj
5 0 obj <</Type/Font/Subtype/Type0/BaseFont/HeiseiMin-W3/Encoding/90ms-RKSJ-H/DescendantFonts[6 0 R]>> endobj
6 0 obj <</Type/Font/Subtype/CIDFontType0/BaseFont/HeiseiMin-W3/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>/FontDescriptor<</Type/FontDescriptor/FontName/HeiseiMin-W3/Flags 6>>>> endobj
trailer <</Root 1 0 R>>`

/**
 * Builds a small Word file from three parts: the list of content types, the relation that leads to
 * the main document, and the document with one paragraph. The words go into the XML as they are,
 * so they must not contain `<` or `&`.
 */
function wordFile(words: string): Buffer {
  const type = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml'
  const target = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument'
  const parts = {
    '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Override PartName="/word/document.xml" ContentType="${type}"/></Types>`,
    '_rels/.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="r" Type="${target}" Target="word/document.xml"/></Relationships>`,
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body><w:p><w:r><w:t>${words}</w:t></w:r></w:p></w:body></w:document>`,
  }
  return Buffer.from(zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)]))))
}

it('asks what to do with files that are dropped on Home, and says what it leaves out', async () => {
  const app = await start({ home: emptyFolder() })
  // One second of plain colour as WebM, read from ffmpeg's standard output. No shell is involved,
  // and splitting at spaces works because no argument holds one.
  const clip = execFileSync('ffmpeg', '-v error -f lavfi -i color=lime:size=64x36 -t 1 -f webm pipe:1'.split(' '))
  const pictures = { 'a.png': await plain('red'), 'b.png': await plain('blue'), 'c.png': await plain('white') }
  await dropOnHome(app, { ...pictures, 'clip.webm': clip })
  await sees(app, 'a.png, b.png, c.png')
  // Among pictures the clip is left out by name; dropped alone further down, it is taken in.
  await sees(app, 'Left out: clip.webm')
  await press(app, 'Also make a presentation of them')
  await keepPicture(app, 'import-sheet')
  await press(app, 'Import')
  await sees(app, 'Added 3 images to project assets')
  expect(findFiles(app.home, '**/assets/*.png')).toHaveLength(3)
  // The file is asked for repeatedly, as it may be written after the message shows. The slides
  // have to keep the order of the pictures, and the show runs in a loop with 5000 ms for each.
  await expect
    .poll(() => app.json('**/files/Pictures.hesk'))
    .toMatchObject({
      slides: ['a', 'b', 'c'].map((name) => ({ name: expect.stringContaining(name) as string })),
      presentationSettings: { mode: 'loop', autoAdvance: { enabled: true, intervalMs: 5000 } },
    })

  await dropOnHome(app, { 'clip.webm': clip })
  await press(app, 'Import')
  await sees(app, 'Imported 1 video')

  await dropOnHome(app, { 'Greeting.pdf': japanesePdf })
  await press(app, 'Import')
  // The PDF has no table from its codes to Unicode, so these words appear only if the encoding it
  // names is understood.
  await sees(app, 'こんにちは')

  await dropOnHome(app, { 'Notes.docx': wordFile('Grow in grace') })
  await press(app, 'Import')
  await sees(app, 'Grow in grace')

  const lines = [{ id: 'l', lyrics: 'Be thou my vision', chords: [] }]
  const song = { songTitle: 'Vision', sections: [{ id: 'v', type: 'Verse', lines }], linesPerSlide: 2 }
  const written = buildSongPresentation({ ...song, textStyle: { fontFamily: 'Inter-Bold' } })
  await dropOnHome(app, { 'Vision.pro': Buffer.from(written) })
  await press(app, 'Import')
  await sees(app, 'Imported ProPresenter presentation')
  // The song was written with the font name Inter-Bold; what comes back has to be the family
  // without the weight.
  await expect.poll(() => JSON.stringify(app.json('**/files/Vision.hesk'))).toContain('"fontFamily":"Inter"')

  await dropOnHome(app, { 'Grace.cho': '{key: G}\n{start_of_verse}\n[G]Amazing grace\n{end_of_verse}' })
  await press(app, 'Import')
  await sees(app, 'Imported ChordPro presentation (1 slide)')
  await expect.poll(() => JSON.stringify(app.json('**/files/Grace.hesk'))).toContain('Amazing grace')

  // One of the project's own files is opened where it lies.
  const own = findFiles(app.home, '**/files/Vision.hesk')
  // `dropOnHome` won't do here: it writes new files into a folder of its own, while this drop has
  // to be the very path inside the project.
  await dialogsGone(app)
  await press(app, 'Home')
  await sees(app, 'QUICK CREATE')
  await app.dropFiles(own, [600, 400])
  await within(patience, () => app.has('Rename Vision'))
  // The pattern would also find a copy with something added to its name, so an equal list means
  // that none was made.
  expect(findFiles(app.home, '**/files/Vision*.hesk')).toEqual(own)
})

// Each deck holds two things that get lost: speaker notes on the first slide and the hidden state
// of the second. Both files have slides with the same numbers, so their exports could be mixed up.
it('names what a deck loses, and keeps the exports of two files apart and true to their slides', async () => {
  const app = await start({ home: emptyFolder() })
  for (const name of ['Advent', 'Easter']) {
    const deck = new Deck()
    deck.theme = { bodyFontFace: 'Inter' }
    // `addText` and `addNotes` give back the slide, so the chain can end by setting a property on
    // it.
    deck.addSlide().addText(name, { x: 1, y: 1, w: 5, h: 1 }).addNotes('Speak slowly').background = { color: '6688AA' }
    deck.addSlide().addText('Amen', { x: 1, y: 1, w: 5, h: 1 }).hidden = true
    await dropOnHome(app, { [`${name}.pptx`]: (await deck.write({ outputType: 'nodebuffer' })) as Buffer })
    await press(app, 'Import')
    await within(patience, () => app.has(`Rename ${name}`))
    await sees(app, 'notes are left out (slide 1); hidden slides are shown (slide 2)')
    await dialogsGone(app)
  }
  await keepPicture(app, 'import-losses')
  await press(app, 'File', 'Export', 'Generate All Exports')
  // Two files with two slides each, once with and once without their text, make 8 pictures.
  await sees(app, 'Generated 8 exports')
  const pictures = findFiles(app.home, '**/exports/**/*.jpg')
  expect(pictures).toHaveLength(8)
  // Easter was imported last and is the file that is open, so its first slide is the one to
  // change. The picture without text is passed over, as new words would not show in it.
  const edited = pictures.find((path) => /Easter-Slide1/.test(path) && !path.includes('notext'))!
  const before = readFileSync(edited)
  await writeWords(app, [200, 700, 960, 200], 'MMMM')
  await app.key('Escape')
  // Nobody presses Export again: the picture on the disk has to follow the edit by itself.
  await within(patience, () => !readFileSync(edited).equals(before))
})

it('clips the slide to the mask that is picked for a broadcast', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Sunday')
  // With a white background, what the mask cuts away can be told from what it keeps.
  const src = `data:image/png;base64,${(await plain('white')).toString('base64')}`
  await app.run(
    `__editorStore.getState().setSlideBackground(__editorStore.getState().activeSlideId, { kind: 'image', src: '${src}' })`,
  )
  await press(app, 'Format: Presentation', 'Broadcast', 'Left Half')
  await within(patience, () => app.run<boolean>(`document.querySelectorAll('[role=dialog] img').length >= 5`))
  await keepPicture(app, 'import-masks')
  await press(app, 'Use This Mask')
  await within(patience, async () => {
    const slide = await app.picture('Slide')
    // The first area ends at 600 across and the second begins at 1300, so both keep clear of the
    // edge of the mask at 960, the middle of a slide 1920 wide.
    return slide.brightness([200, 400, 400, 200]) > 0.9 && slide.brightness([1300, 400, 400, 200]) < 0.5
  })
})

it('takes in a presentation from Google Slides, with a picture of what it cannot rebuild', async () => {
  const points = (magnitude: number) => ({ magnitude, unit: 'PT' })
  const place = { size: { width: points(300), height: points(60) }, transform: { scaleX: 1, scaleY: 1, unit: 'PT' } }
  const words = { ...place, shape: { text: { textElements: [{ textRun: { content: 'Living hope\n' } }] } } }
  // The table on the first slide is what can't be rebuilt; the second slide has words alone. So
  // the message below has to name slide 1 and no other.
  const slides = [
    { objectId: 'first', pageElements: [words, { ...place, title: 'Rota', table: {} }] },
    { objectId: 'second', pageElements: [words] },
  ]
  const pagePicture = await plain('#202020')
  const server = createServer(({ url = '', headers }, answer) => {
    const json = (body: object) => answer.setHeader('Content-Type', 'application/json').end(JSON.stringify(body))
    // The page asks from another origin. The browser's question beforehand carries no token, gets
    // the empty object below, and passes because of these two headers.
    answer.setHeader('Access-Control-Allow-Origin', '*').setHeader('Access-Control-Allow-Headers', 'authorization')
    // The order of the branches matters. The picture is given only to a request without a token,
    // other requests without the right token get an empty object, and whatever is left at the end
    // gets the slides.
    if (url === '/page.png' && !headers.authorization) answer.setHeader('Content-Type', 'image/png').end(pagePicture)
    else if (headers.authorization !== 'Bearer token') json({})
    else if (url.startsWith('/drive'))
      json({ files: [{ id: 'deck', name: 'Sermon', mimeType: 'application/vnd.google-apps.presentation' }] })
    else if (url.includes('/first/thumbnail')) json({ contentUrl: `http://${headers.host}/page.png` })
    else json({ slides })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const env = { GOOGLE_API_ADDRESS: `http://127.0.0.1:${(server.address() as AddressInfo).port}` }
  const home = emptyFolder()
  const first = await start({ home, env })
  // The token is stored through the program itself in a first run, and the second start finds it
  // in the same home. It runs out in 3,600,000 ms, one hour, so it stays valid for the test.
  await first.run(
    `desktopAPI.secrets.write({ google_drive: { access_token: 'token', expires_at: ${Date.now() + 3_600_000} } })`,
  )
  await first.quit()

  const app = await start({ home, env })
  await press(app, 'File', 'Import', 'Google Slides...', 'Sermon', 'Choose')
  await sees(app, 'flattened into a background picture, which also shows the words (slide 1)')
  // The grey of the page picture is 0x20, or 32 of 255, which is about 0.125. A black or a white
  // slide would miss that by more than 0.03.
  await within(
    patience,
    async () => Math.abs((await app.picture('Slide')).brightness([900, 600, 200, 200]) - 0.125) < 0.03,
  )
  await app.quit()
  const saved = JSON.stringify(app.json('**/files/Sermon.hesk'))
  // The words have to be in the file as text that can be edited, next to the picture that also
  // shows them.
  for (const part of ['"content":"Living hope"', '../assets/Sermon picture']) expect(saved).toContain(part)
})

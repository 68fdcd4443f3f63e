/*
 * Brings foreign designs into the app and checks what becomes of them. The first test builds a
 * PowerPoint deck, drops it on the home screen, judges the slide by its pixels and exports it
 * again as PowerPoint and PSD. The second imports a JSON manifest whose picture is found in a
 * folder typed by the test. In both cases the saved deck has to refer to a picture in the
 * project's own assets folder.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import Deck from 'pptxgenjs'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { findFiles } from './driver/files.ts'
import { dialogsGone, emptyFolder, start, within, type Program } from './driver/index.ts'

/**
 * Positions are in inches on a slide 13.33 wide, so on a slide 1920 across an inch is 144 units.
 * The photo at x 8, y 3.5, 4 by 3 in size, thus covers 1152 to 1728 and 504 to 936.
 */
async function writeSermon(): Promise<string> {
  const deck = new Deck()
  deck.layout = 'LAYOUT_WIDE'
  deck.theme = { bodyFontFace: 'Inter' }
  const photo = await sharp({ create: { width: 400, height: 300, channels: 3, background: '#102040' } })
    .png()
    .toBuffer()
  deck
    .addSlide()
    .addImage({ data: `image/png;base64,${photo.toString('base64')}`, x: 8, y: 3.5, w: 4, h: 3 })
    .addText('Living hope', { x: 1, y: 0.5, w: 11, h: 1.5, fontSize: 60, bold: true, align: 'center' })
    .addText([{ text: 'Born ' }, { text: 'again', options: { color: 'CC0000', italic: true } }], {
      x: 1,
      y: 2,
      w: 5,
      h: 1,
      fontSize: 32,
    })
    .addText('1 Peter 1:3', {
      shape: 'roundRect',
      x: 1,
      y: 4,
      w: 4,
      h: 1,
      fill: { color: '2255AA' },
      color: 'FFFFFF',
      align: 'center',
    })
    .addShape('line', { x: 1, y: 5.5, w: 5, h: 1, line: { color: '008800', width: 3 } })
  deck.addSlide().addText('Amen', { x: 1, y: 1, w: 5, h: 1 })
  // The ending in capitals has to be recognized as well.
  const path = join(emptyFolder(), 'Sermon.PPTX')
  writeFileSync(path, (await deck.write({ outputType: 'nodebuffer' })) as Buffer)
  return path
}

/**
 * Exports the open deck and gives the entries of the result by name. Both kinds can be unzipped: a
 * PPTX is itself a ZIP archive, and the PSDs come in one. The file is read only after the app
 * reports it as saved.
 */
async function exportAs(app: Program, kind: string, filename: string): Promise<Record<string, Uint8Array>> {
  await dialogsGone(app)
  await app.key('Mod+Shift+E')
  await within(30, () => app.has(kind))
  await app.press(kind)
  await app.press('Export')
  await within(60, () => app.has(`Saved "${filename}"`))
  return unzipSync(readFileSync(findFiles(app.home, `**/${filename}`)[0]!))
}

it('takes in a dropped PowerPoint deck, keeps it in the project, and hands it on', async () => {
  const app = await start({ home: emptyFolder() })
  await app.press('Home')
  await within(30, () => app.has('What would you like to do?'))
  await app.dropFiles([await writeSermon()], [600, 400])
  await within(30, () => app.has('1 PowerPoint file'))
  await app.press('Import')
  await within(30, () => app.has('Imported PowerPoint presentation (2 slides)'))
  const ink = async (x: number, y: number) => (await app.picture('Slide')).brightness([x, y, 100, 100])
  // The first square lies within the dark photo. The second, from 950 to 1050 across, is left of
  // it and right of the other shapes, so it must show the bare white slide.
  await within(30, async () => (await ink(1400, 700)) < 0.3 && (await ink(950, 500)) > 0.9)
  await expect.poll(() => JSON.stringify(app.json('**/files/Sermon.hesk'))).toContain('../assets/Sermon image')

  const deck = await exportAs(app, 'PowerPoint', 'Sermon.pptx')
  // The title has to leave as text in the slide's XML and not as part of a picture.
  expect(strFromU8(deck['ppt/slides/slide1.xml']!)).toContain('<a:t>Living hope</a:t>')
  // One PSD for each of the two slides, in their order.
  expect(Object.keys(await exportAs(app, 'PSD', 'Sermon.zip'))).toEqual([
    expect.stringMatching(/_HD01\.psd$/),
    expect.stringMatching(/_HD02\.psd$/),
  ])
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

it('takes in a design manifest with the pictures of a folder that is typed, and keeps both in the project', async () => {
  const pictures = emptyFolder()
  await sharp({ create: { width: 80, height: 60, channels: 3, background: '#ff0000' } }).toFile(join(pictures, 'a.png'))
  // The right half of a slide of 1920 by 1080.
  const bounds = { x: 960, y: 0, width: 960, height: 1080 }
  // The path is relative and is looked up in the folder typed further down.
  const layers = [{ name: 'Photo', type: 'image', bounds, file_path: 'a.png' }]
  const manifest = JSON.stringify({
    designs: [{ name: 'Harvest', background: { color: '#0000ff', enabled: true }, layers }],
  })
  const app = await start({ home: emptyFolder() })
  // The system's question for a file can't be answered from here.
  await app.run(`HTMLInputElement.prototype.click = function () {
    const chosen = new DataTransfer()
    chosen.items.add(new File([${JSON.stringify(manifest)}], 'manifest.json'))
    this.files = chosen.files
    this.dispatchEvent(new Event('change'))
  }; true`)
  // The replaced `click` must be in place before this menu entry asks for a file. It gives the
  // input the manifest and fires `change`, as a real choice would.
  for (const name of ['File', 'Import', 'Manifest JSON...']) await app.press(name)
  await within(30, () => app.has('Folder or web address'))
  await app.type(pictures)
  await app.key('Enter')
  await (await app.question()).press('Open')
  await within(30, () => app.has('Imported 1 slide'))
  await within(30, async () => {
    const slide = await app.picture('Slide')
    // A quarter of the way across lies the background, whose blue channel must be high; at three
    // quarters lies the middle of the picture, whose red channel must be.
    return (
      slide.at(slide.width * 0.25, slide.height / 2)[2] > 200 && slide.at(slide.width * 0.75, slide.height / 2)[0] > 200
    )
  })
  await expect.poll(() => JSON.stringify(app.json('**/files/Harvest.hesk'))).toContain('../assets/Photo')
})

import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PDFDocument } from '@cantoo/pdf-lib'
import { strFromU8, unzipSync } from 'fflate'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { findFiles } from './driver/files.ts'
import { addBlankSlide, emptyFolder, openNewFile, start, within, writeWords, type Program } from './driver/index.ts'

async function openExport(app: Program, entry: string, shows: string): Promise<void> {
  await app.press('File')
  await app.press('Export')
  await app.press(entry)
  await within(30, () => app.has(shows))
}
async function saveAs(app: Program, path: string): Promise<void> {
  const question = await app.question()
  await question.key('Mod+A')
  await question.type(path)
  await question.press('Save')
}
/** How bright the place of the words is, and the place below them. */
async function wordsIn(picture: Buffer): Promise<boolean[]> {
  const small = await sharp(picture).resize(1920, 1080).toBuffer()
  const brightest = async (top: number) => {
    const box = { left: 200, top, width: 960, height: 200 }
    return (await sharp(await sharp(small).extract(box).toBuffer()).stats()).channels[0]!.max
  }
  return [(await brightest(200)) > 200, (await brightest(700)) > 60]
}

it('makes pictures of all slides, with and without their words', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Road')
  await writeWords(app, [200, 200, 960, 200], 'MMMM')
  await app.key('Escape')
  await app.press('File')
  await app.press('Export')
  await app.press('Generate All Exports')
  // With the language, once the project knows several.
  const find = (ending: string) =>
    ['', '_en'].flatMap((language) => findFiles(app.home, `**/*_Slide1_HD01${language}${ending}`))
  // The last that is written.
  await within(40, () => find('_notext_thumb.webp').length === 1)
  const brightest = async (ending: string) => (await sharp(find(ending)[0]).stats()).channels[0]!.max
  const { width, height } = await sharp(find('.jpg')[0]).metadata()
  expect([width, height]).toEqual([1920, 1080])
  expect(await brightest('.jpg')).toBeGreaterThan(240)
  expect(await brightest('_notext.jpg')).toBeLessThan(10)
  expect(await brightest('_thumb.webp')).toBeGreaterThan(100)
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

/** A file with words on its first slide and nothing on its second. */
async function startWithTwoSlides(home: string): Promise<Program> {
  const app = await start({ home })
  await openNewFile(app, 'Easter')
  await writeWords(app, [200, 200, 960, 200], 'MMMM')
  await app.key('Escape')
  await addBlankSlide(app)
  await within(30, () => app.has('Slide 2'))
  return app
}

it('gives all slides to others as archives and documents', async () => {
  const home = emptyFolder()
  const app = await startWithTwoSlides(home)
  // A name that is taken: the archive gets another one.
  mkdirSync(join(home, 'Downloads'), { recursive: true })
  writeFileSync(join(home, 'Downloads/Easter.zip'), 'mine')
  await openExport(app, 'Export Images...', 'Image format')
  await app.press('Also a version without text')
  await app.press('Export')
  await within(40, () => app.has('Saved "Easter-1.zip"'))
  expect(readFileSync(join(home, 'Downloads/Easter.zip'), 'utf8')).toBe('mine')
  const images = unzipSync(readFileSync(join(home, 'Downloads/Easter-1.zip')))
  expect(Object.keys(images).map((name) => name.replace(/^.*?_|_en/g, ''))).toEqual([
    'Slide1_HD01.jpg',
    'Slide1_HD01_notext.jpg',
    'Slide2_HD02.jpg',
  ])
  expect(await wordsIn(Buffer.from(Object.values(images)[0]!))).toEqual([true, false])
  expect(await wordsIn(Buffer.from(Object.values(images)[1]!))).toEqual([false, false])

  await openExport(app, 'Export PDF...', 'Page raster')
  await app.press('Export')
  await within(40, () => app.has('Saved "Easter.pdf"'))
  const pdf = await PDFDocument.load(readFileSync(findFiles(home, '**/exports/pdf/Easter.pdf')[0]!))
  expect(pdf.getPages().map((page) => page.getSize())).toEqual([
    { width: 1440, height: 810 },
    { width: 1440, height: 810 },
  ])

  await openExport(app, 'Export Image Package...', 'Pack Name')
  await app.type('!')
  await app.press('Export Package')
  await within(40, () => app.has('Saved "easter.zip"'))
  const pack = unzipSync(readFileSync(join(home, 'Downloads/easter.zip')))
  const { items } = JSON.parse(strFromU8(pack['manifest.json']!)) as { items: { path: string }[] }
  expect(items.map(({ path }) => path).toSorted()).toEqual(
    Object.keys(pack)
      .filter((name) => name !== 'manifest.json')
      .toSorted(),
  )
})

it('gives slides to others as picture and film', async () => {
  const home = emptyFolder()
  const at = (name: string) => join(home, 'sent', name)
  mkdirSync(at(''))
  const app = await startWithTwoSlides(home)
  await openExport(app, 'Quick Export Image...', 'File name')
  await app.press('2×')
  await app.press('Transparent background')
  await app.press('Export')
  await saveAs(app, at('title'))
  await within(40, () => existsSync(at('title.png')))
  expect(await sharp(at('title.png')).metadata()).toMatchObject({ width: 3840, height: 2160, hasAlpha: true })
  expect((await sharp(at('title.png')).stats()).isOpaque).toBe(false)

  await openExport(app, 'Export Video...', 'Frames per second')
  await app.press('720p')
  await app.press('Export')
  await saveAs(app, at('loop'))
  await within(60, () => existsSync(at('loop.mp4')))
  const frameAt = (seconds: number) => {
    const values = ['-v', 'error', '-ss', String(seconds), '-i', at('loop.mp4'), '-frames:v', '1']
    return execFileSync('ffmpeg', [...values, '-f', 'image2pipe', '-c:v', 'png', 'pipe:1'])
  }
  expect(await sharp(frameAt(2)).metadata()).toMatchObject({ width: 1280, height: 720 })
  expect(await wordsIn(frameAt(2))).toEqual([true, false])
  expect(await wordsIn(frameAt(7))).toEqual([false, false])
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
  expect(findFiles(home, '.config/hesk-editor/{archive,quick,video}-export/*')).toEqual([])
})

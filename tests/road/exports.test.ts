import sharp from 'sharp'
import { expect, it } from 'vitest'
import { findFiles } from './driver/files.ts'
import { emptyFolder, openNewFile, start, within, writeWords } from './driver/index.ts'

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

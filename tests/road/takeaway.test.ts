import { readFileSync } from 'node:fs'
import { PDFDocument } from '@cantoo/pdf-lib'
import { unzipSync } from 'fflate'
import { expect, it } from 'vitest'
import { findFiles } from './driver/files.ts'
import { emptyFolder, openNewFile, start, within, writeWords } from './driver/index.ts'

it('shares a presentation as a carousel, a PDF and notes', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Sunday')
  await writeWords(app, [300, 300, 900, 300], 'Good morning')
  await app.key('Escape')
  const share = async (kind: string, name: string) => {
    await app.press('File')
    await app.press('Share and Publish')
    await app.press('Share Takeaway...')
    await within(20, () => app.has('Carousel'))
    await app.press(kind)
    await within(40, () => app.has(`Saved "${name}"`))
    return readFileSync(findFiles(app.home, `**/${name}`)[0]!)
  }
  const carousel = unzipSync(await share('Carousel', 'Sunday Takeaway Carousel.zip'))
  expect(Object.keys(carousel).sort()).toEqual(['01 Cover.png', '02 Slide 1.png', '03 Closing.png'])
  expect((await PDFDocument.load(await share('PDF', 'Sunday Takeaway.pdf'))).getPageCount()).toBe(3)
  expect(String(await share('Notes', 'Sunday Takeaway Notes.md'))).toMatch(/^# Sunday\n[^]*\nGood morning\n$/)
  await app.quit()
})

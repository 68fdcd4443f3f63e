import { writeFileSync } from 'node:fs'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { findFiles } from './driver/files.ts'
import { emptyFolder, openNewFile, start, within } from './driver/index.ts'

it('takes a drawing in as outlines and gives it back', async () => {
  const drawing = join(emptyFolder(), 'logo.svg')
  const star = 'M150 0 L240 280 L0 110 L300 110 L60 280 Z'
  writeFileSync(drawing, `<svg xmlns="http://www.w3.org/2000/svg"><path d="${star}" fill="#ffffff"/></svg>`)
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Drawing')
  const middle = (await app.run(`(() => {
    const { left, top, width, height } = document.querySelector('[data-editor-overlay]').getBoundingClientRect()
    return [left + width / 2, top + height / 2]
  })()`)) as [number, number]
  await app.dropFiles([drawing], middle)
  const vectors = () => JSON.stringify(app.json('**/files/Drawing.hesk')).includes('"type":"vector"')
  await within(30, vectors)
  await expect.poll(async () => (await app.picture('Slide')).brightness([940, 520, 40, 40])).toBeGreaterThan(0.9)
  await app.press('File')
  await app.press('Export')
  await app.press('Export Layer as SVG')
  await within(30, () => findFiles(app.home, '**/Vector*.svg').length === 1)
  const [saved] = findFiles(app.home, '**/Vector*.svg')
  expect(readFileSync(saved!, 'utf8')).toMatch(/^<svg [^>]*width="300"[^>]*>.*<path /)
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

it('places a drawing of several colours whole, in the shape of its view', async () => {
  const drawing = join(emptyFolder(), 'flag.svg')
  const stripes = '<rect width="400" height="400" fill="#fff"/><rect width="400" height="40" fill="#f00"/>'
  writeFileSync(drawing, `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 400">${stripes}</svg>`)
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Flag')
  await app.dropFiles([drawing], await app.slidePoint([960, 540]))
  await within(30, async () => {
    const slide = await app.picture('Slide')
    return slide.brightness([940, 520, 40, 40]) > 0.9 && slide.brightness([100, 520, 40, 40]) < 0.3
  })
})

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { writePsdBuffer, type Layer } from 'ag-psd'
import { expect, it } from 'vitest'
import { emptyFolder, start, within, type Program } from './driver/index.ts'

function block(name: string, [left, top, width, height]: number[], grey: number) {
  const data = new Uint8ClampedArray(width! * height! * 4).map((_, at) => (at % 4 === 3 ? 255 : grey))
  return { name, left, top, imageData: { width: width!, height: height!, data } }
}
const title: Layer = {
  name: 'Title',
  text: {
    text: 'Living hope',
    transform: [1, 0, 0, 1, 960, 300],
    style: { font: { name: 'Inter-Bold' }, fontSize: 160, fillColor: { r: 255, g: 200, b: 0 } },
    paragraphStyle: { justification: 'center' },
  },
}
const poster: Layer[] = [
  block('Night', [0, 0, 1920, 1080], 20),
  { ...block('Light', [200, 600, 600, 300], 255), mask: { ...block('', [500, 600, 300, 300], 0), defaultColor: 255 } },
  { name: 'Group', children: [block('Stone', [1100, 600, 300, 300], 60)] },
  { ...block('Shine', [1000, 500, 800, 500], 255), clipping: true },
  title,
]

async function importFiles(app: Program, files: Record<string, Buffer>): Promise<void> {
  const folder = emptyFolder()
  for (const [name, bytes] of Object.entries(files)) writeFileSync(join(folder, name), bytes)
  await app.dropFiles(
    Object.keys(files).map((name) => join(folder, name)),
    [600, 400],
  )
  await within(30, () => app.has('Opens in Create mode'))
  await app.press('Import')
}

it('makes one design of several dropped layered files, with their masks, and names the one that is broken', async () => {
  const app = await start({ home: emptyFolder() })
  await app.press('Home')
  await within(30, () => app.has('What would you like to do?'))
  await importFiles(app, {
    'Hope.psd': writePsdBuffer({ width: 1920, height: 1080, children: poster }),
    'Broken.psd': Buffer.from('8BPS'),
    'Words.psd': writePsdBuffer({ width: 1920, height: 1080, children: [title] }),
  })
  await within(30, () => app.has('Will save as Hope.hesk'))
  await app.type('Easter')
  await app.key('Enter')
  await within(30, () => app.has('Imported 2 of 3. Failed: Broken.psd'))
  await within(30, async () => {
    const slide = await app.picture('Slide')
    return (
      [250, 600, 1200, 1020].map((x) => slide.brightness([x, 700, 50, 50]) > 0.5).join() === 'true,false,true,false'
    )
  })
  for (const part of ['Living hope', '"Words"', '../assets/Night', '../assets/Light mask'])
    await expect.poll(() => JSON.stringify(app.json('**/files/Easter.hesk'))).toContain(part)
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

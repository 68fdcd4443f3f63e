import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { emptyFolder, start, within } from './driver/index.ts'

const variant = (fill: object) => ({
  canvasSize: { width: 1920, height: 1080 },
  layers: [{ id: 'box', type: 'shape', x: 0, y: 0, width: 900, height: 900, zIndex: 1, fills: [fill] }],
})
const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)

it('brings a file that was sent alone, with the picture beside it, into the library', async () => {
  const home = emptyFolder()
  const sent = join(home, 'Downloads')
  mkdirSync(join(sent, 'assets'), { recursive: true })
  writeFileSync(join(sent, 'assets', 'red.png'), picture)
  const fill = (src: string) => ({ id: src, type: 'image', image: { src }, enabled: true })
  const slides = ['../assets/red.png', '../assets/lost.png'].map((src, order) => ({
    id: `slide-${order}`,
    name: '',
    order,
    variants: { en_hd_main: variant(fill(src)) },
  }))
  const file = { heskVersion: 1, id: 'sent', name: 'Easter', type: 'presentation', languages: ['en'], formats: ['hd'] }
  writeFileSync(join(sent, 'Easter.hesk'), JSON.stringify({ ...file, slides }))

  const app = await start({ home, open: [join(sent, 'Easter.hesk')] })
  await within(40, () => app.has('Rename Easter'))
  const copy = () => app.json<typeof file & { slides: typeof slides }>('**/Library/files/Easter.hesk')
  expect(copy().id).not.toBe('sent')
  await expect.poll(() => JSON.stringify(copy().slides[0])).toContain('"assetHash"')
  await within(30, () => app.has("Opened in Library. Couldn't find lost.png — shown as placeholders."))
  expect(readFileSync(join(sent, 'Easter.hesk'), 'utf8')).toContain('"id":"sent"')
})

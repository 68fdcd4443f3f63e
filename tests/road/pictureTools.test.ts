import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { Refusal, startMakerService, type Call } from '../services/makerService.ts'
import { startModelServer } from '../services/models.ts'
import {
  colorAt,
  dialogsGone,
  emptyFolder,
  keepPicture,
  openNewFile,
  savedLayers,
  start,
  within,
} from './driver/index.ts'
import { signInAsAnn } from './driver/staff.ts'

const filled = (width: number, height: number, background: string) =>
  sharp({ create: { width, height, channels: 4, background } }).png()

it('removes a background, finds an object with the wand, and refuses a file that is no film', async () => {
  const folder = emptyFolder()
  const patch = { input: await filled(400, 300, '#ff0000').toBuffer(), left: 1400, top: 100 }
  await filled(1920, 1080, '#00ff00').composite([patch]).toFile(join(folder, 'patch.png'))
  writeFileSync(join(folder, 'broken.mp4'), 'no film')
  const { env, asked } = await startModelServer()
  const app = await start({ home: emptyFolder(), env })
  const showsOnlyRed = async () =>
    (await colorAt(app, [400, 800]))[1] < 60 && (await colorAt(app, [1600, 250]))[0] > 200
  const showsGreen = async () => (await colorAt(app, [400, 800]))[1] > 200
  await openNewFile(app, 'Patch')
  await app.dropFiles([join(folder, 'broken.mp4'), join(folder, 'patch.png')], await app.slidePoint([960, 540]))
  await within(60, () => app.run<boolean>(`document.body.textContent.includes('load "broken.mp4".')`))
  await within(60, showsGreen)
  await within(30, () => savedLayers(app, 'Patch').length === 1)

  await app.press('Picture tools')
  await app.press('Remove background')
  await within(120, showsOnlyRed)
  await keepPicture(app, 'background')
  await app.key('Mod+z')
  await within(30, showsGreen)

  await app.press('Hide')
  await app.press('Show (X)')
  await app.press('Wand')
  await app.click(await app.slidePoint([1600, 250]))
  await within(120, showsOnlyRed)
  await keepPicture(app, 'wand')
  await app.key('Mod+z')
  await within(30, showsGreen)
  expect(asked).toHaveLength(3)
  await app.quit()
}, 600_000)

/** The maker's service with one person's account; each of its picture jobs is ready at the second look. */
async function startPictureService(results: Record<string, (at: string) => object>) {
  const person = { id: 1, email: 'ann@church.example', displayName: 'Ann' }
  const service = await startMakerService({
    '/wp-json/vty/v1/catalog': [],
    '/wp-json/vty/v1/token': { token: 'secret', user: person },
  })
  for (const [name, result] of Object.entries(results)) {
    const states = ['IN_QUEUE', 'COMPLETED']
    service.answers[`/api/fal/${name}`] = ({ headers, query }: Call) => {
      if (headers.authorization !== 'Bearer secret') return new Refusal(401)
      if (query.get('action') === 'submit') return { requestId: 'one' }
      return query.get('action') === 'status' ? { status: states.shift() } : result(service.address)
    }
  }
  return service
}

it('expands a picture and separates it into layers with an account, and marks by colours without a model', async () => {
  const picture = join(emptyFolder(), 'square.png')
  await filled(600, 600, '#00ff00').toFile(picture)
  const patch = { input: await filled(320, 180, '#ff0000').toBuffer(), left: 0, top: 0 }
  const service = await startPictureService({
    'bria-expand': (at) => ({ image: { url: `${at}/blue.png` } }),
    'bria-eraser': (at) => ({ image: { url: `${at}/blue.png` } }),
    'separate-layers': (at) => ({ images: [{ url: `${at}/blue.png` }, { url: `${at}/patch.png` }] }),
  })
  service.answers['/blue.png'] = await filled(64, 36, '#0000ff').toBuffer()
  service.answers['/patch.png'] = await filled(1280, 720, '#0000').composite([patch]).toBuffer()
  const env = { ...service.settings, HESK_MODEL_RMBG_FP16: 'http://127.0.0.1:9' }
  const app = await start({ home: emptyFolder(), env })
  await openNewFile(app, 'Grown')
  await signInAsAnn(app)
  const layers = () => savedLayers(app, 'Grown')
  const shows = async (x: number, y: number, color: number[]) => String(await colorAt(app, [x, y])) === String(color)
  await app.dropFiles([picture], await app.slidePoint([600, 540]))
  await within(60, () => shows(600, 540, [0, 255, 0]))
  for (const name of ['Picture tools', 'Generative Expand', 'Anchor left', 'Expand', 'Continue']) await app.press(name)
  await within(90, () => shows(1200, 540, [0, 0, 255]))
  expect(await shows(850, 540, [0, 255, 0])).toBe(true)
  await keepPicture(app, 'expanded')

  await app.press('Separate into Layers…')
  // Until its dialog has come, the first button is the only one whose name begins so.
  await within(30, () => app.has('Separate'))
  await app.press('Separate')
  await keepPicture(app, 'separating')
  await within(90, () => shows(850, 640, [0, 0, 255]))
  await within(30, () => layers().length === 4)
  const [original, group, ...pieces] = layers().toSorted((a, b) => Number(a.visible) - Number(b.visible))
  expect([original!.visible, original!.parentId, group!.name]).toEqual([false, group!.id, 'square.png — Separated'])
  expect(pieces.map(({ name }) => name)).toEqual(['Background', 'Layer 1'])
  await keepPicture(app, 'separated')
  await dialogsGone(app)
  await app.key('Mod+z')
  await within(30, () => shows(850, 540, [0, 255, 0]))
  await app.key('Mod+z')
  await within(30, async () => !(await shows(1200, 540, [0, 0, 255])))

  await app.click(await app.slidePoint([600, 540]))
  await app.press('Mark an area')
  await app.press('Smart')
  await dialogsGone(app)
  await app.drag([500, 500], [600, 560])
  await within(60, () => app.run<boolean>(`document.body.textContent.includes('simpler color-based selection')`))
  await keepPicture(app, 'smart')
  expect(await shows(550, 530, [0, 255, 0])).toBe(true)
  await app.press('Remove')
  await within(60, () => shows(550, 530, [0, 0, 255]))
  await keepPicture(app, 'removed')
  await app.quit()
}, 600_000)

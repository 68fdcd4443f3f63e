import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import { createImageLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { startAudienceService } from '../services/audience/index.ts'
import {
  A,
  B,
  confirmGoLive,
  farewell,
  keepPictures,
  patience,
  planSunday,
  pressInTurn,
  reads,
  startAtTheDesk,
  wholeService,
  words,
  workspaceOf,
  type Deck,
} from './audienceChurch.ts'
import { chooseInField, emptyFolder, within, writeJson } from './driver/index.ts'

/** A photo with an effect, a clip, and words in a font that comes with the program. */
function mediaSlide(home: string): Deck['slides'][number] {
  const folder = join(workspaceOf(home), 'Library')
  mkdirSync(join(folder, 'assets'), { recursive: true })
  const make = (storedName: string, mimeType: string, source: string, ...options: string[]) => {
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, ...options, join(folder, 'assets', storedName)])
    const bytes = readFileSync(join(folder, 'assets', storedName))
    const hash = createHash('sha256').update(bytes).digest('hex').slice(0, 16)
    return {
      hash,
      storedName,
      originalName: storedName,
      mimeType,
      fileSize: bytes.length,
      importedAt: new Date().toISOString(),
    }
  }
  const photo = make('photo.png', 'image/png', 'testsrc=size=400x300', '-frames:v', '1')
  const clip = make(
    'clip.mp4',
    'video/mp4',
    'testsrc=size=320x180:rate=5:duration=1',
    '-pix_fmt',
    'yuv420p',
    '-movflags',
    '+faststart',
  )
  writeJson(join(folder, 'settings/assets.json'), { assets: { [photo.hash]: photo, [clip.hash]: clip } })
  const plate = (x: number, ...fills: ReturnType<typeof createFill>[]): Layer => {
    const layer = createImageLayer('', { width: 400, height: 300 }, { width: 1920, height: 1080 })
    return { ...layer, id: `plate ${x}`, x, zIndex: x, shape: { ...layer.shape!, fills } }
  }
  const image = () =>
    createFill('image', { image: { src: '../assets/photo.png', assetHash: photo.hash, fit: 'cover' } })
  const video = createFill('video', { video: { src: '../assets/clip.mp4', assetHash: clip.hash, fit: 'cover' } })
  const title = words('Harvest', A)
  return {
    layers: [
      { ...title, text: { ...title.text!, fontFamily: 'Inter' } },
      plate(100, image()),
      plate(700, image(), createFill('pixelate')),
      plate(1300, video),
    ],
  }
}

it('prepares a paired screen, and sends each file once', wholeService, async () => {
  const [home, service] = [emptyFolder(), await startAudienceService()]
  planSunday(home, [{ name: 'Harvest', slides: [mediaSlide(home), { layers: [words('Amen', B)] }] }, farewell])
  const screen = service.pairScreen('Foyer')
  const app = await startAtTheDesk(home, service)
  await pressInTurn(app, 'Outputs', 'Formats, themes and more screens…', 'Add output', 'Foyer')
  await pressInTurn(app, 'Close outputs', 'Connect Orvane', 'Prepare session')
  await within(patience * 2, async () => (await screen.preload(), app.has('Ready — 2 decks prepared')))
  await keepPictures(app, 'prepared')
  const phone = service.phone('Ben')
  expect((await phone.shows()).words).not.toContain('Harvest')
  await pressInTurn(app, 'Cancel')
  await within(patience, () => app.has('READY'))
  await pressInTurn(app, 'Orvane session', 'On this screen: Foyer')
  await within(patience, async () => (await app.count('screen-asset')) >= 3)
  await within(
    patience,
    async () => (await screen.preload(), app.run(`!document.body.innerText.includes('not reported')`)),
  )
  await keepPictures(app, 'files')
  await pressInTurn(app, 'Go live')
  await confirmGoLive(app)
  await pressInTurn(app, 'Hide join QR overlay')

  const showsMedia = async () => {
    for (const receiver of [phone, screen]) {
      const shown = async () => {
        const { words: text, addresses } = await receiver.shows()
        return [...text, ...addresses].join(' ')
      }
      const all = /^(?=.*Harvest)(?=.*\.mp4)(?=.*\.(png|webp|jpg))(?=.*\.(woff2?|ttf))/
      await within(patience, async () => all.test(await shown())).catch(() => {})
      expect.soft(await shown()).toMatch(all)
    }
  }
  await app.tile(1)
  await showsMedia()
  await app.tile(2)
  await reads(screen, 'Amen')
  const uploads = service.uploadCount()
  await app.tile(1)
  await showsMedia()
  expect.soft(service.uploadCount()).toBe(uploads)

  for (const button of ['Send to screen', 'Update screen']) {
    await pressInTurn(app, 'Orvane options', 'Send to a screen…')
    await chooseInField(app, 'Send', 'Sunday')
    await chooseInField(app, 'To', 'Foyer')
    await pressInTurn(app, button)
    await within(patience, () => app.has('Done'))
    await keepPictures(app, 'sent')
    await pressInTurn(app, 'Done')
  }
  expect([...service.presentations.keys()]).toEqual(screen.device.presentationIds)
  expect(service.presentations.size).toBe(2)
})

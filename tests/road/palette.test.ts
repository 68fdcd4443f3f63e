import sharp from 'sharp'
import { expect, it } from 'vitest'
import type { Playlist } from '../../src/services/playlists/records.ts'
import { startMakerService } from '../services/makerService.ts'
import { colorAt, drawShape, keepPicture, savedLayers } from './driver/designing.ts'
import { dialogsGone, emptyFolder, openNewFile, start, within, type Program } from './driver/index.ts'

const patience = 30
const isGreen = ([red, green]: readonly number[]) => red! < 40 && green! > 200

async function startStockService() {
  const picture = await sharp({ create: { width: 160, height: 90, channels: 3, background: '#00ff00' } })
    .png()
    .toBuffer()
  const service = await startMakerService({ '/meadow.png': picture, '/api/stock/pexels': { photos: [] } })
  const url = `${service.address}/meadow.png`
  const [urls, user] = [
    { small: url, regular: url, full: url },
    { name: 'Ann', links: { html: url } },
  ]
  service.answers['/api/stock/unsplash'] = { results: [{ id: 'm1', urls, user, description: 'Green meadow' }] }
  return service
}
async function search(app: Program, words: string, result: string): Promise<void> {
  await app.key('Mod+k')
  await app.type(words)
  await within(patience, () => app.has(result))
}

it('places an icon, fills a shape with a stock photo that stays without the service, and makes a row of one', async () => {
  const home = emptyFolder()
  const { settings } = await startStockService()
  const app = await start({ home, env: settings })
  await app.resize(1440, 900)
  await openNewFile(app, 'Spring')
  await drawShape(app, 'Rectangle', [100, 100, 500, 300])
  await app.key('Mod+k')
  await within(patience, () => app.has('Try a search'))
  await keepPicture(app, 'palette')
  await app.press('sunrise')
  await within(patience, () => app.has('Set as fill of selection'))
  await keepPicture(app, 'paletteStock')
  await app.press('Green meadow')
  await within(patience, () => savedLayers(app, 'Spring').some(({ shape }) => shape?.fills?.[0]?.type === 'image'))
  await dialogsGone(app)
  await search(app, 'heart', 'Heart')
  await keepPicture(app, 'paletteIcons')
  await app.press('Heart')
  await within(patience, () =>
    savedLayers(app, 'Spring').some(({ type, name }) => type === 'vector' && name === 'Heart'),
  )
  await keepPicture(app, 'icon')

  await app.press('Present')
  await app.press('New playlist…')
  await within(patience, () => app.has('New Playlist'))
  await app.type('Sunday\n')
  await within(patience, () => app.has('Type an item to add'))
  await search(app, 'meadow', 'Green meadow')
  await app.press('Green meadow')
  await within(patience, () => app.has('Presentation Name'))
  await app.type('Walk-in\n')
  await within(patience, () => app.json<Playlist>('**/Playlists/files/Sunday.hesk').items.length === 1)
  // As long as that question is open, the keys are for it.
  await within(patience, async () => !(await app.has('Presentation Name')))
  await app.key('Mod+k')
  await within(patience, () => app.run<boolean>(`document.activeElement.value === 'meadow'`))
  await app.key('Escape')
  await app.press('Control with Orvane')
  await within(90, async () => isGreen((await app.picture('Slide 1: Green meadow')).at(12, 12)))
  await keepPicture(app, 'stockRow')
  expect(JSON.stringify(app.json('**/Library/files/Walk-in.hesk'))).not.toMatch(/data:|127\.0\.0\.1/)
  await app.quit()

  const again = await start({ home })
  await again.press('Create')
  await within(patience, async () => isGreen(await colorAt(again, [300, 250])))
  await again.quit()
})

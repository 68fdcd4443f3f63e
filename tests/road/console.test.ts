import { expect, it } from 'vitest'
import type { Playlist } from '../../src/services/playlists/records.ts'
import type { HeskFile } from '../../src/model/records.ts'
import { addToPlaylist, black, emptyFolder, inkOnlyIn, putInLibrary, start, within, type Box } from './driver/index.ts'

const A: Box = [100, 100, 800, 140]
const B: Box = [1000, 500, 800, 140]
const C: Box = [100, 850, 800, 140]
const patience = 40

it('gives the stage its own picture, and lays a slide over the others while the room looks on', async () => {
  const home = emptyFolder()
  putInLibrary(home, 'Welcome', [A, B, C])
  const app = await start({ home, displays: ['1920x1080', '1280x720', '1280x720'], outputResolution: 1 / 3 })
  const press = async (name: string, options?: { button: string }) => {
    await within(patience, () => app.has(name))
    await app.press(name, options)
  }
  for (const name of ['Present', 'New playlist…']) await press(name)
  await within(patience, () => app.has('New Playlist'))
  await app.type('Sunday')
  await app.key('Enter')
  await addToPlaylist(app, 'welc')
  await within(patience, () => app.json<Playlist>('**/Playlists/files/Sunday.hesk').items.length === 1)
  await press('Control with Orvane')
  await within(patience, async () => (await app.count('ovc-slide-tile')) === 3)

  await press('Outputs')
  await app.press('Display 2')
  for (const name of ['Formats, themes and more screens…', 'Add renderer', 'Confidence Monitor', 'List view'])
    await press(name)
  await press('Add output to Confidence Monitor')
  await app.press('Display 3')
  await press('Close outputs')
  await press('Outputs')
  await app.press('Display 3')
  await within(patience, async () => (await app.covers(2)) && app.covers(3))
  await app.tile(1)
  await within(patience, () => inkOnlyIn(app.display(2), A))
  await within(patience, async () => !(await black(app.display(3))) && !(await inkOnlyIn(app.display(3), A)))

  await press('Slide 3', { button: 'right' })
  await press('Use as an overlay')
  await within(patience, () => app.json<HeskFile>('**/Library/files/Welcome.hesk').slides[2]!.tier === 'overlay')
  expect(await inkOnlyIn(app.display(2), A)).toBe(true)
  await app.tile(3)
  await press('Clear slide')
  await within(patience, () => inkOnlyIn(app.display(2), C))
  await press('Clear all')
  await within(patience, () => black(app.display(2)))
})

import { expect, it } from 'vitest'
import type { Playlist } from '../../src/services/playlists/records.ts'
import {
  addToPlaylist,
  emptyFolder,
  inkOnlyIn,
  putInLibrary,
  start,
  within,
  type Box,
  type Program,
} from './driver/index.ts'

const A: Box = [100, 100, 800, 140]
const B: Box = [1000, 500, 800, 140]
const C: Box = [100, 850, 800, 140]
const patience = 40
const saved = (app: Program) => app.json<Playlist>('**/Playlists/files/Sunday.hesk')

async function add(app: Program, text: string): Promise<void> {
  await app.type(text)
  await app.key('Enter')
}

it('plans a service by typing, runs it by keys, and goes on at its place after a crash', async () => {
  const home = emptyFolder()
  putInLibrary(home, 'Amazing Grace', [A, B])
  putInLibrary(home, 'Sermon', [C, A])
  const app = await start({ home, displays: ['1920x1080', '1280x720'], outputResolution: 1 / 3 })
  await app.press('Present')
  await within(patience, () => app.has('New playlist…'))
  await app.press('New playlist…')
  await within(patience, () => app.has('New Playlist'))
  await add(app, 'Sunday')
  await within(patience, () => app.has('Type an item to add'))
  await add(app, '/header Worship')
  await addToPlaylist(app, 'amaz')
  for (const text of ['4:30', 'Prayer']) await add(app, text)
  await addToPlaylist(app, 'serm')
  await add(app, 'Oops')
  await within(patience, () => saved(app).items.length === 5)
  await app.key('Mod+Z')
  await within(patience, () => saved(app).items.length === 4)
  expect(saved(app).items).toMatchObject([
    { label: 'Worship' },
    { ref: { fileId: 'Amazing Grace' }, lengthSec: 270 },
    { label: 'Prayer', role: 'item' },
    { ref: { fileId: 'Sermon' } },
  ])

  await app.press('Control with Orvane')
  await within(patience, async () => (await app.count('ovc-slide-tile')) === 2)
  await app.press('Outputs')
  await app.press('Display 2')
  await within(patience, () => app.covers(2))
  await app.press('Amazing Grace')
  await app.key('ArrowRight')
  await within(patience, () => inkOnlyIn(app.display(2), A))
  await app.key('ArrowRight')
  await within(patience, () => inkOnlyIn(app.display(2), B))
  // Without a pause: "Next" has to wait for the slides of the row.
  await app.key('ArrowDown', 2)
  await app.key('ArrowRight')
  await within(patience, () => inkOnlyIn(app.display(2), C))

  await app.crashPage()
  await within(patience, () => app.has('Present'))
  await app.press('Present')
  await within(patience, () => app.has('Sermon, on air'))
  await app.key('ArrowRight')
  await within(patience, () => inkOnlyIn(app.display(2), A))
})

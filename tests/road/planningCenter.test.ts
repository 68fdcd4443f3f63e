import { readFileSync } from 'node:fs'
import { Presentation } from '../../src/services/proPresenter/schema/presentation.ts'
import { keepPicture } from './driver/designing.ts'
import { findFiles } from './driver/files.ts'
import { pressAll } from './driver/liveShow.ts'

import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import {
  startLoopback,
  sundayPlanPath,
  sundayRoutes,
} from '../../src/services/planningCenter/loopbackPlanningCenter.ts'
import type { Playlist } from '../../src/services/playlists/records.ts'
import { emptyFolder, start, within, writeJson } from './driver/index.ts'

const patience = 40

it('imports a plan, makes its songs from their charts, and sends an edit back', async () => {
  const server = await startLoopback({ ...sundayRoutes(), [`POST ${sundayPlanPath}/item_reorder`]: {} })
  onTestFinished(server.close)
  const home = emptyFolder()
  const pco = { access_token: 'token', user: { id: '1', name: 'Ann' } }
  writeJson(join(home, '.config/hesk-editor/secrets.json'), { pco })
  const app = await start({ home, env: { HESK_PCO_API_ADDRESS: server.address } })
  const press = async (name: string) => {
    await within(patience, () => app.has(name))
    await app.press(name)
  }
  const song = (title: string) => JSON.stringify(app.json(`**/Library/files/${title}.hesk`))
  await press('Present')
  await press('Import from Planning Center…')
  await press('January 10, 2027')
  await press('Import')
  await press('Auto-generate')
  await within(patience, () => app.has('Retry'))
  await expect.poll(() => song('Amazing Grace')).toContain('sweet')
  await expect
    .poll(() => app.json<Playlist>('**/Playlists/files/*.hesk'))
    .toMatchObject({ serviceStart: '10:00', items: { length: 4 } })

  for (const below of ['', '/arrangements'])
    server.routes[`GET /services/v2/songs/6${below}`] = server.routes[`GET /services/v2/songs/5${below}`]!
  await press('Retry')
  await within(patience, async () => song('Holy Holy Holy').includes('sweet') && !(await app.has('Retry')))

  await press('Welcome')
  await app.key('Alt+ArrowUp')
  await press('Sync to Planning Center')
  await within(patience, () => app.has('Will be reordered'))
  await press('Sync to Planning Center')
  // Others may follow it.
  const reorder = () => server.calls.find(({ route }) => route.endsWith('item_reorder'))
  await within(patience, reorder)
  expect(reorder()!.body.data!.attributes).toEqual({ sequence: ['a', 'b', 'd', 'c'] })

  // A note that is being typed when the window closes.
  await press('Note')
  await app.type('X')
  await app.quit()
  expect(app.json<Playlist>('**/Playlists/files/*.hesk').items[2]!.note).toContain('X')
})

it('lists the songs, opens one as a sheet, and exports it to ProPresenter as a song', async () => {
  const songs = { data: [{ id: '5', type: 'Song', attributes: { title: 'Amazing Grace', ccli_number: 22025 } }] }
  const server = await startLoopback({
    ...sundayRoutes(),
    'GET /services/v2/songs': songs,
    'GET /services/v2/songs/5': { data: songs.data[0] },
  })
  onTestFinished(server.close)
  const home = emptyFolder()
  writeJson(join(home, '.config/hesk-editor/secrets.json'), {
    pco: { access_token: 'token', user: { id: '1', name: 'Ann' } },
  })
  const app = await start({ home, env: { HESK_PCO_API_ADDRESS: server.address } })
  await within(patience, () => app.has('Untitled'))
  await pressAll(app, 'Edit', 'Import from Planning Center')
  await within(patience, () => app.run<boolean>(`Boolean(document.querySelector('[role=dialog] [title=Key]'))`))
  await keepPicture(app, 'pco-songs')
  await pressAll(app, 'Amazing Grace')
  await within(3 * patience, () => app.has('Song text')).finally(() => keepPicture(app, 'pco-song'))
  await pressAll(app, 'Properties', 'ProPresenter')
  const exported = () => Presentation.decode(readFileSync(findFiles(home, 'Downloads/*.pro')[0]!))
  await within(patience, () => exported().musicKey)
  await app.quit()
  expect(exported().arrangements).toHaveLength(1)
  expect(exported().ccli!.songNumber).toBeGreaterThan(0)
})

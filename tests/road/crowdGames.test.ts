import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, onTestFinished } from 'vitest'
import { createShapeLayer } from '../../src/layers/factories.ts'
import { startAudienceService } from '../services/audience/index.ts'
import type { SessionCall } from '../services/audience/sessionRoutes.ts'
import { goLive, keepPictures, planSunday, startAtTheDesk } from './audienceChurch.ts'
import { emptyFolder, within } from './driver/index.ts'
import { patience, pressAll, shows } from './driver/liveShow.ts'
import { isNear } from './driver/takes.ts'

/** It shows the colour that was picked last, and tells as its status what of the program it could reach. */
const game = `<body style="background:#00f"><script>
  const tell = (kind, fields) => parent.postMessage({ type: 'hesk-game/' + kind, game: 'closest-guess', ...fields }, '*')
  const show = (phase, color) => {
    document.body.style.background = color
    tell('state', { accepting: true, rev: 1, state: { phase } })
  }
  const tries = {
    bridge: () => window.desktopAPI ?? parent.desktopAPI,
    storage: () => localStorage,
    files: () => fetch(location.ancestorOrigins[0]),
    camera: () => navigator.mediaDevices.getUserMedia({ video: true }),
    popup: () => open('about:blank'),
  }
  const reach = ([name, attempt]) => Promise.resolve().then(attempt).then((got) => (got ? name : ''), () => '')
  Promise.all(Object.entries(tries).map(reach)).then((reached) =>
    tell('host', { status: 'Reached: ' + (reached.join('') || 'nothing'), commands: [{ id: 'go', label: 'Start round', enabled: true, primary: true }] }))
  onmessage = ({ data }) => {
    if (data.type === 'hesk-game/config') show('lobby', '#00f')
    if (data.type === 'hesk-game/action') show('playing', data.action)
    if (data.type !== 'hesk-game/command') return
    show('playing', '#f00')
    tell('sfx', { cue: 'drumroll', args: [1e9] })
  }
  tell('ready')
</script>`

async function startGamesHost(): Promise<string> {
  const server = createServer(({ url = '' }, answer) => {
    const isManifest = url === '/games/closest-guess/current.json'
    answer.setHeader('Content-Type', isManifest ? 'application/json' : 'text/html')
    answer.end(
      isManifest
        ? '{"path": "/games/closest-guess/1/", "version": "1"}'
        : url.startsWith('/games/closest-guess/')
          ? game
          : '',
    )
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

it('runs a game on screen, then with phones, and leaves nothing of it', { timeout: 600_000 }, async () => {
  const [home, told] = [emptyFolder(), [] as unknown[]]
  const service = await startAudienceService({
    'POST /game': () => ({ game: { epoch: 7 }, roster: [{ id: 'p1', name: 'Ann' }] }),
    'POST /game/:what': ({ ids, body }: SessionCall<object>) => void told.push({ what: ids[0], ...body }),
  })
  Object.assign(service.settings, { HESK_GAMES_BASE_URL: await startGamesHost(), HESK_TEST_DEVICES: '1' })
  const plate = (color: string, more: object) => ({
    ...createShapeLayer(0, 0, 'rect', [], color),
    x: 0,
    y: 0,
    height: 1080,
    ...more,
  })
  const layers = [
    plate('#808080', { role: 'game', width: 1920 }),
    plate('#ffffff', { width: 400, zIndex: 5, gameOverlay: 'join' }),
  ]
  const slides = ['closest-guess', 'lane-vote'].map((gameId) => ({ layers, game: { gameId, settings: {} } }))
  planSunday(home, [{ name: 'Games', slides }])
  const app = await startAtTheDesk(home, service)
  const roomSees = (across: number, color: number[]) =>
    within(patience, async () => {
      const picture = await app.display(2)
      const seen = picture.at(across * picture.width, picture.height / 3)
      if (!isNear([...seen], color, 30)) throw new Error(`The room has ${seen.join()}`)
      return true
    })
  await app.tile(1)
  await app.run(`document.querySelector('[role=tab][aria-label=Games]').click()`)
  await shows(app, /Reached: nothing[^]*running on screen only/)
  await roomSees(0.5, [0, 0, 255])
  await roomSees(0.15, [255, 255, 255])
  await pressAll(app, 'Start round')
  await roomSees(0.15, [255, 0, 0])
  await keepPictures(app, 'game-running')

  await goLive(app, service)
  await shows(app, /1 playing[^]*Reached: nothing/)
  service.channels.publish(`host:${service.session().id}`, {
    type: 'game-action',
    epoch: 7,
    playerId: 'p1',
    action: '#0f0',
  })
  await roomSees(0.15, [0, 255, 0])
  await app.run(`document.querySelector('[data-testid=crowd-game-controls]').focus()`)
  await app.key('Enter')
  await roomSees(0.15, [255, 0, 0])
  await pressAll(app, 'Settings…', 'Add')
  await keepPictures(app, 'game-settings')
  await pressAll(app, 'Save')
  await within(patience, () => JSON.stringify(app.json('**/files/Games.hesk')).includes('"questions"'))

  await app.tile(2)
  await pressAll(app, 'Close game and go on')
  await shows(app, 'The game has not started')
  await pressAll(app, 'Close game')
  await roomSees(0.5, [128, 128, 128])
  await within(patience, async () => !(await app.windows()).some(({ url }) => url.includes('crowd-game')))
  await expect
    .poll(() => told)
    .toContainEqual({ what: 'state', epoch: 7, accepting: true, state: { phase: 'playing' } })
  await expect.poll(() => told).toContainEqual({ what: 'close', epoch: 7 })
})

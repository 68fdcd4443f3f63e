import { join } from 'node:path'
import { createTextLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { createEmptyPresentationManifest } from '../../src/model/fileBuilders.ts'
import type { HeskSlide } from '../../src/model/records.ts'
import { account, type AudienceService } from '../services/audience/index.ts'
import { keepPicture, start, within, writeJson, type Box, type Program } from './driver/index.ts'

export const patience = 60
/** Each of these tests is a whole service. */
export const wholeService = { timeout: 600_000 }
export const workspaceOf = (home: string) => join(home, 'Documents/Hesk Editor')
export const words = (text: string, [x, y, width, height]: Box, more: Partial<Layer> = {}): Layer => ({
  ...createTextLayer(x, y, text),
  id: crypto.randomUUID(),
  width,
  height,
  ...more,
})

export interface Deck {
  name: string
  slides: (Partial<HeskSlide> & { layers: Layer[] })[]
  /** The library, unless it is named. */
  project?: string
  settings?: object
}
/** Before the program starts: the presentations, and the playlist "Sunday" that holds them. */
export function planSunday(home: string, decks: Deck[]): void {
  const write = (path: string, content: object) => writeJson(join(workspaceOf(home), path), content)
  const project = (folder: string, id: string, role?: string) =>
    write(`${folder}/project.hesk`, { type: 'project', heskVersion: 1, id, name: id, role, files: [] })
  project('Library', 'library', 'library')
  project('Playlists', 'playlists', 'playlists')
  const items = decks.map(({ name, slides, project: own, settings }) => {
    const file = createEmptyPresentationManifest(name, { width: 1920, height: 1080 })
    const blank = file.slides[0]!
    const made = slides.map(({ layers, ...more }, order) => {
      const variants = Object.entries(blank.variants).map(([key, variant]) => [key, { ...variant, layers }])
      return { ...blank, id: `${name} ${order + 1}`, order, variants: Object.fromEntries(variants) as object, ...more }
    })
    const folder = own ? `Projects/${own}` : 'Library'
    if (own) project(folder, own)
    write(`${folder}/files/${name}.hesk`, {
      ...file,
      id: name,
      slides: made,
      ...(settings && { presentationSettings: settings }),
    })
    return {
      id: `row ${name}`,
      kind: 'item',
      titleCache: name,
      ref: { source: 'hesk', projectId: own ?? 'library', fileId: name },
    }
  })
  const createdAt = new Date().toISOString()
  write('Playlists/files/Sunday.hesk', {
    id: 'sunday',
    name: 'Sunday',
    type: 'playlist',
    heskVersion: 1,
    items,
    createdAt,
    updatedAt: createdAt,
  })
}

/** Each is waited for three times as long as usual: a busy machine runs several programs here. */
export async function pressInTurn(app: Program, ...names: string[]): Promise<void> {
  for (const name of names)
    await app
      .press(name)
      .catch(() => app.press(name))
      .catch(() => app.press(name))
}

export const startAt = (home: string, service: AudienceService): Promise<Program> =>
  start({ home, displays: ['1920x1080', '1280x720'], outputResolution: 1 / 2, env: service.settings })

export async function openSunday(app: Program): Promise<void> {
  await pressInTurn(app, 'Present')
  const isOpen = async () => (await app.count('ovc-slide-tile')) > 0
  await within(patience, async () => (await isOpen()) || app.has('Choose the service to run.'))
  if (!(await isOpen())) await pressInTurn(app, 'Sunday')
  await within(patience, isOpen)
}

export async function showSlide(app: Program, deck: string, tile: number): Promise<void> {
  const names = (place: string) => app.run(`document.querySelector('${place}').innerText.includes('${deck}')`)
  await pressInTurn(app, deck)
  await within(patience, () => names('main[aria-label=Slides]'))
  await app.tile(tile)
  await within(patience, () => names('section[aria-label=Program]'))
}

export async function signIn(app: Program): Promise<void> {
  // Else the first sign-in leads through the setup assistant.
  await app.run(`localStorage.setItem('hesk-editor-setup-assistant', '{"answeredAt": "2026-01-01"}')`)
  await pressInTurn(app, 'Sign In')
  await within(patience, () => app.has('Password'))
  await app.type(account.email)
  await app.key('Tab')
  await app.type(account.password)
  await app.key('Enter')
  await within(patience, () => app.has('Account: Ann'))
}
/** Signed in, with "Sunday" in the console and the second display switched on. */
export async function startAtTheDesk(home: string, service: AudienceService): Promise<Program> {
  const app = await startAt(home, service)
  await signIn(app)
  await openSunday(app)
  await pressInTurn(app, 'Outputs', 'Display 2')
  await app.key('Escape')
  await within(patience, () => app.covers(2))
  return app
}

export async function confirmGoLive(app: Program): Promise<void> {
  await within(patience, () => app.has('Go Live — about to send'))
  await app.run(`document.querySelector('[role=dialog] .MuiButton-colorWarning').dataset.testid = 'confirm'`)
  await app.pressTest('confirm')
}
export async function goLive(app: Program, service: AudienceService): Promise<void> {
  await pressInTurn(app, 'Connect Orvane')
  await confirmGoLive(app)
  await within(patience, () => service.isLive())
}

/** Where pictures are kept: the window as it is, and at its smallest. */
export async function keepPictures(app: Program, name: string): Promise<void> {
  if (!process.env['HESK_TEST_PICTURES']) return
  await keepPicture(app, name).catch(() => {})
  await app.resize(1024, 600)
  await keepPicture(app, `${name}-small`).catch(() => {})
  await app.resize(1440, 900)
}

/** Waits until a phone or screen shows just these words. */
export const reads = (receiver: { shows(): Promise<{ words: string[] }> }, ...wanted: string[]): Promise<void> =>
  within(patience, async () => {
    const shown = [...new Set((await receiver.shows()).words)]
    if (shown.join('|') !== wanted.join('|'))
      throw new Error(`It reads ${JSON.stringify(shown)}, not ${JSON.stringify(wanted)}`)
    return true
  })

export const A: Box = [100, 100, 800, 140]
export const B: Box = [1000, 500, 800, 140]
const C: Box = [100, 850, 800, 140]
export const welcome: Deck = {
  name: 'Welcome',
  slides: [
    { layers: [words('Good morning', A)] },
    { layers: [words('First point', A), words('Second point', B, { buildStep: 1 })] },
    { layers: [words('Car in the way', C)], tier: 'overlay' },
  ],
}
export const farewell: Deck = { name: 'Farewell', project: 'Easter', slides: [{ layers: [words('Go in peace', B)] }] }

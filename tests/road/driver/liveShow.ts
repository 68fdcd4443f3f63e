import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { toProtocolUrl } from '../../../bridge/desktopApi.ts'
import { createFill } from '../../../src/fills/createFill.ts'
import type { Fill } from '../../../src/fills/fill.ts'
import { createShapeLayer } from '../../../src/layers/factories.ts'
import { createEmptyPresentationManifest } from '../../../src/model/fileBuilders.ts'
import { dialogsGone } from './firstFile.ts'
import { addToPlaylist, putInLibrary } from './library.ts'
import type { Program } from './program.ts'
import { within } from './within.ts'

export const patience = 40

/** Presses each as soon as it is there. A name that ends with a star only begins so. */
export async function pressAll(app: Program, ...names: string[]): Promise<void> {
  for (const name of names) {
    const start = name.replace(/\*$/, '')
    if (start === name) await within(patience, () => app.has(name))
    await within(patience, () => app.press(start).then(() => true))
  }
}
export const shows = (app: Program, text: string | RegExp): Promise<void> =>
  within(patience, async () => {
    const shown = await app.run<string>('document.body.innerText')
    return typeof text === 'string' ? shown.includes(text) : text.test(shown)
  })

/** Of a list that the system draws, which no press can reach. */
export const choose = (app: Program, list: string, entry: string): Promise<void> =>
  within(patience, () =>
    app.run(`{
      const list = document.querySelector(${JSON.stringify(`select[aria-label="${list}"]:enabled`)})
      list.value = [...list.options].find(({ text, disabled }) => !disabled && text.includes(${JSON.stringify(entry)})).value
      list.dispatchEvent(new Event('change', { bubbles: true }))
    }`),
  )

/** A clip of these two ffmpeg sources, in the home folder. */
export function clipFill(home: string, picture: string, sound: string, seconds: number): Fill {
  const folder = join(home, 'Documents/Hesk Editor/Library/assets')
  const path = join(folder, `${crypto.randomUUID()}.webm`)
  mkdirSync(folder, { recursive: true })
  const inputs = [picture, sound].flatMap((source) => ['-f', 'lavfi', '-i', source])
  execFileSync('ffmpeg', [
    '-v',
    'error',
    ...inputs,
    '-t',
    String(seconds),
    '-c:v',
    'libvpx',
    '-deadline',
    'realtime',
    '-g',
    '5',
    path,
  ])
  return createFill('video', {
    video: { src: toProtocolUrl(path), fit: 'cover', playbackMode: 'freeze-last', muted: false },
  })
}
/** Blue, with a tone at half of the full level. */
export const toneClip = (home: string): Fill =>
  clipFill(home, 'color=c=blue:size=160x90:rate=5', 'aevalsrc=0.5*sin(2*PI*440*t):s=48000', 300)
export const colorFill = (color: string, opacity = 1): Fill => createFill('color', { color, opacity })

/** Before the program starts: the presentation "Show", with a slide for each fill, which covers it but for a rim. */
export function putShow(home: string, fills: Fill[], variantFields: object = {}): void {
  const [blank] = createEmptyPresentationManifest('Show', { width: 1920, height: 1080 }).slides
  const slides = fills.map((fill, order) => {
    const box = createShapeLayer(200, 100, 'rect')
    const layers = [{ ...box, x: 200, y: 100, width: 1520, height: 880, shape: { ...box.shape, fills: [fill] } }]
    const variants = Object.entries(blank!.variants).map(([key, variant]) => [
      key,
      { ...variant, layers, ...variantFields },
    ])
    return { ...blank, id: `show-${order}`, order, variants: Object.fromEntries(variants) as object }
  })
  putInLibrary(home, 'Show', [], { slides })
}
export async function presentShow(app: Program): Promise<void> {
  await pressAll(app, 'Present', 'New playlist…')
  await within(patience, () => app.has('New Playlist'))
  await app.type('Sunday')
  await app.key('Enter')
  await addToPlaylist(app, 'show')
  await within(patience, () => app.json<{ items: [] }>('**/Playlists/files/Sunday.hesk').items.length > 0)
  await pressAll(app, 'Control with Orvane')
  await within(patience, () => app.count('ovc-slide-tile'))
}

export async function openOutputList(app: Program): Promise<void> {
  await dialogsGone(app)
  await app.key('Mod+Shift+O')
  await within(patience, () => app.has('Close outputs'))
  await pressAll(app, 'List view')
}
export async function closeOutputList(app: Program): Promise<void> {
  await pressAll(app, 'Close outputs')
  await within(patience, async () => !(await app.has('Close outputs')))
}
export const addOutput = (app: Program, ...steps: string[]): Promise<void> => pressAll(app, 'Add output to*', ...steps)

export const statusOf = (app: Program, label: string): Promise<string> =>
  app.run(
    `__editorStore.getState().ovcWorkspace.destinations.find(({ label }) => label === ${JSON.stringify(label)}).status`,
  )
/** In the list of outputs. */
export async function switchOutput(
  app: Program,
  label: string,
  status: 'armed' | 'not-armed' | 'error',
): Promise<void> {
  await pressAll(app, label)
  await within(patience, async () => (await statusOf(app, label)) === status)
}

/** Of the output that was turned on last: from now on the host's `painted` is a colour of its picture. */
export const watchPaints = (app: Program, share = 1 / 2): Promise<void> =>
  within(patience, () =>
    app.host(`{
    const { handle } = [...__e2eOutputBindings.values()].at(-1)
    handle.addSink(({ width, height, bitmap }) => {
      const at = (Math.floor(height * ${share}) * width + Math.floor(width * ${share})) * 4
      globalThis.painted = Array.from(bitmap().subarray(at, at + 3)).reverse()
    })
    true
  }`),
  )

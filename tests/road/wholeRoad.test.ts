import { expect, it } from 'vitest'
import {
  addBlankSlide,
  between,
  black,
  changing,
  emptyFolder,
  inkOnlyIn,
  litAgainst,
  nameNewFile,
  sleep,
  start,
  within,
  writeWords,
  type Box,
  type Picture,
  type Program,
} from './driver/index.ts'

interface SavedLayer {
  x: number
  y: number
  width: number
  height: number
}
interface Saved {
  slides: { variants: Record<string, { layers: SavedLayer[] }> }[]
}
const slides = (app: Program) => app.json<Saved>('**/Projects/Road/files/*.hesk').slides
const layer = (app: Program, slide: number) => Object.values(slides(app)[slide]!.variants)[0]!.layers[0]!
const near = ({ x, y, width, height }: SavedLayer, box: Box, by = 4) =>
  [x, y, width, height].every((value, index) => Math.abs(value - box[index]!) <= by)

const drawn: Box = [200, 200, 960, 200]
const A: Box = [530, 510, 770, 140]
const B: Box = [1000, 100, 800, 140]
const C: Box = [100, 850, 800, 140]
/** Seconds. Only what never comes may fail: how fast it comes is measured by the benchmarks. */
const patience = 40
const machine = { displays: ['1920x1080', '1280x720'], outputResolution: 1 / 3 }

async function addSlide(app: Program, box: Box, words: string): Promise<void> {
  await addBlankSlide(app)
  await writeWords(app, box, words)
  await app.key('Escape')
}

async function makeSlides(app: Program): Promise<void> {
  await app.press('New project')
  await app.type('Road')
  await app.key('Enter')
  await within(patience, () => app.has('Road is ready. What goes into it?'))
  await app.press('New file')
  await nameNewFile(app, 'Sunday')
  await writeWords(app, drawn, 'MMMM')
  // Saved while the field is still open.
  await within(patience, () => JSON.stringify(layer(app, 0)).includes('MMMM'))
  await app.key('Escape')
  await app.drag([680, 300], [1010, 610])
  await app.drag([1490, 710], [1300, 650])
  await within(patience, () => near(layer(app, 0), A))
  await app.key('Mod+Z', 2)
  await within(patience, () => near(layer(app, 0), drawn))
  await app.key('Mod+Shift+Z', 2)
  await within(patience, () => near(layer(app, 0), A))
  await within(patience, () => inkOnlyIn(app.slideTile(1), A))
  for (const box of [B, C]) await addSlide(app, box, 'MMMM')
}

async function showOnDisplay(app: Program): Promise<void> {
  await app.press('Present')
  await within(patience, async () => (await app.count('ovc-slide-tile')) === 3)
  await app.press('Outputs')
  await app.press('Display 2')
  await within(patience, async () => (await app.covers(2)) && (await black(app.display(2))))
  await app.tile(1)
  await within(patience, () => inkOnlyIn(app.display(2), A))
}

async function changeSlides(app: Program): Promise<void> {
  const resting = new Map<Box, Picture>([[A, await app.display(2)]])
  for (const [tile, box] of [[3, C] as const, [2, B] as const]) {
    await app.tile(tile)
    await within(patience, () => inkOnlyIn(app.display(2), box))
    resting.set(box, await app.display(2))
  }
  const lit = (picture: Picture, box: Box) => litAgainst(resting.get(box)!)(picture, box)
  let tile = 2
  // A busy machine may skip the frames that would show it, but not each time.
  await within(3 * patience, async () => {
    tile = 3 - tile
    const film = await app.record(2, 1500, () => app.tile(tile))
    const isMixed = film.some((one) => between(lit(one, A), 0.2, 0.8) && between(lit(one, B), 0.2, 0.8))
    return isMixed && between(changing(film), 350, 750)
  })

  await app.tile(2)
  await within(patience, () => inkOnlyIn(app.display(2), B))
  const film = await app.record(2, 4000, async () => {
    await app.tile(3)
    await sleep(300)
    await app.tile(1)
  })
  // Never dark in between.
  expect(Math.min(...film.map((one) => lit(one, A) + lit(one, B) + lit(one, C)))).toBeGreaterThan(0.7)

  await within(patience, () => inkOnlyIn(app.display(2), A))
  await app.press('Clear slide')
  await within(patience, () => black(app.display(2)))
  // It goes on, and does not start again.
  await app.press('Next')
  await within(patience, () => inkOnlyIn(app.display(2), B))
}

it(
  'leads from an empty folder to the screen in the room, and back there after a crash',
  { timeout: 600_000 },
  async () => {
    let app = await start({ home: emptyFolder(), ...machine })
    await makeSlides(app)
    await showOnDisplay(app)
    await changeSlides(app)

    await app.press('Outputs')
    await app.press('New window')
    await within(patience, () => inkOnlyIn(app.window('Orvane Output'), B))
    await app.closeByHand('Orvane Output')
    await within(patience, () => app.isOff('Pop-out window'))

    await app.press('Create')
    await addBlankSlide(app)
    await writeWords(app, A, 'MM')
    await app.press('Present')
    // The newest words, without waiting for them to be saved.
    await within(patience, async () => (await app.count('ovc-slide-tile')) === 4)
    await app.quit('Close all')
    expect(await app.processesLeft()).toEqual([])

    const before = slides(app)
    app = await start({ home: app.home, ...machine })
    await within(
      patience,
      async () => (await app.count('ovc-slide-tile')) === 4 && (await app.covers(2)) && black(app.display(2)),
    )
    expect(slides(app)).toEqual(before)
    // The window closed by hand stays closed.
    expect(await app.windows()).toHaveLength(2)
    await app.tile(4)
    await within(patience, () => inkOnlyIn(app.display(2), A))

    await app.press('Create')
    await addBlankSlide(app)
    await writeWords(app, C, 'WWWW')
    await within(patience, () =>
      app.run<boolean>(`(({ isDirty, saveStatus, layers }) =>
        !isDirty && saveStatus === 'saved' && JSON.stringify(layers).includes('WWWW'))(__editorStore.getState())`),
    )
    app.killHard()
    expect(JSON.stringify(slides(app).at(-1))).toContain('WWWW')
  },
)

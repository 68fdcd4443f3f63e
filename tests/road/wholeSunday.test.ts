import { execFileSync } from 'node:child_process'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Deck from 'pptxgenjs'
import { expect, it } from 'vitest'
import type { HeskFile } from '../../src/model/records.ts'
import type { Playlist } from '../../src/services/playlists/records.ts'
import { startAudienceService } from '../services/audience/index.ts'
import { goLive, patience, pressInTurn, signIn, wholeService, workspaceOf } from './audienceChurch.ts'
import { addToPlaylist, emptyFolder, middleOf, start, within, type Program } from './driver/index.ts'
import { addOutput, closeOutputList, openOutputList, switchOutput, watchPaints } from './driver/liveShow.ts'
import type { Point } from './driver/page.ts'
import { isNear, readTake } from './driver/takes.ts'

/** Near the upper left corner, where no words are. */
const corner = 1 / 20
const [green, blue, red, dark] = [
  [32, 96, 48],
  [0, 0, 255],
  [255, 0, 0],
  [15, 19, 27],
] as const

async function writeSermon(folder: string): Promise<string> {
  const deck = new Deck()
  deck.layout = 'LAYOUT_WIDE'
  deck.theme = { bodyFontFace: 'Inter' }
  for (const words of ['Living hope', 'Amen']) {
    const slide = deck.addSlide()
    slide.background = { color: '206030' }
    slide.addText(words, { x: 1, y: 3, w: 11, h: 1.5, fontSize: 60, color: 'FFFFFF' })
  }
  const path = join(folder, 'Sermon.pptx')
  writeFileSync(path, (await deck.write({ outputType: 'nodebuffer' })) as Buffer)
  return path
}
/** Of one colour, with a white box that wanders through its lower half. */
function makeClip(folder: string, color: string): string {
  const path = join(folder, `${color}.mp4`)
  const inputs = [`${color}:size=320x180`, 'white:size=40x30'].flatMap((one) => [
    '-f',
    'lavfi',
    '-i',
    `color=${one}:rate=10:duration=20`,
  ])
  const wander = [
    '-filter_complex',
    "overlay=x='mod(t*40,280)':y=140",
    '-pix_fmt',
    'yuv420p',
    '-movflags',
    '+faststart',
  ]
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, ...wander, path])
  return path
}

const file = (app: Program, name: string) => app.json<HeskFile>(`**/files/${name}.hesk`)
/** By a card of Home, with the name and the place that the program proposes. */
async function create(app: Program, card: string, enter: () => Promise<unknown>): Promise<void> {
  await within(patience, () => app.run(`!document.querySelector('.MuiModal-root')`))
  await pressInTurn(app, 'Home', card)
  await enter()
  await pressInTurn(app, 'Continue')
  await within(patience, () => app.has('Save to'))
  await app.key('Enter')
  await within(patience, () => app.run(`!document.querySelector('.MuiModal-root')`))
}
async function prepare(app: Program, folder: string): Promise<void> {
  await within(patience, () => app.has('Song'))
  await app.dropFiles([await writeSermon(folder)], [600, 400])
  await within(patience, () => app.has('1 PowerPoint file'))
  await pressInTurn(app, 'Import')
  await within(patience, () => file(app, 'Sermon').slides.length === 2)
  await create(app, 'Song', async () => {
    await within(patience, () => app.has('Chart'))
    await app.paste('Morning Hymn\n\nVerse 1\nAwake my soul\nAnd with the sun\n\nChorus\nPraise God')
  })
  await create(app, 'Scripture', async () => {
    await within(patience, () => app.has('Reference'))
    await app.type('John 11:35')
    await within(patience, () => app.run(`document.querySelector('[role=dialog]').innerText.includes('Jesus wept')`))
  })
  await create(app, 'Poll', async () => {
    for (const [field, words] of Object.entries({ Question: 'Tea?', 'Option 1': 'Yes', 'Option 2': 'No' })) {
      await pressInTurn(app, field)
      await app.key('Mod+A')
      await app.paste(words)
    }
  })

  await pressInTurn(app, 'Present', 'New playlist…')
  await within(patience, () => app.has('New Playlist'))
  await app.type('Sunday\n')
  for (const [index, name] of ['Morning', 'John', 'Sermon', 'Poll'].entries()) {
    await addToPlaylist(app, name)
    await within(patience, () => app.json<Playlist>('**/Playlists/files/Sunday.hesk').items.length > index)
  }
  await pressInTurn(app, 'Control with Orvane')
  // The playlist has rows of the same names as the console's.
  await within(patience, () => app.has('Program'))
}

async function load(app: Program, name: string, tiles: number): Promise<void> {
  await pressInTurn(app, name)
  const isLoaded = `document.querySelector('main[aria-label=Slides]').innerText.includes('${name}')`
  await within(patience, async () => (await app.run(isLoaded)) && (await app.count('ovc-slide-tile')) === tiles)
}
async function addClips(app: Program, folder: string): Promise<void> {
  await load(app, 'Morning Hymn', 2)
  await app.dropFiles([makeClip(folder, 'blue')], await middleOf(app, '[data-position="0"]'))
  await within(patience, () => JSON.stringify(file(app, 'Morning Hymn').slides[0]).includes('blue'))
  await load(app, 'Sermon', 2)
  const afterTheLast = await app.run<Point>(`(() => {
    const { right, top, height } = document.querySelector('[data-position="1"]').getBoundingClientRect()
    return [right - 3, top + height / 2]
  })()`)
  await app.dropFiles([makeClip(folder, 'red')], afterTheLast)
  await within(patience, async () => (await app.count('ovc-slide-tile')) === 3)
}

async function turnOutputsOn(app: Program): Promise<void> {
  await pressInTurn(app, 'Outputs', 'Display 2', 'Formats, themes and more screens…')
  await pressInTurn(app, 'Add renderer', 'Confidence Monitor', 'List view')
  await pressInTurn(app, 'Add output to Confidence Monitor', 'Display 3', 'Close outputs', 'Outputs', 'Display 3')
  await app.key('Escape')
  await within(patience, async () => (await app.covers(2)) && app.covers(3))
  await openOutputList(app)
  await addOutput(app, 'Record to file', 'Create')
  await switchOutput(app, 'Recording', 'armed')
  await closeOutputList(app)
  await watchPaints(app, corner)
  await pressInTurn(app, 'Add timer', 'Start Timer', 'Close timers')
}

it('carries a church through a whole Sunday', wholeService, async () => {
  const [home, folder, service] = [emptyFolder(), emptyFolder(), await startAudienceService()]
  const displays = ['1920x1080', '1280x720', '1280x720']
  const app = await start({ home, displays, outputResolution: 1 / 6, env: service.settings })
  await signIn(app)
  await prepare(app, folder)
  await addClips(app, folder)
  await turnOutputsOn(app)
  await goLive(app, service)
  await pressInTurn(app, 'Hide join QR overlay')

  const phone = service.phone('Ben')
  /** On the display, in the recording and on the phone. */
  const everybodySees = async (color: readonly number[], words: string) => {
    await within(patience, async () => {
      const picture = await app.display(2)
      return isNear(picture.at(picture.width * corner, picture.height * corner), [...color], 12)
    })
    await within(patience, async () => isNear(await app.host('globalThis.painted'), [...color], 12))
    await within(patience, async () => (await phone.shows()).words.join('\n').includes(words))
  }
  await load(app, 'Morning Hymn', 2)
  await app.tile(1)
  await everybodySees(blue, 'Awake my soul')
  const before = await app.display(2)
  await within(patience, async () => (await app.display(2)).difference(before) > 0)
  const countdown = async () => (await app.display(3)).brightness([1150, 960, 700, 100])
  await within(patience, async () => (await countdown()) > 0.01)
  const digits = await countdown()
  await within(patience, async () => (await countdown()) !== digits)

  await load(app, 'John 11:35', 1)
  await app.tile(1)
  await everybodySees(dark, 'Jesus wept')
  await pressInTurn(app, 'Add overlay…')
  await within(patience, () => app.has('New slide from template'))
  await app.type('Ada Lovelace')
  await pressInTurn(app, 'Create')
  await within(patience, () => app.has('Ada Lovelace overlay'))
  const without = await app.display(2)
  await pressInTurn(app, 'Ada Lovelace overlay')
  await within(patience, async () => (await app.display(2)).difference(without) > 0.01)
  await everybodySees(dark, 'Ada Lovelace')
  await pressInTurn(app, 'Clear Overlays')
  await within(patience, async () => (await app.display(2)).difference(without) < 0.001)

  await load(app, 'Sermon', 3)
  await app.tile(1)
  await everybodySees(green, 'Living hope')
  await app.tile(3)
  await everybodySees(red, '')
  await within(patience, async () => (await phone.shows()).addresses.some((address) => address.endsWith('.mp4')))

  await load(app, 'Poll', 1)
  await app.tile(1)
  await everybodySees(dark, 'Tea?')
  await within(patience, () => service.session().openPoll?.question === 'Tea?')
  phone.vote('a')

  await pressInTurn(app, 'Orvane options', 'End session', 'End')
  await within(patience, () => service.session().record.status === 'ended')
  await expect.poll(async () => (await phone.shows()).words).toEqual([])
  await within(patience, () => JSON.stringify(app.json('**/Session Records/**/*.json')).includes('"responses":1'))
  await app.quit('Close all')
  expect(await app.processesLeft()).toEqual([])

  const recordings = join(workspaceOf(home), 'Recordings')
  const takes = readdirSync(recordings)
  expect(takes).toHaveLength(1)
  const { colors } = readTake(join(recordings, takes[0]!), 30, corner)
  let at = 0
  for (const color of [blue, dark, green, red, dark]) {
    at = colors.findIndex((shown, frame) => frame >= at && isNear(shown, [...color], 12))
    expect(at, `${color.join()} in its turn`).toBeGreaterThanOrEqual(0)
  }
})

import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { emptyFolder, openNewFile, start, within } from './driver/index.ts'

const patience = 30
/** Clips play outside the page's elements. */
const watchClips = `{
  globalThis.clips = new Set()
  const { play } = HTMLMediaElement.prototype
  HTMLMediaElement.prototype.play = function () {
    clips.add(this)
    return play.call(this)
  }
}`
interface Clip {
  isPlaying: boolean
  /** When it began, by the clock of the machine. */
  beganAt: number
}
/** The sound of a clip is played by a second element, which has no address. */
const readClip = `(() => {
  const { currentTime, paused } = [...clips].findLast(({ src }) => src)
  return { isPlaying: !paused, beganAt: Date.now() / 1000 - currentTime }
})()`

/** A minute, with a tone. */
function makeClip(): string {
  const path = join(emptyFolder(), 'clip.webm')
  const inputs = ['testsrc=size=320x180:rate=20:duration=60', 'sine=frequency=440:duration=60']
  const options = inputs.flatMap((input) => ['-f', 'lavfi', '-i', input])
  execFileSync('ffmpeg', ['-v', 'error', ...options, '-c:v', 'libvpx', '-deadline', 'realtime', path])
  return path
}

it('plays a clip on two displays in step', { timeout: 600_000 }, async () => {
  const displays = ['1920x1080', '1280x720', '1280x720']
  const app = await start({ home: emptyFolder(), displays, outputResolution: 1 / 3 })
  await openNewFile(app, 'Clip')
  await app.dropFiles([makeClip()], [700, 500])
  await within(patience, () => JSON.stringify(app.json('**/files/Clip.hesk')).includes('clip.webm'))
  // It stands there until it is played.
  await within(patience, async () => (await app.picture('Slide')).brightness([500, 400, 800, 400]) > 0.05)
  await app.press('Present')
  await within(patience, async () => (await app.count('ovc-slide-tile')) === 1)
  await app.press('Outputs')
  await app.press('Display 2')
  await within(patience, () => app.covers(2))
  await app.press('Display 3')
  await within(patience, () => app.covers(3))
  const outputs = (await Promise.all([2, 3].map((display) => app['pageCovering'](display)))).map((page) => page!)
  // Not before the window has its page.
  for (const page of outputs) await within(patience, () => page.run(`document.querySelector('canvas') !== null`))
  for (const page of outputs) await page.run(watchClips)
  await app.tile(1)
  await within(patience, async () => (await outputs[1]!.run('clips.size')) && (await outputs[0]!.run('clips.size')))
  const read = () => Promise.all(outputs.map((page) => page.run<Clip>(readClip)))
  await within(patience, async () => {
    const [one, two] = (await read()) as [Clip, Clip]
    const apartSec = Math.abs(one.beganAt - two.beganAt)
    if (apartSec > 0.06) throw new Error(JSON.stringify({ one, two, apartSec }))
    return true
  })
  await app.press('Pause video')
  await within(patience, async () => (await read()).every(({ isPlaying }) => !isPlaying))
  await app.press('Play video')
  await within(patience, async () => (await read()).every(({ isPlaying }) => isPlaying))
  await app.quit('Close all')
  expect(await app.processesLeft()).toEqual([])
})

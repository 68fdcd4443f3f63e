import { expect, it } from 'vitest'
import type { HeskFile } from '../../src/model/records.ts'
import { emptyFolder, keepPicture, putInLibrary, sleep, within, type Picture } from './driver/index.ts'
import { A, B, C, patience, present, press, reads, restart, shows } from './driver/showControl.ts'

const ink = (box: typeof A) => (frame: Picture) => frame.hasInkOnlyIn(box)

it(
  'records a timing and a transition for all slides, and plays both after a restart',
  { timeout: 600_000 },
  async () => {
    const home = emptyFolder()
    putInLibrary(home, 'Welcome', [A, B, C])
    let app = await present(home, ['welc'])
    await press(app, 'Transitions')
    await press(app, 'Cut')
    await keepPicture(app, 'console-transitions')
    await press(app, 'Apply', 'Presentation settings', 'Record timing')
    await reads(app, /click a slide to start/)
    for (const step of [1, 2, 'Clear all', 3]) {
      await (typeof step === 'number' ? app.tile(step) : app.press(step))
      // Time enough for a click on a busy machine, while the last one is played.
      await sleep(step === 3 ? 8000 : 3000)
    }
    await press(app, 'Stop')
    await keepPicture(app, 'console-take')
    await press(app, 'Save to presentation')
    await within(patience, () => app.json<HeskFile>('**/Library/files/Welcome.hesk').timeline?.cues.length === 3)

    app = await restart(app, home)
    await app.tile(3)
    await shows(app, C)
    const isOnAir = (slideId: string) =>
      within(patience, () => app.run<boolean>(`__editorStore.getState().ovcLiveSlide?.slideId === '${slideId}'`))
    // A look now and then would miss slides that are up for three seconds.
    const film = await app.record(2, 0, async () => {
      await press(app, 'Play presentation')
      for (const place of [1, 2]) await isOnAir(`Welcome ${place}`)
      await app.tile(1)
      await isOnAir('Welcome 1')
      expect(await app.run('__editorStore.getState().ctrlActiveRenderState.motion.preset')).toBe('cut')
      await sleep(1500)
    })
    let seen = 0
    const looks = [ink(A), ink(B), (frame: Picture) => frame.isBlack(), ink(C), ink(A), ink(B)]
    for (const frame of film) if (looks[seen]?.(frame)) seen++
    expect(seen).toBe(looks.length)
    await keepPicture(app, 'console-playing')
  },
)

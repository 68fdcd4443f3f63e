import { it } from 'vitest'
import { emptyFolder, sleep, start, within } from './driver/index.ts'
import { clipFill, patience, presentShow, pressAll, putShow } from './driver/liveShow.ts'

it('lets an output that is released, or turned on, join the clip of the others', { timeout: 600_000 }, async () => {
  const home = emptyFolder()
  // The red of the picture tells the clip's time.
  const clock = "color=size=64x36:rate=4,format=gbrp,geq=r='min(255,T)':g=0:b=200,format=yuv420p"
  putShow(home, [clipFill(home, clock, 'anullsrc=r=8000', 250)])
  const app = await start({ home, displays: ['1920x1080', '1280x720', '1280x720'], outputResolution: 1 / 6 })
  const secondsOn = async (display: number) => {
    const picture = await app.display(display)
    return picture.at(picture.width / 2, picture.height / 2)[0]
  }
  const secondsInConsole = () => app.run<number>(`+document.querySelector('[aria-label="Video position"]').value`)
  const isWithConsole = async (display: number) => Math.abs((await secondsOn(display)) - (await secondsInConsole())) < 5
  const hold = (entry: string) => pressAll(app, 'Options of Display 2*', entry)
  const switchDisplay = async (number: number) => {
    await pressAll(app, 'Outputs')
    await app.press(`Display ${number}`)
    await app.key('Escape')
  }
  await presentShow(app)
  await switchDisplay(2)
  await within(patience, () => app.covers(2))
  await pressAll(app, 'Destinations')
  await hold('Hold')
  await app.tile(1)
  await within(patience, async () => (await secondsInConsole()) > 12)
  await hold('Release')
  await within(patience, () => isWithConsole(2))

  await pressAll(app, 'Pause video')
  await switchDisplay(3)
  await within(patience, () => isWithConsole(3))
  // It may first show the clip's start, and then go to where the others are.
  await within(patience, async () => {
    const before = await secondsOn(3)
    await sleep(3000)
    return (await secondsOn(3)) === before && isWithConsole(3)
  })
})

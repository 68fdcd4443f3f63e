import { cutTransition } from '../../src/motion/resolved.ts'
import { placeDisplays, screenInfo } from '../road/driver/displays.ts'
import { within } from '../road/driver/within.ts'
import { measureProgram, type RunningProgram } from './runningProgram.ts'

const rounds = 5
const white = {
  layers: [],
  backgroundColor: '#ffffff',
  backgroundEnabled: true,
  backgroundUrl: null,
  width: 1920,
  height: 1080,
  slideKey: 'bench:white',
  motion: cutTransition,
  backgroundMotion: cutTransition,
}

/** From the wish for an output to its first picture, as somebody before the display sees it. */
async function openOnce({ editor, pageAt }: RunningProgram, id: string): Promise<number> {
  const askedAt = performance.now()
  const shown = editor.run(`(async () => {
    const outputs = desktopAPI.orvanePopout
    const { id } = (await outputs.listDisplays()).find(({ hasEditorWindow }) => !hasEditorWindow)
    await outputs.open('${id}', { displayId: id, fullscreen: true })
    await outputs.postSlide('${id}', { slideId: 'white', renderState: ${JSON.stringify(white)} })
  })()`)
  const output = await pageAt((url) => url.includes(`destinationId=${id}`))
  await shown
  await within(30, async () => (await output.picture()).brightness() > 0.9)
  const tookMs = performance.now() - askedAt
  await editor.run(`desktopAPI.orvanePopout.close('${id}')`)
  return tookMs
}

const HESK_SCREENS = screenInfo(placeDisplays(['1920x1080', '1280x720']))
await measureProgram({ HESK_SCREENS, HESK_OUTPUT_RESOLUTION: '0.33' }, async (program) => {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) times.push(await openOnce(program, `bench-${round}`))
  const sorted = times.toSorted((a, b) => a - b).map(Math.round)
  console.log(
    `output asked for to picture on the display: ${sorted[Math.floor(rounds / 2)]} ms, at most ${sorted.at(-1)} ms (hold 1500)`,
  )
})

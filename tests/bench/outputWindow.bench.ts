import { cutTransition } from '../../src/motion/resolved.ts'
import type { BrowserLink } from '../road/driver/browserLink.ts'
import type { Page } from '../road/driver/page.ts'
import { within } from '../road/driver/within.ts'
import { pageAt, withProgram } from './withProgram.ts'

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
async function openOnce(link: BrowserLink, editor: Page, id: string): Promise<number> {
  const askedAt = performance.now()
  const shown = editor.run(`(async () => {
    const outputs = desktopAPI.orvanePopout
    const { id } = (await outputs.listDisplays()).find(({ hasEditorWindow }) => !hasEditorWindow)
    await outputs.open('${id}', { displayId: id, fullscreen: true })
    await outputs.postSlide('${id}', { slideId: 'white', renderState: ${JSON.stringify(white)} })
  })()`)
  const output = await pageAt(link, (url) => url.includes(`destinationId=${id}`))
  await shown
  await within(30, async () => (await output.picture()).brightness() > 0.9)
  const tookMs = performance.now() - askedAt
  await editor.run(`desktopAPI.orvanePopout.close('${id}')`)
  return tookMs
}

await withProgram({ displays: ['1920x1080', '1280x720'] }, async (link, editor) => {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) times.push(await openOnce(link, editor, `bench-${round}`))
  const sorted = times.toSorted((a, b) => a - b).map(Math.round)
  console.log(
    `output asked for to picture on the display: ${sorted[Math.floor(rounds / 2)]} ms, at most ${sorted.at(-1)} ms (hold 1500)`,
  )
})

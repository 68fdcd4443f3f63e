import { nameNewFile } from '../road/driver/firstFile.ts'
import type { Page } from '../road/driver/page.ts'
import { within } from '../road/driver/within.ts'
import { measureProgram } from './runningProgram.ts'

const crowdSlide = `(() => {
  const { getState } = __editorStore
  const fill = { id: 'x', type: 'color', color: '#3366cc', opacity: 1, visible: true, blendMode: 'normal' }
  for (let index = 0; index < 200; index++)
    getState().addLayer({ type: 'shape', name: 'Box ' + index, x: (index % 20) * 90, y: Math.floor(index / 20) * 100,
      width: 80, height: 80, visible: true, opacity: 1, rotation: 0, shape: { type: 'rect', fills: [fill] } })
})()`

/** Each edit with what follows it at once: the store's listeners, and the panels that they draw anew. */
const editLayers = `(async () => {
  const { getState } = __editorStore
  const times = []
  for (let index = 0; index < 100; index++) {
    await new Promise((resolve) => setTimeout(resolve, 20))
    const startedAt = performance.now()
    getState().updateLayer(getState().layers[100].id, { x: index })
    // Panels are drawn before this goes on, frames after it.
    await null
    times.push(performance.now() - startedAt)
  }
  return times.sort((a, b) => a - b)
})()`

const prepareDrag = `(() => {
  __editorStore.getState().setSelectedLayerIds(__editorStore.getState().layers.map(({ id }) => id))
  globalThis.__frames = 0
  const count = () => requestAnimationFrame(count, globalThis.__frames++)
  count()
  const { left, top } = document.querySelector('[data-editor-overlay]').getBoundingClientRect()
  return [left + 10, top + 10]
})()`

/** The page's processor time, which other programs on a busy machine hardly lengthen, and its frames so far. */
async function pageWork(editor: Page): Promise<{ ms: number; frames: number }> {
  const { metrics } = await editor.send<{ metrics: { name: string; value: number }[] }>('Performance.getMetrics')
  const seconds = metrics.find(({ name }) => name === 'TaskDuration')!.value
  return { ms: seconds * 1000, frames: await editor.run<number>('globalThis.__frames') }
}

async function dragAllLayers(editor: Page): Promise<number> {
  const [left, top] = await editor.run<[number, number]>(prepareDrag)
  const mouse = (type: string, moved: number, values = {}) =>
    editor.send('Input.dispatchMouseEvent', { type, x: left + moved, y: top + moved, button: 'left', ...values })
  const moveTo = async (moved: number) => {
    await mouse('mouseMoved', moved, { buttons: 1 })
    await new Promise((resolve) => setTimeout(resolve, 16))
  }
  await editor.send('Performance.enable', { timeDomain: 'threadTicks' })
  await mouse('mousePressed', 0, { clickCount: 1 })
  for (let moved = 1; moved <= 10; moved++) await moveTo(moved)
  const before = await pageWork(editor)
  for (let moved = 11; moved <= 100; moved++) await moveTo(moved)
  const after = await pageWork(editor)
  await mouse('mouseReleased', 100, { clickCount: 1 })
  return (after.ms - before.ms) / (after.frames - before.frames)
}

await measureProgram({ HESK_SCREENS: '{0,0 1920x1080}' }, async ({ editor }) => {
  await within(30, () => editor.run('Boolean(globalThis.__editorStore?.getState().currentProjectPath)'))
  await editor.press('No, thanks')
  await within(30, async () => !(await editor.has('No, thanks')))
  await editor.key('Mod+n')
  await nameNewFile(editor, 'Crowd')
  await editor.run(crowdSlide)
  // Until the first pictures are drawn, too.
  await new Promise((resolve) => setTimeout(resolve, 5000))
  const times = await editor.run<number[]>(editLayers)
  const [middle, late] = [0.5, 0.95].map((share) => times[Math.floor(times.length * share)]!.toFixed(1))
  console.log(`edit of one layer among 200, all listeners included: ${middle} ms, one of 20 over ${late} ms (hold 4)`)
  const frameMs = await dragAllLayers(editor)
  console.log(`drag of 200 layers: ${frameMs.toFixed(1)} ms of the page's processor time for each frame (hold 16)`)
})

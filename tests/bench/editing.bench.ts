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

await measureProgram({ HESK_SCREENS: '{0,0 1920x1080}' }, async ({ editor }) => {
  await within(30, () => editor.run('Boolean(globalThis.__editorStore?.getState().currentProjectPath)'))
  await editor.press('No, thanks')
  await within(30, async () => !(await editor.has('No, thanks')))
  await editor.key('Mod+n')
  await within(30, () => editor.has('Kind of file'))
  await editor.type('Crowd')
  await editor.key('Enter')
  await within(30, () => editor.has('Slide'))
  await editor.run(crowdSlide)
  // Until the first pictures are drawn, too.
  await new Promise((resolve) => setTimeout(resolve, 5000))
  const times = await editor.run<number[]>(editLayers)
  const [middle, late] = [0.5, 0.95].map((share) => times[Math.floor(times.length * share)]!.toFixed(1))
  console.log(`edit of one layer among 200, all listeners included: ${middle} ms, one of 20 over ${late} ms (hold 4)`)
})

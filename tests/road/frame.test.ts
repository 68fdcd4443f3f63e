/*
 * The first run shows slides on the whole screen and in a window of their own, and judges them by
 * the brightness in the middle of the picture. A script puts the slides into the store, so nothing
 * of them is on the disk. The second run makes a file through the interface instead, and finds it
 * again after a restart with the same home folder.
 */
import { expect, it } from 'vitest'
import { emptyFolder, start, within, type Picture } from './driver/index.ts'

/** A white box in the middle of a black slide; placed by script until the canvas takes a pointer. */
const addSlide = `(() => {
  const store = __editorStore
  store.setState({ files: [{ id: 'f', name: 'Sunday', fileType: 'presentation' }], activeFileId: 'f', slidesEnabled: true })
  for (const slide of [1, 2]) store.getState().createSlide({ fileId: 'f', setActive: true })
  const fill = { id: 'x', type: 'color', color: '#ffffff', opacity: 1, visible: true, blendMode: 'normal' }
  store.getState().addLayer({ type: 'shape', name: 'Box', x: 480, y: 270, width: 960, height: 540, visible: true,
    opacity: 1, rotation: 0, shape: { type: 'rect', fills: [fill] } })
})()`
/**
 * Measures an area well inside the box. In a picture of 1920 by 1080 it spans 768 to 1152 across
 * and 432 to 648 down, while the box spans 480 to 1440 and 270 to 810.
 */
const lit = (picture: Picture) => {
  const { width, height } = picture
  return picture.brightness([width * 0.4, height * 0.4, width * 0.2, height * 0.2], width)
}

it('leads to the slide on the whole screen and in a window of its own, by keys alone', async () => {
  const app = await start({ home: emptyFolder() })
  await app.press('Create')
  // The first project would open over what the script makes.
  await within(60, () => app.run<boolean>('__editorStore.getState().currentProjectId !== null'))
  await app.run(addSlide)

  await app.key('f')
  // Both pressed before the preview has drawn anything.
  await app.key('ArrowRight', 2)
  await within(30, async () => (await app.has('2 / 2')) && lit(await app.picture()) > 0.9)
  // One step makes the middle dark and the next lights it again, so the box tells the two slides
  // apart.
  await app.key('ArrowRight')
  await within(30, async () => lit(await app.picture()) < 0.1)
  await app.key('ArrowRight')
  await within(30, async () => lit(await app.picture()) > 0.9)
  // As after the machine's sleep.
  await app.run(`globalThis.lostCanvas = document.querySelector('[aria-label="Slide preview"] canvas')`)
  await app.run(`lostCanvas.getContext('webgl2').getExtension('WEBGL_lose_context').loseContext()`)
  // A lit picture alone could be a frame from before the loss, so the old canvas must have left
  // the document too.
  await within(30, async () => !(await app.run<boolean>('lostCanvas.isConnected')) && lit(await app.picture()) > 0.9)
  await app.key('Escape')
  await within(30, async () => !(await app.has('Slide preview')))

  await app.press('Window')
  await app.key('l')
  await app.key('Enter')
  await within(30, async () => lit(await app.window('Hesk Editor — Live Preview')) > 0.9)
  // The window is not touched here: it has to follow the change in the store.
  await app.run(`__editorStore.getState().deleteLayers(__editorStore.getState().layers.map((layer) => layer.id))`)
  await within(30, async () => lit(await app.window('Hesk Editor — Live Preview')) < 0.1)

  // The file was made by script only, so it can't be saved.
  await app.quit('Close and lose changes')
  expect(await app.processesLeft()).toEqual([])
})

it('keeps a first file on the disk, and opens it again at the next start', async () => {
  const home = emptyFolder()
  const app = await start({ home })
  await within(30, () => app.has('Untitled'))
  await app.key('Mod+n')
  await within(30, () => app.has('Kind of file'))
  await app.type('Easter')
  await app.key('Enter')
  // The file is read from the disk next, so its saving has to be over.
  await within(30, async () => (await app.has('Rename Easter')) && (await app.has('Saved')))
  expect(app.json<{ name: string }>('**/Untitled/files/Easter.hesk').name).toBe('Easter')
  await app.quit()

  const again = await start({ home })
  await within(30, () => again.has('Rename Easter'))
  await within(30, () => again.isOn('Create'))
  await again.quit()
})

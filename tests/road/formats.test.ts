import { expect, it } from 'vitest'
import { openNewFile } from './driver/firstFile.ts'
import { emptyFolder, start, within } from './driver/index.ts'

const whiteBackground = `(() => {
  const { setSlideBackground, activeSlideId } = __editorStore.getState()
  const canvas = Object.assign(document.createElement('canvas'), { width: 16, height: 9 })
  const context = canvas.getContext('2d')
  context.fillStyle = '#ffffff'
  context.fillRect(0, 0, 16, 9)
  setSlideBackground(activeSlideId, { kind: 'image', src: canvas.toDataURL() })
})()`

it('shows a slide in another format, and carries it over the clipboard with its picture', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Sunday')
  const isLit = async () => {
    const picture = await app.picture()
    const { width, height } = picture
    return picture.brightness([width * 0.6, height * 0.3, width * 0.04, height * 0.4], width) > 0.9
  }
  expect(await isLit()).toBe(false)
  await app.run(whiteBackground)
  await within(30, isLit)
  await app.press('Format: Presentation')
  await app.press('Vertical / Story')
  await app.press('Apply')
  await within(30, () => app.has('Format: Vertical / Story'))
  await within(30, isLit)

  await app.key('Mod+Shift+c')
  await within(30, async () => {
    await app.key('Mod+Shift+v')
    return app.has('Slide 2: Slide 1 (Pasted)')
  })
  await within(30, isLit)
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

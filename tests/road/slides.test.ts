import { expect, it } from 'vitest'
import { addBlankSlide, emptyFolder, openNewFile, start, within, type Program } from './driver/index.ts'

const middles = (app: Program, testId: string) =>
  app.run<[number, number][]>(`Array.from(document.querySelectorAll('[data-testid="${testId}"]'), (tile) => {
    const { left, top, width, height } = tile.getBoundingClientRect()
    return [left + width / 2, top + height / 2]
  })`)

it('sorts, names and removes slides by hand and keys, and puts them on air as they stand', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Easter')
  for (let more = 0; more < 2; more++) await addBlankSlide(app)
  const names = () => app.run<string[]>(`__editorStore.getState().slides.map(({ name }) => name)`)
  await expect.poll(names).toEqual(['Slide 1', 'Slide 2', 'Slide 3'])

  const [first, , third] = await middles(app, 'slide-tile')
  await app.dragPoints(third!, [first![0], first![1] - 40])
  await within(30, async () => (await names()).join() === 'Slide 3,Slide 1,Slide 2')
  await app.press('Slide 1')
  await app.key('F2')
  await app.type('Chorus')
  await app.key('Enter')
  await within(30, async () => (await names())[0] === 'Chorus')
  await app.press('Slide 3')
  await app.key('Delete')
  await within(30, async () => (await names()).length === 2)

  await app.press('Present')
  await within(30, async () => (await app.count('ovc-slide-tile')) === 2)
  await app.tile(2)
  await within(30, () => app.has('Slide 2, on air'))
  await app.key('PageUp')
  await within(30, () => app.has('Slide 1: Chorus, on air'))
  await app.key('F2')
  await within(30, () => app.has('Nothing on air'))
  await app.key(' ')
  await within(30, () => app.has('Slide 2, on air'))

  await app.press('Create')
  await addBlankSlide(app)
  await app.press('Present')
  await within(30, async () => (await app.count('ovc-slide-tile')) === 3)
  await app.quit()
})

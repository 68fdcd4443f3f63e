import { expect, it } from 'vitest'
import { emptyFolder, openNewFile, start, within, writeWords } from './driver/index.ts'

const nobodySaves =
  'The window that shares this project can’t be reached. What you change now is saved once it is back.'

it('edits one presentation in two windows, and the one that shares it saves', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Sunday')
  await writeWords(app, [300, 300, 900, 200], 'Amazing grace')
  await app.key('Escape')
  await app.press('Window')
  await app.press('Co-Editing…')
  await app.press('Start Session')
  await within(30, () => app.has('End Session'))
  await app.press('Open Second Window')
  const second = await app.page('Hesk Editor — Collab Test')

  await within(40, () => second.has('Join Session'))
  await second.press('Join Session')
  await within(30, () => second.has('Leave Session'))
  await within(30, () => second.has('Rename Sunday'))
  await second.press('Text')
  await second.dragBox([300, 600, 900, 200])
  await second.type('How sweet the sound')
  await second.key('Escape')

  const saved = () => JSON.stringify(app.json('**/files/Sunday.hesk'))
  await within(30, () => saved().includes('How sweet the sound'))
  expect(saved()).toContain('Amazing grace')

  await app.press('End Session')
  await within(30, () => second.has(nobodySaves))
  await second.press('Text')
  await second.dragBox([300, 800, 900, 200])
  await second.type('That saved a wretch')
  await second.key('Escape')
  await within(30, () => second.has('Not saved'))
  await app.press('Start Session')
  await within(40, () => saved().includes('That saved a wretch'))
  await within(30, async () => !(await second.has('Not saved')))
  await second.press('Leave Session')
  await within(30, () => second.has('Join Session'))
  await expect.poll(() => second.has('Rename Sunday')).toBe(false)
})

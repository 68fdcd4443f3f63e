import { expect, it } from 'vitest'
import { emptyFolder, openNewFile, start, within, writeWords } from './driver/index.ts'

it('puts a theme on a file and takes it back, and opens a new theme to be designed', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Sunday')
  await writeWords(app, [300, 300, 900, 300], 'Good morning')
  await app.key('Escape')
  await app.press('Theme')
  await app.press('Change Role of Slide...')
  await app.press('Title')

  await app.press('Theme')
  await app.press('Switch Theme...')
  await within(30, () => app.has('Paper'))
  await app.press('Paper')
  await app.press('Re-theme')
  const light = async () => (await app.slideTile(1)).brightness([100, 200, 200, 200]) > 0.8
  await within(40, light)
  await app.press('Undo')
  await within(40, async () => !(await light()))

  await app.press('Theme')
  await app.press('New Theme...')
  await within(30, () => app.has('Theme name'))
  await app.type('Advent')
  await app.key('Enter')
  await within(30, () => app.has('Rename Templates'))
  expect(app.json<{ name: string }>('**/Themes/Advent/project.hesk').name).toBe('Advent')
  expect(JSON.stringify(app.json('**/files/Sunday.hesk'))).toContain('Good morning')
  await app.quit()
})

import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { answerPath, emptyFolder, openNewFile, start, within, writeWords } from './driver/index.ts'

it('moves to another workspace with everything saved, finds what is there, and starts there again', async () => {
  const home = emptyFolder()
  const [team, old] = [join(home, 'Team'), join(home, 'Documents/Hesk Editor')]
  mkdirSync(team)
  const app = await start({ home })
  await openNewFile(app, 'Easter')
  await writeWords(app, [300, 300, 900, 200], 'He is risen')
  await app.key('Escape', 2)

  await app.key('Mod+,')
  await app.press('Storage')
  await app.press('Change…')
  await answerPath(app, team, 'Open')
  await within(30, () => app.has(team))
  expect(JSON.stringify(app.json('**/Untitled/files/Easter.hesk'))).toContain('risen')
  expect(existsSync(join(team, 'Library/project.hesk'))).toBe(true)
  await app.press('Close')
  expect(await app.isOn('Home')).toBe(true)

  await app.key('Mod+n')
  await within(30, () => app.has('Kind of file'))
  await app.type('Lent')
  await app.key('Enter')
  await within(30, async () => (await app.has('Rename Lent')) && (await app.has('Saved')))
  expect([existsSync(join(team, 'Library/files/Lent.hesk')), existsSync(join(old, 'Library/files/Lent.hesk'))]).toEqual(
    [true, false],
  )
  await app.press('Home')
  // Whoever types at once loses no letter.
  await app.key('Mod+k')
  await app.type('lent')
  await within(30, () => app.has('Open in editor'))
  await app.key('Enter')
  await within(30, () => app.isOn('Create'))
  await app.quit()

  const again = await start({ home })
  await within(30, () => again.has('Rename Lent'))
  await again.quit()
})

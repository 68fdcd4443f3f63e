import { expect, it } from 'vitest'
import { findFiles } from './driver/files.ts'
import { emptyFolder, openNewFile, sleep, start, within } from './driver/index.ts'

it('leads back to every project, and renames and deletes them', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Road')
  await app.press('Home')
  await app.press('New project')
  await app.type('Sunday')
  await app.key('Enter')
  await within(30, () => app.has('Sunday is ready. What goes into it?'))
  await app.press('Home')
  await within(30, () => app.has('Open Untitled'))
  await app.press('Open Untitled')
  await within(30, () => app.has('Rename Road'))
  // Opening ends on the screen that fits the project, whenever that is.
  await within(60, async () => {
    await app.press('Home')
    await sleep(1000)
    return app.has('Go on with Road')
  })
  await app.press('All projects')
  await within(30, () => app.has('Project options of Sunday'))

  const folders = () => findFiles(app.home, '**/Projects/*/project.hesk').map((path) => path.split('/').at(-2))
  await app.press('Project options of Sunday')
  await within(30, () => app.has('Show in folder'))
  // A click would miss its entry while the menu is still growing.
  await app.key('Home')
  await app.key('Enter')
  await within(30, () => app.has('Project name'))
  await app.type('Easter')
  await app.key('Enter')
  await within(30, () => app.has('Open Easter'))
  await expect.poll(() => new Set(folders())).toEqual(new Set(['Easter', 'Untitled']))
  await app.press('Project options of Easter')
  await within(30, () => app.has('Delete'))
  await app.key('End')
  await app.key('Enter')
  await within(30, () => app.has('Cancel'))
  await app.key('Enter')
  await within(30, () => folders().length === 1)
  await within(30, async () => !(await app.has('Open Easter')))
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

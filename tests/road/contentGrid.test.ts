import { keepPicture } from './driver/designing.ts'

import { expect, it } from 'vitest'
import type { HeskFile } from '../../src/model/records.ts'
import { dialogsGone, emptyFolder, openNewFile, start, within } from './driver/index.ts'
import { shows } from './driver/liveShow.ts'

const csv =
  'Question,A,B,C,D,Correct\nWho built the ark?,Moses,Noah,Paul,Ruth,B\nToo short,a\n"How many days, in all?",7,12,40,100,c'

it('makes slides of the good lines of a file of questions, and names the bad one', async () => {
  const app = await start({ home: emptyFolder() })
  const saved = () => app.json<HeskFile>('**/files/Quiz.hesk').slides
  await openNewFile(app, 'Quiz')
  await app.run('__editorStore.getState().openContentGrid(__editorStore.getState().activeFileId)')
  await within(30, () => app.has('Add question'))
  await app.run(`(() => {
    const [input, chosen] = [document.querySelector('[role=dialog] [type=file]'), new DataTransfer()]
    chosen.items.add(new File([${JSON.stringify(csv)}], 'quiz.csv'))
    input.files = chosen.files
    input.dispatchEvent(new Event('change', { bubbles: true }))
  })()`)
  await shows(app, 'Line 3: expected question, A, B, C, D — found 2 columns — row skipped.')
  await within(30, () => saved().length === 3)
  await keepPicture(app, 'content-grid')
  await app.press('Done')
  await dialogsGone(app)
  await app.key('Mod+Z')
  await within(30, () => saved().length === 1)
  await app.key('Mod+Shift+Z')
  await within(30, () => saved().length === 3)
  await app.quit()
  expect(
    saved()
      .map(({ name }) => name)
      .slice(1),
  ).toEqual(['Who built the ark?', 'How many days, in all?'])
})

import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import type { HeskFile } from '../../src/model/records.ts'
import { black, emptyFolder, inkOnlyIn, keepPicture, putInLibrary, within } from './driver/index.ts'
import { A, B, fileOf, patience, present, press, shows } from './driver/showControl.ts'

it(
  'lays a nameplate of the library over two presentations, and gives a button a design',
  { timeout: 600_000 },
  async () => {
    const home = emptyFolder()
    putInLibrary(home, 'Welcome', [A])
    putInLibrary(home, 'Sermon', [B])
    const app = await present(home, ['welc', 'serm'])
    const files = () => ['Welcome', 'Sermon'].map((name) => readFileSync(fileOf(home, name), 'utf8'))
    const before = files()
    for (const name of ['Ada Lovelace', 'Grace Hopper']) {
      await press(app, 'Add overlay…')
      await within(patience, () => app.has('New slide from template'))
      await app.type(name)
      await press(app, 'Create')
      await within(patience, () => app.has(`${name} overlay`))
    }
    await app.tile(1)
    await shows(app, A)
    await press(app, 'Ada Lovelace overlay')
    await within(patience, async () => !(await inkOnlyIn(app.display(2), A)))
    await keepPicture(app, 'console-overlays')
    await press(app, 'Sermon', 'Next')
    await within(
      patience,
      async () => (await app.display(2)).brightness(B) > 0 && (await app.display(2)).brightness(A) < 1,
    )
    expect(await inkOnlyIn(app.display(2), B)).toBe(false)
    await press(app, 'Clear Overlays')
    await shows(app, B)
    expect(files()).toEqual(before)
    expect(app.json<HeskFile>('**/Library/files/Overlay Library.hesk').slides).toHaveLength(2)

    await press(app, 'Clear all', 'Add button', 'Action', 'Show an overlay of its own', 'Choose its kind and words…')
    await within(patience, () => app.has('New slide from template'))
    await app.type('Alan Turing')
    await press(app, 'Create', 'Show for', '20s', 'Design…')
    await within(patience, () => app.has('Designing Button'))
    await keepPicture(app, 'console-design')
    await press(app, 'Done')
    // The design has a layer of that name.
    await within(patience, async () => !(await app.has('Designing Button')) && (await app.has('Add overlay…')))
    await press(app, 'Alan Turing')
    await within(patience, async () => !(await black(app.display(2))))
    await keepPicture(app, 'console-designed')
    await within(patience, () => black(app.display(2)))
  },
)

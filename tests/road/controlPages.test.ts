import { expect, it } from 'vitest'
import { black, emptyFolder, keepPicture, putInLibrary, sleep, within } from './driver/index.ts'
import { A, B, patience, present, press, reads, restart, shows } from './driver/showControl.ts'

it(
  'runs a macro from a button and its key, counts down on the stage, and keeps a page of its own',
  { timeout: 600_000 },
  async () => {
    const home = emptyFolder()
    putInLibrary(home, 'Welcome', [A, B])
    let app = await present(home, ['welc'])
    await press(app, 'Add timer', 'Close timers', 'Macros', 'New macro')
    await app.type('Begin')
    await press(
      app,
      'Choose action...',
      'Clear',
      'What',
      'All',
      'Add action',
      'Choose action...',
      'Wait',
      'Add action',
      'Choose action...',
      'Timer',
    )
    await keepPicture(app, 'console-macros')
    await press(app, 'Save', 'Add button', 'Action', 'Run a macro', 'Macro', 'Begin', 'Key')
    await app.key('g')
    await keepPicture(app, 'console-button')
    await press(app, 'Save')
    await within(patience, async () => !(await app.has('New Button')))
    await app.tile(1)
    await shows(app, A)
    await app.key('g')
    await within(patience, () => black(app.display(2)))
    await reads(app, /04:5\d/)

    await press(app, 'Outputs', 'Formats, themes and more screens…', 'Add renderer', 'Confidence Monitor', 'List view')
    await press(app, 'Add output to Confidence Monitor', 'Display 3', 'Close outputs', 'Outputs', 'Display 3')
    await app.key('Escape')
    await within(patience, () => app.covers(3))
    await app.tile(1)
    await shows(app, A)
    await sleep(1500)
    const [room, stage] = [await app.display(2), await app.display(3)]
    await within(patience, async () => (await app.display(3)).difference(stage) > 0)
    expect((await app.display(2)).difference(room)).toBe(0)

    await press(app, 'Add page')
    await app.type('Desk')
    await app.key('Enter')
    await press(
      app,
      'Page options',
      'Edit Layout',
      'Split side by side',
      'Add a widget here',
      'Add Text',
      'Insert a live value…',
    )
    await app.type('primary time')
    await press(app, 'Timers > Primary timer — Time', 'Add Widget', 'Add Button', 'Choose action...', 'Next slide')
    await keepPicture(app, 'console-layout')
    await press(app, 'Save')
    await within(patience, () => app.has('Page options').then(async (has) => has && !(await app.has('Add Widget'))))
    app = await restart(app, home)
    await press(app, 'Button')
    await shows(app, A)
    await within(patience, async () =>
      /^0[0-4]:\d\d$/.test(await app.run<string>(`document.querySelector('section[aria-label=Text]').innerText`)),
    )
    await app.resize(1024, 600)
    await keepPicture(app, 'console-page')
    await press(app, 'Console')
    await keepPicture(app, 'console-small')
  },
)

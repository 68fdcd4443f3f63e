import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createConnection } from 'node:net'
import { basename, join } from 'node:path'
import { expect, it } from 'vitest'
import { addressFor } from '../../host/shell/singleInstance.ts'
import { emptyFolder, sleep, start, within, type Program } from './driver/index.ts'

const ask = (app: Program, script: string) => app.run(`(async () => { ${script} })()`)
/** A file that lies in no project comes into the library, or into the open project while there is no library yet. */
const hasArrived = (app: Program, path: string) => app.json<object>(`**/files/${basename(path)}`) !== null
const presentation = { heskVersion: 1, type: 'presentation', languages: ['en'], formats: ['hd'], slides: [] }

it('opens the files of this launch, of later ones and of its own menu, and saves before it ends', async () => {
  const home = emptyFolder()
  const [first, second, third, saved] = ['first.hesk', 'second.hesk', 'third.hesk', 'saved'].map((name) =>
    join(home, 'Show', name),
  )
  mkdirSync(join(home, 'Show'))
  for (const file of [first!, second!, third!]) writeFileSync(file, JSON.stringify(presentation))

  const app = await start({ home, open: [first!] })
  await within(40, () => hasArrived(app, first!))
  expect(await app.startAgain([second!])).toMatchObject({ code: 0 })
  await within(40, () => hasArrived(app, second!))

  await app.key('Mod+O')
  const question = await app.question()
  await question.type(third!)
  await question.press('Open')
  await within(40, () => hasArrived(app, third!))

  const many = Array.from({ length: 10 }, (_, index) => join(home, 'Show', `n${index}.hesk`))
  for (const file of many) writeFileSync(file, JSON.stringify(presentation))
  const key = readFileSync(join(home, '.config/hesk-editor/instance.key'), 'utf8')
  for (const file of many) {
    createConnection(addressFor(join(home, '.config/hesk-editor'))).end(
      JSON.stringify({ key, argv: [file], cwd: home }),
    )
    await sleep(40)
  }
  await within(90, () => many.every((file) => hasArrived(app, file)))

  // Slow enough for a second press on the close button.
  const save = `await new Promise((done) => setTimeout(done, 1000))
    await desktopAPI.fs.writeFile(${JSON.stringify(saved)}, new TextEncoder().encode('the last word'))`
  await ask(app, `globalThis.__heskFlushBeforeQuit = async () => { ${save} }`)
  const title = (await app.windows())[0]!.title
  await app.closeByHand(title)
  await app.quit()
  expect(readFileSync(saved!, 'utf8')).toBe('the last word')
  expect(await app.processesLeft()).toEqual([])
})

it('ends though the page never says that it has saved', async () => {
  const app = await start({ home: emptyFolder() })
  await ask(app, 'globalThis.__heskFlushBeforeQuit = () => new Promise(() => {})')
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

it('ends though its browser goes while the closed window still saves', async () => {
  const home = emptyFolder()
  const app = await start({ home })
  await ask(app, 'globalThis.__heskFlushBeforeQuit = () => new Promise(() => {})')
  await app.closeByHand((await app.windows())[0]!.title)
  const browser = Number(execFileSync('pgrep', ['--oldest', '--full', `user-data-dir=${home}`], { encoding: 'utf8' }))
  process.kill(browser, 'SIGKILL')
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

it('turns the outputs on, and ends, though the last project lies on a drive that never answers', async () => {
  const machine = { home: emptyFolder(), displays: ['1920x1080', '1280x720'], outputResolution: 1 / 3 }
  const app = await start(machine)
  await app.press('Present')
  await within(40, () => app.has('Clear all'))
  await app.press('Outputs')
  await app.press('Display 2')
  const wasSaved = () => JSON.stringify(app.json('**/presenting.json')).includes('"armedIntent":true')
  await within(40, async () => wasSaved() && (await app.covers(2)))
  await app.quit()
  // A pipe that nobody writes to answers as such a drive does.
  const manifest = join(machine.home, 'Documents/Hesk Editor/Projects/Untitled/project.hesk')
  rmSync(manifest)
  execFileSync('mkfifo', [manifest])

  const next = await start(machine)
  await within(30, () => next.covers(2))
  await next.quit()
  expect(await next.processesLeft()).toEqual([])
})

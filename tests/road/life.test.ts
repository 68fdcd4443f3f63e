import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { emptyFolder, start, within, type Program } from './driver/index.ts'

const ask = (app: Program, script: string) => app.run(`(async () => { ${script} })()`)
const openedFiles = (app: Program) => app.run<string[]>('(globalThis.opened ?? []).map(({ filePath }) => filePath)')

it('opens the files of this launch, of later ones and of its own menu, and saves before it ends', async () => {
  const home = emptyFolder()
  const [first, second, third, saved] = ['first.hesk', 'second.hesk', 'third.hesk', 'saved'].map((name) =>
    join(home, 'Show', name),
  )
  mkdirSync(join(home, 'Show'))
  for (const file of [first!, second!, third!]) writeFileSync(file, '{}')

  const app = await start({ home, open: [first!] })
  const listen = 'desktopAPI.onOpenHeskFile((file) => (globalThis.opened ??= []).push(file))'
  await ask(app, listen)
  await within(5, async () => (await openedFiles(app)).includes(first!))
  expect(await app.startAgain([second!])).toMatchObject({ code: 0 })
  await within(5, async () => (await openedFiles(app)).includes(second!))

  await app.key('Mod+O')
  const question = await app.question()
  await question.type(third!)
  await question.press('Open')
  await within(5, async () => (await openedFiles(app)).includes(third!))

  // The browser's own menu is only for texts.
  const rightClick = `const field = document.body.appendChild(document.createElement('input'))
    const showsMenu = (on) => on.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
    return [document.body, field].map(showsMenu)`
  expect(await ask(app, rightClick)).toEqual([false, true])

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

import { execFileSync, spawn, type ChildProcess } from 'node:child_process'
import { once as happens } from 'node:events'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { findProgram } from '../../scripts/findPrograms.mjs'
import type { ChromiumShell } from '../../host/shell/chromiumShell.ts'
import { once, openPage, startShell, until } from './program.ts'

const programs = ['Xvfb', 'openbox', 'xdotool'].map((name) => findProgram([name]))

/** The same layer with real windows, where the machine can lend a screen that nobody sees. */
describe.skipIf(programs.includes(null))('under a window manager', () => {
  const surroundings = { ...process.env }
  const helpers: ChildProcess[] = []
  const before = process.env.DISPLAY
  let shell: ChromiumShell

  const xdotool = (...values: string[]) => {
    try {
      return execFileSync('xdotool', values, { encoding: 'utf8', env: surroundings, stdio: 'pipe' }).trim()
    } catch {
      // It ends so when it finds no window.
      return ''
    }
  }
  const visible = (title: string) =>
    xdotool('search', '--onlyvisible', '--name', title).split('\n').filter(Boolean).length

  beforeAll(async () => {
    // It takes a number that is free: other tests have screens too.
    const screen = spawn('Xvfb', ['-screen', '0', '1280x800x24', '-displayfd', '3'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    })
    helpers.push(screen)
    const display = `:${String(await happens(screen.stdio[3]!, 'data')).trim()}`
    surroundings.DISPLAY = display
    helpers.push(spawn('openbox', { env: surroundings, stdio: 'ignore' }))
    process.env.DISPLAY = display
    shell = await startShell(
      { editor: '<title>Editor window</title>', output: '<title>Output window</title>' },
      { headless: undefined, extraFlags: ['--use-angle=swiftshader', '--enable-unsafe-swiftshader'] },
    )
  })
  afterAll(async () => {
    await shell?.end()
    if (before === undefined) delete process.env.DISPLAY
    else process.env.DISPLAY = before
    for (const helper of helpers.toReversed()) helper.kill()
  })

  test('a hidden window draws unseen, and comes back where it was', async () => {
    expect(shell.headless).toBe(false)
    const bounds = { x: 200, y: 120, width: 600, height: 400 }
    const win = await openPage(shell, 'editor', { show: false, bounds })
    expect(await win.state()).toBe('hidden')
    expect(visible('Editor window')).toBe(0)
    const drawnWidth = 'new Promise((resolve) => requestAnimationFrame(() => resolve(innerWidth)))'
    await expect.poll(() => win.run(drawnWidth)).toBe(600)
    await win.show()
    await until(() => visible('Editor window') === 1, 'the window')
    await until(async () => JSON.stringify(await win.bounds()) === JSON.stringify(bounds), 'its old place')
    await until(() => win.run('document.hasFocus()'), 'the focus')
    await win.hide()
    await until(() => visible('Editor window') === 0, 'the window to go')
  })

  test('an output fills its display without taking the focus, and Alt+F4 is a question', async () => {
    const editor = await openPage(shell, 'editor')
    await until(() => editor.run('document.hasFocus()'), 'the focus')
    const output = await openPage(shell, 'output', { show: false, frame: false, onTop: true })
    const [first] = await shell.displays()
    await output.fullScreen(first!)
    await output.show({ focus: false })
    await until(async () => String(await output.run('[innerWidth, innerHeight]')) === '1280,800', 'the whole display')
    await until(() => editor.run('document.hasFocus()'), 'the focus to be back')

    let asked = 0
    editor.on('close', () => ++asked > 1)
    const closed = once(editor, 'closed')
    xdotool('key', 'alt+F4')
    await until(() => asked === 1, 'the question')
    expect(editor.destroyed).toBe(false)
    xdotool('key', 'alt+F4')
    await closed
  })

  test('a global shortcut works while no window has the focus, until it is given back', async () => {
    let pressed = 0
    const keys = 'CommandOrControl+Shift+F9'
    expect(await shell.shortcuts.add(keys, () => pressed++)).toBe(true)
    xdotool('key', 'ctrl+shift+F9')
    await until(() => pressed === 1, 'the shortcut')
    shell.shortcuts.remove(keys)
    xdotool('key', 'ctrl+shift+F9')
    await new Promise((resolve) => setTimeout(resolve, 100))
    expect(pressed).toBe(1)
  })
})

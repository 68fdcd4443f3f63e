import { execFileSync } from 'node:child_process'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ChromiumShell } from '../../host/shell/chromiumShell.ts'
import { openPage, startOutside, startShell, temporaryFolder, until } from './program.ts'

let shell: ChromiumShell
let outside: string
let folder: string

beforeAll(async () => {
  outside = await startOutside((_request, response) => response.end('outside'))
  folder = await temporaryFolder()
  shell = await startShell({}, { userDataFolder: folder })
})
afterAll(() => shell?.end())

const stateOf = (name: string) => `navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`
const statesOf = (names: string[]) => `Promise.all([${names.map(stateOf).join()}])`

test('permissions are given by origin', async () => {
  const names = ['camera', 'microphone', 'clipboard-read', 'window-management', 'midi', 'local-fonts']
  const own = await openPage(shell, 'page')
  const stranger = await openPage(shell, outside, { trust: 'outside' })
  expect(await own.run(statesOf(names))).toEqual(names.map(() => 'granted'))
  expect(await stranger.run(statesOf(names))).toEqual(['denied', 'denied', 'denied', 'denied', 'granted', 'granted'])
  await shell.permit(shell.ownOrigin, 'camera', 'denied')
  expect(await own.run(stateOf('camera'))).toBe('denied')
  await shell.permit(shell.ownOrigin, 'camera', 'granted')
})

test('cookies of an outside service and the stored data can be cleared, and the program still works', async () => {
  const stranger = await openPage(shell, outside, { trust: 'outside' })
  const own = await openPage(shell, 'page')
  await stranger.run(`void (document.cookie = 'signed=in;max-age=999')`)
  expect(await shell.cookies.list('127.0.0.1')).toMatchObject([{ name: 'signed' }])
  await shell.cookies.clear(['127.0.0.1'])
  expect(await stranger.run('document.cookie')).toBe('')

  await own.run(`localStorage.setItem('a', 'b')`)
  await shell.clearOwnStorage()
  expect(await own.run(`localStorage.length`)).toBe(0)
  expect(await own.run(`fetch('page').then(({ status }) => status)`)).toBe(200)
})

test('keys that the browser would take for itself reach the page as nobody’s', async () => {
  const win = await openPage(shell, 'page')
  await win.run(`void addEventListener('keydown', (event) => {
    if (event.code === 'KeyN') event.preventDefault()
    document.title = event.code + event.defaultPrevented
  })`)
  const press = (code: string, modifiers: number) =>
    shell.control('Input.dispatchKeyEvent', { type: 'rawKeyDown', code, key: code.at(-1)!.toLowerCase(), modifiers })
  for (const [code, modifiers, title] of [
    ['KeyW', 2, 'KeyWfalse'],
    ['KeyN', 2, 'KeyNtrue'],
    ['KeyT', 10, 'KeyTfalse'],
  ] as const) {
    await press(code, modifiers)
    await until(async () => (await win.run('document.title')) === title, title)
  }
  expect(shell.windows()).toHaveLength(1)
})

test('the graphics process may be lost more than once', async () => {
  const win = await openPage(shell, 'page')
  await win.run(`void (() => {
    const canvas = document.body.appendChild(document.createElement('canvas'))
    globalThis.drawing = canvas.getContext('webgl')
    canvas.addEventListener('webglcontextlost', (event) => event.preventDefault())
  })()`)
  let lost = 0
  const off = shell.on('gpuLost', () => lost++)
  for (const round of [1, 2]) {
    const processes = execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' }).split('\n')
    const graphics = processes.find((line) => line.includes('--type=gpu-process') && line.includes(folder))
    process.kill(parseInt(graphics!), 'SIGKILL')
    await until(() => lost >= round, `loss ${round}`)
    await until(() => win.run('!drawing.isContextLost()'), 'the canvas to come back')
    // The shell's own canvas, which notices the next loss, takes a moment longer.
    await new Promise((resolve) => setTimeout(resolve, 1000))
  }
  off()
})

test('a page learns where a picked file lies', async () => {
  const file = join(await temporaryFolder(), 'a picture.png')
  await writeFile(file, 'x')
  const win = await openPage(shell, 'page')
  await win.run(`void (document.body.innerHTML = '<input type=file>')`)
  const { root } = (await shell.control('DOM.getDocument')) as { root: { nodeId: number } }
  const found = await shell.control('DOM.querySelector', { nodeId: root.nodeId, selector: 'input' })
  await shell.control('DOM.setFileInputFiles', { files: [file], ...(found as object) })
  expect(await win.run(`host.pathOf(document.querySelector('input').files[0])`)).toBe(file)
  expect(await win.run(`host.pathOf(new File(['made up'], 'x'))`)).toBe(null)
})

test('without a desktop, questions and paths are answered in a window of the program', async () => {
  const file = join(folder, 'old.hesk')
  await writeFile(file, 'old')
  const press = async (button: string, text?: string, { stays = false } = {}) => {
    const script = `(() => {
      const button = Array.from(document.querySelectorAll('button')).find((one) => one.textContent === '${button}')
      if (!button) return false
      const field = document.querySelector('input')
      if (field && ${text !== undefined}) field.value = ${JSON.stringify(text ?? '')}
      return button.click(), true
    })()`
    const dialog = await until(() => shell.windows()[0], 'the question')
    await until(() => dialog.run(script).catch(() => false), button)
    if (!stays) await until(() => dialog.destroyed, 'the question to go')
  }
  const answer = shell.dialogs.ask({ message: 'Keep it?', buttons: ['Yes', 'No', 'Later'] })
  await press('Later')
  expect(await answer).toBe(2)

  const opened = shell.dialogs.open({ defaultPath: folder })
  await press('Open', 'missing', { stays: true })
  await until(() => shell.windows()[0]!.run(`document.body.innerText.includes('no such file')`), 'the reason')
  await press('Open', file)
  expect(await opened).toEqual([file])

  const saved = shell.dialogs.save({ title: 'Save as' })
  await press('Save', file, { stays: true })
  await press('Replace')
  expect(await saved).toBe(file)
  const closed = shell.dialogs.save({})
  await (await until(() => shell.windows()[0], 'the question')).close(true)
  expect(await closed).toBe(null)
})

test('a page that asks for files gets them from the dialog of the program', async () => {
  const pictures = ['one.PNG', 'two.jpg'].map((name) => join(folder, name))
  await Promise.all([...pictures, join(folder, 'words.txt')].map((path) => writeFile(path, 'x')))
  const win = await openPage(shell, 'page')
  // On no page and held by nobody, as the editor's own fields are.
  const ask = () =>
    win.run(`void (() => {
      globalThis.got = null
      const field = Object.assign(document.createElement('input'), { type: 'file', multiple: true, accept: 'image/*' })
      field.addEventListener('change', async () => (got = await Promise.all(Array.from(field.files, host.pathOf))))
      field.addEventListener('cancel', () => (got = 'nothing'))
      field.click()
    })()`)
  const inDialog = (script: string) =>
    until(async () => {
      const dialog = shell.windows().find((one) => one !== win)
      return dialog?.run(`(() => { ${script} })()`).catch(() => false)
    }, script)
  const press = (key: string) =>
    `document.querySelector('input').dispatchEvent(new KeyboardEvent('keydown', { key: '${key}', bubbles: true }))`

  await ask()
  await inDialog(`return ${press('Escape')}`)
  expect(await until(() => win.run('got'), 'the answer')).toBe('nothing')

  await ask()
  await inDialog(`document.querySelector('input').value = ${JSON.stringify(folder)}; return ${press('Enter')}`)
  const names = `Array.from(document.querySelectorAll('li:not(.folder)'), (row) => row.ariaLabel).join()`
  await inDialog(`return ${names} === 'one.PNG,two.jpg'`)
  await inDialog(`for (const row of document.querySelectorAll('li:not(.folder)'))
    row.dispatchEvent(new MouseEvent('mousedown', { ctrlKey: true }))
    return ${press('Enter')}`)
  expect(await until(() => win.run('got'), 'the files')).toEqual(pictures)
})

test('one own window shows the live picture of another', async () => {
  const shown = await openPage(shell, 'page', { bounds: { width: 640, height: 360 } })
  await shown.run(`void (document.body.style.background = 'rgb(0, 128, 255)')`)
  const win = await openPage(shell, 'page')
  const source = await shown.captureSource(win)
  const colour = await win.run(`(async () => {
    const mandatory = { chromeMediaSource: 'tab', chromeMediaSourceId: '${source}', maxWidth: 640, maxHeight: 360 }
    const stream = await navigator.mediaDevices.getUserMedia({ video: { mandatory } })
    const video = document.createElement('video')
    Object.assign(video, { srcObject: stream, muted: true })
    await video.play()
    const canvas = new OffscreenCanvas(8, 8), context = canvas.getContext('2d')
    context.drawImage(video, 0, 0, 8, 8)
    for (const track of stream.getTracks()) track.stop()
    return Array.from(context.getImageData(4, 4, 1, 1).data)
  })()`)
  const [red, green, blue] = colour as [number, number, number]
  expect([red < 20, Math.abs(green - 128) < 20, blue > 235]).toEqual([true, true, true])
})

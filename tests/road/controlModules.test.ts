import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { resolve } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import type { HeskFile } from '../../src/model/records.ts'
import { black, emptyFolder, inkOnlyIn, keepPicture, putInLibrary, sleep, within, writeJson } from './driver/index.ts'
import { A, B, fileOf, fill, patience, present, press, reads, restart, shows } from './driver/showControl.ts'

it("shows a module's answer on air, and takes a slide for another program", { timeout: 600_000 }, async () => {
  const desk = createServer((socket) => socket.on('data', (text) => socket.end(text)).on('error', () => {}))
  await once(desk.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void desk.close())
  const home = emptyFolder()
  putInLibrary(home, 'Welcome', [A, B])
  const file = JSON.parse(readFileSync(fileOf(home, 'Welcome'), 'utf8')) as HeskFile
  const dataBinding = { enabled: true, source: 'variable', template: '{module-echo.answer}', hideWhenEmpty: true }
  Object.assign(Object.values(file.slides[0]!.variants)[0]!.layers[0]!.text!, { dataBinding })
  writeJson(fileOf(home, 'Welcome'), file)
  const env = { HESK_MODULE_FOLDERS: resolve('tests/services/echoModule') }
  let app = await present(home, ['welc'], env)
  await app.key('Mod+,')
  await press(app, 'Control Modules', 'Add connection', 'Echo Desk 1.0.0')
  await fill(app, 'Port', String((desk.address() as AddressInfo).port))
  await keepPicture(app, 'console-module')
  await press(app, 'Save')
  await reads(app, /Connected/)
  await keepPicture(app, 'console-modules')
  await press(app, 'Control API')
  await within(patience, () => app.run(`document.querySelector('[role=switch][aria-label*=API]').click() ?? true`))
  await reads(app, /Listening/)
  await keepPicture(app, 'console-api')
  await app.key('Escape')
  await press(app, 'Add button', 'Action', 'Another action', 'Choose action...', 'Send a text')
  await fill(app, 'Text', 'MMMM')
  await press(app, 'Save')
  await within(patience, () => app.has('Echo Desk: Send a text'))

  app = await restart(app, home, env)
  await within(patience, async () => (await app.count('ovc-slide-tile')) === 2)
  // On a machine that was busy elsewhere one press right after the start was lost.
  await within(patience, () => app.tile(1).then(() => app.has('ON AIR')))
  await sleep(1000)
  expect(await black(app.display(2))).toBe(true)
  await press(app, 'Echo Desk: Send a text')
  await shows(app, A)

  const { port, token } = await app.run<{ port: number; token: string }>('desktopAPI.controlApi.status()')
  const busId = await app.run<string>('__editorStore.getState().ovcWorkspace.buses[0].id')
  const post = async (route: string, body: object, key = token) => {
    const init = { method: 'POST', body: JSON.stringify(body), headers: { 'X-Hesk-Local-Token': key } }
    return (await fetch(`http://127.0.0.1:${port}/control/${route}`, init)).status
  }
  const scene = { busId, sceneRef: { projectId: 'library', fileId: 'Welcome', slideId: 'Welcome 1' } }
  expect([await post('take', scene, 'guess'), await post('preview', { busId }), await post('preview', scene)]).toEqual([
    401, 400, 200,
  ])
  expect(await inkOnlyIn(app.display(2), A)).toBe(true)
  await post('take', { busId })
  await shows(app, B)
})

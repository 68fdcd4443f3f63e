import { execFileSync } from 'node:child_process'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { addBlankSlide, emptyFolder, openNewFile, start, within } from './driver/index.ts'

function makeMedia(name: string, colour: string, ...options: string[]): string {
  const path = join(emptyFolder(), name)
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', `color=${colour}:size=1280x720:rate=5`, ...options, path])
  return path
}

/** It takes every call and answers none. */
async function startHangingService() {
  const service = { address: '', calls: 0, ended: 0 }
  const server = createServer((_request, response) => {
    service.calls++
    response.once('close', () => service.ended++)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => (server.closeAllConnections(), void server.close()))
  return Object.assign(service, { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}` })
}

it('shows a picture and a clip while twenty outside calls hang', { timeout: 600_000 }, async () => {
  const app = await start({ home: emptyFolder(), displays: ['1920x1080', '1280x720'], outputResolution: 1 / 3 })
  await openNewFile(app, 'Media')
  const isStored = (name: string) => JSON.stringify(app.json('**/files/Media.hesk')).includes(name)
  await app.dropFiles([makeMedia('red.png', 'red', '-frames:v', '1')], [700, 500])
  await within(30, () => isStored('red.png'))
  await addBlankSlide(app)
  await app.dropFiles([makeMedia('green.webm', 'lime', '-t', '30', '-c:v', 'libvpx')], [700, 500])
  await within(30, () => isStored('green.webm'))
  await app.press('Present')
  await within(30, async () => (await app.count('ovc-slide-tile')) === 2)
  await app.press('Outputs')

  const services = await Promise.all([1, 2, 3, 4].map(startHangingService))
  for (const { address } of services)
    await app.run(`{
      for (const number of [1, 2, 3]) void fetch('${address}/call' + number).catch(() => {})
      for (const number of [1, 2]) document.head.appendChild(new Image()).src = '${address}/picture' + number
    }`)
  await within(30, () => services.every(({ calls }) => calls === 5))

  await app.press('Display 2')
  await within(30, () => app.covers(2))
  const middle = async () => (await app.display(2)).at(640, 360)
  await app.tile(1)
  await within(30, async () => (await middle())[0] > 200)
  await app.tile(2)
  await within(30, async () => (await middle())[1] > 200)
  expect(services.map(({ ended }) => ended)).toEqual([0, 0, 0, 0])
})

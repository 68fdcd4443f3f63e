import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import { emptyFolder, start } from './driver/index.ts'

const size = { width: 320, height: 180 }

/** A slide that is red but for the words that a request fills in. */
function writeDeck(folder: string): string {
  const words = createTextLayer(10, 40, 'Welcome')
  const text = { ...words.text, fontSize: 60, dataBinding: { enabled: true, template: '{api.title}' } }
  const layers = [
    { ...createShapeLayer(0, 0, 'rect', [], '#ff0000'), ...size, id: 'ground', zIndex: 0 },
    { ...words, text, id: 'words', width: 300, height: 100, zIndex: 1 },
  ]
  const slide = {
    id: 's',
    designRole: 'title',
    primaryLanguage: 'en',
    primaryFormatId: 'hd',
    variants: { 'en.hd.main': { canvasSize: size, layers } },
  }
  mkdirSync(join(folder, 'files'), { recursive: true })
  writeFileSync(join(folder, 'project.hesk'), '{"type":"project","files":[]}')
  const path = join(folder, 'files/Deck.hesk')
  writeFileSync(path, JSON.stringify({ heskVersion: 1, id: 'f', name: 'Deck', slides: [slide] }))
  return path
}

test('another program on this machine fills in a design and gets its picture', async () => {
  const home = emptyFolder()
  const file = writeDeck(join(home, 'Documents/Show'))
  const app = await start({ home })
  const { port, token } = await app.run<{ port: number; token: string }>('desktopAPI.renderApi.start()')
  const address = `http://127.0.0.1:${port}/v1`
  const headers = { 'X-Hesk-Local-Token': token, Accept: 'image/png' }
  const fields = await fetch(`${address}/fields?file=${encodeURIComponent(file)}`, { headers })
  expect(await fields.json()).toEqual({
    file,
    fields: [{ name: 'title', type: 'text', roles: ['title'], fallback: 'Welcome' }],
  })

  const render = async (title: string) => {
    const body = JSON.stringify({ file, role: 'title', fields: { title }, output: size })
    const answer = await fetch(`${address}/render`, { method: 'POST', headers, body })
    if (!answer.ok) throw new Error(await answer.text())
    const png = sharp(await answer.bytes())
    const { width, height } = await png.metadata()
    expect({ width, height }).toEqual(size)
    const pixels = await png.removeAlpha().raw().toBuffer()
    let red = 0
    for (let at = 0; at < pixels.length; at += 3) if (pixels[at]! > 250 && pixels[at + 1]! < 5) red++
    return red / (size.width * size.height)
  }
  const [long, short, none] = [await render('MMMMMMM'), await render('I'), await render('')]
  expect(none).toBe(1)
  expect(short).toBeLessThan(1)
  expect(long).toBeLessThan(short - 0.05)
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

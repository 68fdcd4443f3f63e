import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { answerAssetRequest } from '../assetProtocol.ts'
import { sha256File } from '../files/sha256File.ts'
import { registerAssetHandlers } from '../ipc/assetHandlers.ts'
import { joinPageAndHost } from '../ipc/joinPageAndHost.ts'
import { registerProjectHandlers } from '../ipc/projectHandlers.ts'
import { measure } from './measure.ts'

/** Run with `tsx`. */
const GB = 1024 ** 3
const SIZE = 3 * GB
const folder = mkdtempSync(join(tmpdir(), 'hesk-bench-'))
const video = join(folder, 'long.mp4')
const { page, router } = joinPageAndHost()
registerAssetHandlers({ router })
registerProjectHandlers({ router })

async function readRange(start: number, length: number): Promise<void> {
  const headers = { range: `bytes=${start}-${start + length - 1}` }
  const request = { method: 'GET', path: video.slice(1), query: '', headers, body: (async function* () {})() }
  const answer = await answerAssetRequest(request, { servable: () => [folder], dead: () => [] })
  let read = 0
  for await (const chunk of answer.body as AsyncIterable<Uint8Array>) read += chunk.byteLength
  if (read !== length) throw new Error(`Read ${read} of ${length} bytes`)
}

try {
  writeFileSync(video, 'video')
  truncateSync(video, SIZE)
  await sha256File(video)
  await measure('hash 3 GB', SIZE, () => sha256File(video))
  await measure('import 3 GB', SIZE, () => page.asset.import(video, folder))
  await measure('import it again (compares)', SIZE, () => page.asset.import(video, folder))
  await measure('read 3 GB through the media scheme', SIZE, () => readRange(0, SIZE))
  await measure('200 seeks of 1 MB, 8 at once', 200 * 1e6, async () => {
    const seek = async () => {
      for (let count = 0; count < 25; count++) await readRange(Math.floor(Math.random() * (SIZE - 1e6)), 1e6)
    }
    await Promise.all(Array.from({ length: 8 }, seek))
  })
  const text = { type: 'text', attrs: { size: null, colour: '#fff' }, text: 'Amazing grace, how sweet the sound' }
  const layers = Array.from({ length: 40 }, (_, x) => ({ id: `layer-${x}`, x, y: 0, masks: [], text: [text, text] }))
  const slides = Array.from({ length: 100 }, (_, id) => ({ id, variants: { 'en.hd.main': { layers } } }))
  const size = JSON.stringify({ slides }, null, 2).length
  await measure('20 saves of 4,000 layers', 20 * size, async () => {
    for (let count = 0; count < 20; count++) await page.heskfile.write(join(folder, 'a.hesk'), { slides })
  })
} finally {
  rmSync(folder, { recursive: true, force: true })
}

import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import koffi from 'koffi'
import { expect, it, onTestFinished } from 'vitest'
import { fourCCs } from '../../bridge/pixelFormats.ts'
import { findProgram } from '../../scripts/findPrograms.mjs'
import { openNdiRuntime } from './ndiRuntime.ts'

const compiler = findProgram(['cc', 'gcc', 'clang'])

function compileStandIn(): string {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-ndi-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const library = join(folder, 'runtime.so')
  execFileSync(compiler!, ['-shared', '-fPIC', '-o', library, join(import.meta.dirname, 'standInRuntime.c')])
  return library
}

it.skipIf(!compiler)('sends, finds and receives through a native runtime, and ends what it began', async () => {
  const path = compileStandIn()
  const library = koffi.load(path)
  const report = library.func('standIn_report', 'str', []) as () => string
  const ndi = await openNdiRuntime(['/nowhere/libndi.so', path])

  await expect(ndi.createSender('refused')).rejects.toThrow('could not open a sender named "refused"')
  const [sender, finder] = [await ndi.createSender('Slides'), await ndi.createFinder()]
  const pixels = Uint8Array.from({ length: 3 * 2 * 4 }, (_, at) => at)
  const picture = { xres: 3, yres: 2, fourCC: fourCCs.BGRA, lineStrideBytes: 12, data: pixels }
  await sender.video({ ...picture, frameRateN: 59_940, frameRateD: 1000, pictureAspectRatio: 1.5 })
  expect(report()).toBe('DESK (Slides) 3x2 BGRA 59940/1000 1.500 1 1 1')
  const data = new Uint8Array(Float32Array.of(0, 0.25, 0, 0.75).buffer)
  await sender.audio({ sampleRate: 48_000, noChannels: 2, noSamples: 2, channelStrideBytes: 8, data })
  expect(report()).toBe('DESK (Slides) 48000 2 2 FLTp 1 0.75')

  const sources = finder.sources()
  expect(sources).toEqual([
    { name: 'OTHER (Camera)', urlAddress: '10.0.0.2:5961' },
    { name: 'DESK (Slides)', urlAddress: '' },
  ])
  const receiver = await ndi.createReceiver(sources[0]!, 'Hesk Editor')
  expect(report()).toBe('OTHER (Camera) 10.0.0.2:5961 Hesk Editor 1 100 0')
  expect(await receiver.video(1000)).toEqual(picture)
  await expect(receiver.video(1)).rejects.toThrow('No picture came in time')

  // The runtime ends the whole program when something is destroyed while it works.
  const [lastFrame, lastLook] = [
    sender.video({ ...picture, frameRateN: 1, frameRateD: 1, pictureAspectRatio: 1 }),
    receiver.video(100),
  ]
  finder.destroy()
  await Promise.all([sender.destroy(), receiver.destroy(), lastFrame, lastLook.catch(() => {})])
  await expect(sender.video({ ...picture, frameRateN: 1, frameRateD: 1, pictureAspectRatio: 1 })).rejects.toThrow(
    'closed',
  )
  expect(library.func('standIn_leftOver', 'int', [])()).toBe(0)
})

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import x11 from 'x11'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createScreenCapture } from '../../host/liveInputs/screenCapture.ts'
import type { Picture } from '../../host/orvane/frameDistributor.ts'
import { findProgram } from '../../scripts/findPrograms.mjs'

const patience = { timeout: 40_000, interval: 200 }
const isLacking = ['Xvfb', 'openbox', 'ffmpeg'].some((name) => !findProgram([name]))

test.skipIf(isLacking)(
  'lists a window with its picture, and follows it until it closes',
  { timeout: 120_000 },
  async () => {
    const screen = spawn('Xvfb', ['-screen', '0', '640x480x24', '-displayfd', '3'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    })
    vi.stubEnv('DISPLAY', `:${String(await once(screen.stdio[3]!, 'data')).trim()}`)
    const client = await new Promise<Parameters<Parameters<typeof x11.createClient>[0]>[1]>((resolve) =>
      x11.createClient((_error, display) => resolve(display)),
    )
    const manager = spawn('openbox', { stdio: 'ignore' })
    onTestFinished(() => {
      for (const helper of [manager, screen]) helper.kill()
      vi.unstubAllEnvs()
    })
    const other = client.client
    other.on('error', () => {})
    const window = other.AllocID()
    const [nameAtom, textAtom] = [39, 31]
    other.CreateWindow(window, client.screen[0]!.root, 20, 20, 200, 100, 0, 0, 1, 0, { backgroundPixel: 0x2040c0 })
    other.ChangeProperty(0, window, nameAtom, textAtom, 8, Buffer.from('Lyrics'))

    const bounds = { x: 0, y: 0, width: 640, height: 480 }
    const display = { id: '1', label: '', bounds, workArea: bounds, scale: 1, primary: true, internal: false }
    const { listSources, start } = createScreenCapture({ headless: false, displays: async () => [display] })
    const thumbnailDataUrl = expect.stringMatching(/^data:image\/png;base64,.{50}/) as string
    await vi.waitFor(async () => {
      other.MapWindow(window)
      expect(await listSources(160)).toEqual([
        { id: 'screen:1', name: 'Screen 1', isScreen: true, thumbnailDataUrl },
        { id: `window:${window}`, name: 'Lyrics', isScreen: false, thumbnailDataUrl },
      ])
    }, patience)

    const sink = { frame: vi.fn<(picture: Picture) => void>(), state: vi.fn<(state: string) => void>() }
    onTestFinished(start(`window:${window}`, sink))
    await vi.waitFor(async () => {
      const [{ width, height, buffer }] = sink.frame.mock.lastCall!
      const [red, green, blue] = await sharp(buffer).raw().toBuffer()
      expect([width, height]).toEqual([200, 100])
      for (const [seen, wanted] of [
        [red, 0x20],
        [green, 0x40],
        [blue, 0xc0],
      ])
        expect(Math.abs(seen! - wanted!)).toBeLessThan(3)
    }, patience)
    other.terminate()
    await vi.waitFor(() => expect(sink.state).toHaveBeenCalledWith('ended'), patience)
  },
)

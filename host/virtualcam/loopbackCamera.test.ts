import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { LoopbackCamera } from './loopbackCamera.ts'

it('says what to run until its device is there, and then writes into that one', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-camera-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  const program = join(folder, 'ffmpeg')
  writeFileSync(program, '#!/bin/sh\necho "$*" > "$0.values"; cat > "$0.pictures"', { mode: 0o755 })
  const plugIn = (device: string, name: string) => {
    mkdirSync(join(folder, 'devices', device), { recursive: true })
    writeFileSync(join(folder, 'devices', device, 'name'), `${name}\n`)
  }
  const camera = new LoopbackCamera(join(folder, 'devices'), () => program)
  onTestFinished(() => camera.closeSink())
  plugIn('video0', 'Integrated Camera')
  expect([camera.openSink().ok, camera.extensionStatus().state]).toEqual([false, 'not-installed'])
  expect(() => camera.activateExtension()).toThrow('modprobe v4l2loopback card_label="Hesk Editor Camera"')
  plugIn('video7', 'Hesk Editor Camera')
  expect(camera.openSink()).toMatchObject({ ok: true, streamName: '/dev/video7' })
  await vi.waitFor(() => {
    camera.enqueueFrame(new Uint8Array(16).fill(9), 2, 2)
    expect([camera.extensionStatus().feeding, readFileSync(`${program}.pictures`).at(-1)]).toEqual([true, 9])
  }, 20_000)
  expect(readFileSync(`${program}.values`, 'utf8')).toContain('-pix_fmt yuv420p -f v4l2 /dev/video7')
}, 60_000)

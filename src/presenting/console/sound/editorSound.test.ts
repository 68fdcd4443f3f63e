import { beforeEach, expect, it, vi } from 'vitest'

const posted: unknown[] = []
async function startWith(requestAudioPlans: () => Promise<unknown>) {
  const postAudioPlans = async ({ mixChannelMutes }: { mixChannelMutes: boolean[] }) => {
    posted.push(mixChannelMutes)
    return { ok: true }
  }
  vi.stubGlobal('desktopAPI', { orvanePopout: { postAudioPlans, requestAudioPlans, onAudioWireStats() {} } })
  const { startEditorSound } = await import('./editorSound.ts')
  await startEditorSound({ drivesOutputs: true })
}

beforeEach(() => {
  // The engine looks for it as it loads.
  vi.stubGlobal('AudioContext', class {})
  vi.resetModules()
  posted.length = 0
})

it('keeps channels muted when its page is loaded anew', async () => {
  await startWith(async () => ({ mixChannelMutes: [false, true] }))
  expect(posted).toEqual([[false, true]])
})

it('gives the outputs their sound when the host is silent about muted channels, and mutes them once it speaks', async () => {
  let answer = (_state: unknown) => {}
  await startWith(() => new Promise((resolve) => (answer = resolve)))
  expect(posted).toEqual([[false, false]])
  answer({ mixChannelMutes: [false, true] })
  await vi.waitFor(() => expect(posted.at(-1)).toEqual([false, true]))
})

import { expect, it, vi } from 'vitest'

it('keeps channels muted when its page is loaded anew', async () => {
  // The engine looks for it as it loads.
  vi.stubGlobal('AudioContext', class {})
  const postAudioPlans = vi.fn(async () => ({ ok: true }))
  const requestAudioPlans = async () => ({ mixChannelMutes: [false, true] })
  vi.stubGlobal('desktopAPI', { orvanePopout: { postAudioPlans, requestAudioPlans, onAudioWireStats() {} } })
  const { startEditorSound } = await import('./editorSound.ts')
  await startEditorSound({ drivesOutputs: true })
  expect(postAudioPlans.mock.calls).toEqual([[expect.objectContaining({ mixChannelMutes: [false, true] })]])
})

import { open, url } from 'node:inspector'
import { floatsOf } from '../audio/ndiAudioWire.ts'
import { openWireOf } from '../audio/outputAudio.ts'
import { applyWireGain } from '../audio/sinkGain.ts'
import type { Host } from '../host.ts'
import { listRenderWindows } from '../orvane/renderWindows.ts'
import { registerAudioRelay, type AudioTestSender } from './audioRelay.ts'
import { createFrameFanOut } from './frameFanOut.ts'
import { registerGuestTestRelay } from './guestTestRelay.ts'
import { publishForAutomation } from './publish.ts'
import { createRenderWindowProbe, type ProbedWindow } from './renderWindowProbe.ts'
import { addFrameSink } from '../orvane/windowFrames.ts'

const probedWindows = (): ProbedWindow[] =>
  listRenderWindows().map((win) => ({ address: win.url, addSink: (receive) => addFrameSink(win, receive) }))

function audioSenderOf(destinationId: string): AudioTestSender | null {
  const open = openWireOf(destinationId)
  if (!open) return null
  return {
    wireGain: open.gain,
    async send(block, gain) {
      const { buffer, byteOffset, byteLength } = applyWireGain(floatsOf(block.data), gain)
      await open.wire.sendAudio({ ...block, data: new Uint8Array(buffer, byteOffset, byteLength) })
    },
  }
}

/** What a test's driver can do inside the host, and the road on which it gets there. */
export function openToDriver(host: Host): void {
  registerGuestTestRelay(host)
  publishForAutomation(host.launch, {
    __heskE2ERenderWindow: createRenderWindowProbe(probedWindows),
    __heskE2EGuestHubSpike: createFrameFanOut(host),
    __heskE2EAudioSpike: registerAudioRelay(host.router, audioSenderOf),
  })
  // Says in the log where it listens: on this machine only, under an address that nobody can guess.
  if (!url()) open(0, '127.0.0.1')
}

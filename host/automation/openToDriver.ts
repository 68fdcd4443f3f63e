import { open, url } from 'node:inspector'
import type { Host } from '../host.ts'
import { listRenderWindows } from '../orvane/renderWindows.ts'
import { registerAudioRelay } from './audioRelay.ts'
import { createFrameFanOut } from './frameFanOut.ts'
import { registerGuestTestRelay } from './guestTestRelay.ts'
import { publishForAutomation } from './publish.ts'
import { createRenderWindowProbe, type ProbedWindow } from './renderWindowProbe.ts'
import { addFrameSink } from '../orvane/windowFrames.ts'

const probedWindows = (): ProbedWindow[] =>
  listRenderWindows().map((win) => ({ address: win.url, addSink: (receive) => addFrameSink(win, receive) }))

/** What a test's driver can do inside the host, and the road on which it gets there. */
export function openToDriver(host: Host): void {
  registerGuestTestRelay(host)
  publishForAutomation(host.launch, {
    __heskE2ERenderWindow: createRenderWindowProbe(probedWindows),
    __heskE2EGuestHubSpike: createFrameFanOut(host),
    // No output takes sound yet.
    __heskE2EAudioSpike: registerAudioRelay(host.router, () => null),
  })
  // Says in the log where it listens: on this machine only, under an address that nobody can guess.
  if (!url()) open(0, '127.0.0.1')
}

import { userEvent } from 'vitest/browser'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { GuestSlotConfig } from '../../bridge/areas/liveInputs.ts'
import type { DesktopApi } from '../../bridge/contract.ts'
import { GuestCall } from '../../src/presenting/pages/guestHub/guestCall.ts'
import type { GuestChannel } from '../../src/services/liveInputs/guestChannel.ts'

const config: GuestSlotConfig = {
  sessionCode: 'ABCD',
  slot: 1,
  wsUrl: '',
  apiBaseUrl: '',
  operatorToken: '',
  channel: 'c',
  iceServers: [],
  iceTransportPolicy: 'all',
}
type Message = { type: string; sdp: string; candidate: RTCIceCandidateInit }

/** Both ends of one channel, without a service between them. */
function createChannel() {
  const takers = new Map<string, (data: unknown) => void>()
  const send = (to: string, data: unknown) => setTimeout(() => takers.get(to)?.(data))
  const hub: GuestChannel = {
    onMessage: (take) => (takers.set('hub', take), () => takers.delete('hub')),
    onSubscribed: () => () => {},
    publish: async (message) => void send('phone', message),
    close() {},
  }
  return { hub, tellHub: (data: object) => send('hub', { ...data, from: 'guest' }), onPhone: takers }
}

/** What the phone sends: one colour, and a tone. */
function recordGuest(color: string): MediaStream {
  const pen = Object.assign(document.createElement('canvas'), { width: 160, height: 90 }).getContext('2d')!
  const timer = setInterval(() => ((pen.fillStyle = color), pen.fillRect(0, 0, 160, 90)), 50)
  const context = new AudioContext()
  const tone = new OscillatorNode(context)
  const sound = new MediaStreamAudioDestinationNode(context)
  tone.connect(sound)
  tone.start()
  onTestFinished(async () => {
    clearInterval(timer)
    await context.close()
  })
  return new MediaStream([...pen.canvas.captureStream(20).getTracks(), ...sound.stream.getTracks()])
}

async function joinAsGuest({ tellHub, onPhone }: ReturnType<typeof createChannel>) {
  const phone = new RTCPeerConnection()
  onTestFinished(() => phone.close())
  const stream = recordGuest('#ff0000')
  for (const track of stream.getTracks()) phone.addTrack(track, stream)
  const shown = new MediaStream()
  phone.ontrack = ({ track }) => shown.addTrack(track)
  phone.onicecandidate = ({ candidate }) => candidate && tellHub({ type: 'ice', candidate: candidate.toJSON() })
  const early: RTCIceCandidateInit[] = []
  onPhone.set('phone', async (data) => {
    const { type, sdp, candidate } = data as Message
    if (type === 'ice') await (phone.remoteDescription ? phone.addIceCandidate(candidate) : early.push(candidate))
    if (type !== 'answer') return
    await phone.setRemoteDescription({ type, sdp })
    for (const one of early.splice(0)) await phone.addIceCandidate(one)
  })
  await phone.setLocalDescription(await phone.createOffer())
  tellHub({ type: 'offer', sdp: phone.localDescription!.sdp })
  return { phone, shown }
}

/** The colour in the middle of what a stream shows. */
function watch(stream: MediaStream) {
  const video = Object.assign(document.createElement('video'), { srcObject: stream, muted: true, autoplay: true })
  void video.play().catch(() => {})
  const pen = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
  return () => {
    pen.drawImage(video, 80, 45, 1, 1, 0, 0, 1, 1)
    return [...pen.getImageData(0, 0, 1, 1).data].map((value) => (value > 128 ? 1 : 0)).join('')
  }
}
async function paintProgram(): Promise<Uint8Array> {
  const pen = new OffscreenCanvas(160, 90).getContext('2d')!
  pen.fillStyle = '#0000ff'
  pen.fillRect(0, 0, 160, 90)
  return new Uint8Array(await (await pen.canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer())
}

test('carries a guest into the program, and the program to the guest once they are let in', async () => {
  // Sound waits for a person; the program's own windows needn't.
  await userEvent.click(document.body)
  const heard: Record<string, (value: never) => void> = {}
  const on = (name: string) => (take: (value: never) => void) => ((heard[name] = take), () => delete heard[name])
  const states: string[] = []
  const voice = vi.fn()
  const guests = {
    onNote: on('note'),
    onReturnFeedSource: on('source'),
    onConfigUpdated: on('config'),
    onReturnAudio: on('audio'),
    programFeed: { onFrame: on('frame') },
    reportHubState: (state: string, hasAudio: boolean) => void states.push(`${state} ${hasAudio}`),
    sendReturnAudio: voice,
    reportHubLevel() {},
    reportHubStats() {},
  }
  const api = { guests, liveInputs: { guest: { onState: on('state') } } } as unknown as DesktopApi
  const channel = createChannel()
  let picture: MediaStream | null = null
  const openChannel = () => channel.hub
  const onPicture = (stream: MediaStream | null) => void (picture = stream)
  const call = new GuestCall({ api, config, onPicture, onError: (text) => states.push(text), openChannel })
  const { phone, shown } = await joinAsGuest(channel)

  await vi.waitFor(() => expect(states.at(-1)).toBe('connected true'), { timeout: 10_000 })
  const guestColor = watch(picture!)
  await vi.waitFor(() => expect(guestColor()).toBe('1001'), { timeout: 10_000 })

  const data = await paintProgram()
  const sending = setInterval(() => heard['frame']?.({ data, width: 160, height: 90 } as never), 50)
  const phoneColor = watch(shown)
  await vi.waitFor(() => expect(phoneColor()).toBe('0011'), { timeout: 10_000 })
  expect(voice).not.toHaveBeenCalled()
  heard['state']!({ inputKey: 'guest:ABCD/1', admittedAt: 1000 } as never)
  // A call over a busy machine has holes, and any single block may lie in one.
  await vi.waitFor(
    () => {
      expect(voice.mock.calls.length).toBeGreaterThan(5)
      const [block] = voice.mock.calls.at(-1) as [{ noSamples: number; data: Uint8Array }]
      expect([block.noSamples, block.data.length]).toEqual([480, 480 * 2 * 4])
      expect(new Float32Array(block.data.buffer).some((sample) => Math.abs(sample) > 0.1)).toBe(true)
    },
    { timeout: 10_000 },
  )

  clearInterval(sending)
  call.close()
  expect(Object.keys(heard)).toEqual([])
  await vi.waitFor(() => expect(phone.connectionState).not.toBe('connected'), { timeout: 20_000 })
})
